import { type EffectCallback, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { UnexpectedError } from '../errors'
import { useStableCallback } from './callbacks'
import { refCurrent } from './refs'
import { useRerenderInterval } from './timers'

/** What an effect or a value depends on: names of props, functions of them, or one function that gives the whole list. */
export type Deps<Props> =
  readonly (keyof Props | ((props: Props) => unknown))[] | ((props: Props) => readonly unknown[])

export function resolveDeps<Props>(deps: Deps<Props>, props: Props): readonly unknown[] {
  if (typeof deps === 'function') return deps(props)
  return deps.map((dep) => (typeof dep === 'function' ? dep(props) : props[dep]))
}

/** `current` is the latest render's selection; `prev` the one with which the effect last ran, empty before. */
export interface EffectHolder<Selection> {
  current: Selection
  prev: Partial<Selection>
}

/** An effect's result as a clean-up. Async functions return promises by mistake: that is reported and ignored. */
export function checkedCleanup(result: unknown, effect: unknown): ReturnType<EffectCallback> {
  if (typeof result === 'function') return result as () => void
  UnexpectedError.assertSentry(
    result === undefined || result === null,
    `Hooks.effect cleanup wasn't '(() => void)|undefined|null'.  Instead found ${String(result)}: ${String(effect)}.`,
  )
}

export function usePipelineLayoutEffect<Props, Selection = Props>(
  props: Props,
  effect: (selection: Selection, holder: EffectHolder<Selection>) => unknown,
  deps: Deps<Props> = [],
  select: (props: Props) => Selection = (all) => all as unknown as Selection,
): void {
  const holder = useRef<EffectHolder<Selection>>({ current: select(props), prev: {} }).current
  holder.current = select(props)
  useLayoutEffect(
    () => {
      const result = effect(holder.current, holder)
      holder.prev = holder.current as Partial<Selection>
      return checkedCleanup(result, effect)
    },
    // biome-ignore lint/correctness/useExhaustiveDependencies: the caller says what the effect depends on.
    resolveDeps(deps, props) as unknown[],
  )
}

type Listening = EventTarget | null | undefined

/** Binds one listener that always calls the latest handler. */
export function useEventListener<E extends Event = Event>(
  target: Listening | RefObject<Listening>,
  type: string,
  handler: (event: E) => void,
  options?: AddEventListenerOptions,
): void {
  const call = useStableCallback(handler)
  const { capture, once, passive } = options ?? {}
  useEffect(() => {
    const element = refCurrent(target)
    if (!element || !('addEventListener' in element)) return
    const listener = (event: Event) => call(event as E)
    element.addEventListener(type, listener, { capture, once, passive })
    return () => element.removeEventListener(type, listener, { capture })
  }, [target, type, call, capture, once, passive])
}

export function useWindowEvent<K extends keyof WindowEventMap>(
  type: K,
  handler: (event: WindowEventMap[K]) => void,
  options?: AddEventListenerOptions,
): void {
  useEventListener(window, type, handler, options)
}

export function useDocumentEvent<K extends keyof DocumentEventMap>(
  type: K,
  handler: (event: DocumentEventMap[K]) => void,
  options?: AddEventListenerOptions,
): void {
  useEventListener(document, type, handler, options)
}

/** The time now in milliseconds, kept up at the interval. */
export function useNow({ updateIntervalMs }: { updateIntervalMs?: number } = {}): number {
  useRerenderInterval(updateIntervalMs)
  return Date.now()
}
