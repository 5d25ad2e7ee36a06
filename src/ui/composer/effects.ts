/*
 * Turns side effects into enhancers: functions that take the props during render, register React
 * hooks and hand props on. Those built on `usePipelineEffect` share one holder per mounted
 * component, whose `current` is the latest selection and whose `prev` is what the last successful
 * run saw. The resize and event-binding enhancers keep the element in a ref instead, compare it
 * with the target after each commit and move their subscription when it differs. Since hooks are
 * called inside, a component must run the same enhancers in the same order at each render.
 */
import { useEffect, useRef, useState } from 'react'
import { createFrameScheduler, type FrameScheduler } from '@/core/async/frame-scheduler'
import {
  checkedCleanup,
  type Deps,
  type EffectHolder,
  resolveDeps,
  usePipelineLayoutEffect,
} from '@/core/hooks/effects'
import { refCurrent } from '@/core/hooks/refs'
import type { Enhancer } from '../style/enhancer'
import { useHandler } from './handlers'
import { bubbleRef } from './refs'

type Cleanup = (() => void) | undefined | null
// `void` in a union takes functions without a return value and still refuses promises.
// biome-ignore lint/suspicious/noConfusingVoidType: see above.
type EffectResult = Cleanup | void

const identity = <P, S>(props: P) => props as unknown as S

function usePipelineEffect<P, S>(
  props: P,
  run: (selection: S, holder: EffectHolder<S>) => unknown,
  deps: Deps<P>,
  select: (props: P) => S,
): void {
  // `useRef` keeps the first object for the component's life, so the holder's identity is stable
  // enough to serve as a key in `animationFrameEffect`.
  const holder = useRef<EffectHolder<S>>({ current: select(props), prev: {} }).current
  // Written during render, so a callback that fires later, such as a frame or a stream value,
  // reads the latest props without a new run of the effect.
  holder.current = select(props)
  useEffect(
    () => {
      // A clean-up that is returned from here runs later, outside this `try`, so its own throw
      // isn't caught by it.
      try {
        const cleanup = checkedCleanup(run(holder.current, holder), run)
        // Set after `run` has returned, so a run that throws leaves `prev` at the last good one.
        // With an id going from "a" to "b", the first run sees `{}` and the second sees the props
        // with "a".
        holder.prev = holder.current as Partial<S>
        return cleanup
      } catch (failure) {
        // A broken side effect must not take the screen down with it.
        console.error('Effect error', failure)
      }
    },
    // biome-ignore lint/correctness/useExhaustiveDependencies: the caller says what the effect depends on.
    resolveDeps(deps, props) as unknown[],
  )
}

/**
 * `select` narrows what `run` gets, while the dependencies are resolved against the whole props.
 */
export function effect<P, S = P>(
  run: (selection: S, holder: EffectHolder<S>) => EffectResult,
  deps: Deps<NoInfer<P>> = [],
  select: (props: P) => S = identity,
): Enhancer<P, P> {
  return (props) => {
    usePipelineEffect(props, run, deps, select)
    return props
  }
}

export function layoutEffect<P, S = P>(
  run: (selection: S, holder: EffectHolder<S>) => EffectResult,
  deps: Deps<NoInfer<P>> = [],
  select: (props: P) => S = identity,
): Enhancer<P, P> {
  return (props) => {
    usePipelineLayoutEffect(props, run, deps, select)
    return props
  }
}

/** An effect that never leaves a clean-up, whatever its function returns. */
export function tapEffect<P>(
  fn: (props: P, holder: EffectHolder<P>) => unknown,
  deps: Deps<NoInfer<P>> = [],
): Enhancer<P, P> {
  // The braces drop what `fn` returns, so a promise from it is never taken for a clean-up.
  return effect((props: P, holder) => {
    fn(props, holder)
  }, deps)
}

/** Several triggers before the next frame give one call. */
export function animationFrameEffect<P>(
  fn: (props: P, holder: EffectHolder<P>) => void,
  deps: Deps<NoInfer<P>>,
): Enhancer<P, P> {
  // One enhancer serves many mounted components, so each holder gets its own scheduler; a shared
  // one would merge the calls of different components. Weak keys let a scheduler go together with
  // its holder.
  const schedulers = new WeakMap<EffectHolder<P>, FrameScheduler>()
  return effect((_props: P, holder) => {
    const scheduler = schedulers.get(holder) ?? createFrameScheduler()
    schedulers.set(holder, scheduler)
    // The props are read when the frame comes, not when it was asked for.
    scheduler.next(() => fn(holder.current, holder))
  }, deps)
}

interface Stream<T> {
  subscribe(next: (value: T) => void): { unsubscribe(): void }
}

/**
 * The stream is made from the props of the run and changes with `deps` alone. The handler is made
 * anew for each value from the latest props, so what it reads needs no dependency.
 */
export function rxEffect<P, T>(
  makeStream: (props: P, holder: EffectHolder<P>) => Stream<T>,
  makeHandler: (props: P, holder: EffectHolder<P>) => (value: T) => void,
  deps: Deps<NoInfer<P>>,
): Enhancer<P, P> {
  return effect((props: P, holder) => {
    const subscription = makeStream(props, holder).subscribe((value) => makeHandler(holder.current, holder)(value))
    return () => subscription.unsubscribe()
  }, deps)
}

type EventHandler<P, E> = (props: P, holder: EffectHolder<P>) => (event: E) => void

/** Adds a ref under the name and listens to the element that it holds at mount. */
export function nativeEventEffect<P, Name extends string, Type extends keyof HTMLElementEventMap>(
  makeHandler: EventHandler<P, HTMLElementEventMap[Type]>,
  type: Type,
  refName: Name,
) {
  const withRef = bubbleRef<P, Name, HTMLElement | null>(refName, null)
  return (props: P) => {
    const next = withRef(props)
    // With an empty dependency list the element is looked up once, after mount. The listener
    // builds its handler at each event, so it still sees later props.
    usePipelineEffect(
      next,
      (_all, holder) => {
        const element = refCurrent((holder.current as Record<Name, unknown>)[refName])
        // An empty ref ends here, with no listener and no clean-up.
        if (!(element instanceof EventTarget)) return
        const listener = (event: Event) =>
          makeHandler(
            holder.current as unknown as P,
            holder as unknown as EffectHolder<P>,
          )(event as HTMLElementEventMap[Type])
        element.addEventListener(type, listener)
        return () => element.removeEventListener(type, listener)
      },
      [],
      (all) => all,
    )
    return next
  }
}

type Target<P> = (keyof P & string) | ((props: P) => unknown)

function targetOf<P>(target: Target<P>, props: P): EventTarget | null {
  // A string target names a prop and a function picks any value. Whatever isn't an `EventTarget`
  // counts as no target.
  const value = refCurrent<unknown>(typeof target === 'function' ? target(props) : props[target])
  return value instanceof EventTarget ? value : null
}

export function resizeObserver<P>(
  target: Target<NoInfer<P>>,
  makeHandler: (props: P) => (entries: ResizeObserverEntry[], observer: ResizeObserver) => void,
): Enhancer<P, P> {
  return (props) => {
    const onResize = useHandler(props, makeHandler)
    // The observer is made once and can keep its first callback, because `onResize` never changes
    // identity and reads the latest props itself.
    const [observer] = useState(() => new ResizeObserver(onResize))
    // After every commit: a ref may hold another element than before, and no dependency would say so.
    const observed = useRef<Element | null>(null)
    useEffect(() => {
      const element = targetOf(target, props)
      if (element === observed.current) return
      if (observed.current) observer.unobserve(observed.current)
      // `window` is an `EventTarget` but no `Element`, and a `ResizeObserver` can't observe it, so
      // it is stored as null.
      observed.current = element instanceof Element ? element : null
      if (observed.current) observer.observe(observed.current)
    })
    useEffect(
      () => () => {
        observer.disconnect()
        // React's Strict Mode runs effects again with the refs kept. Without this reset the effect
        // above would find the same element and skip observing it.
        observed.current = null
      },
      [observer],
    )
    return props
  }
}

export function bindEventListener<P, Type extends keyof HTMLElementEventMap>(
  target: Target<NoInfer<P>>,
  type: Type,
  makeHandler: (props: P) => (event: HTMLElementEventMap[Type]) => void,
): Enhancer<P, P> {
  return (props) => {
    const onEvent = useHandler(props, makeHandler)
    const bound = useRef<EventTarget | null>(null)
    const listener = onEvent as unknown as EventListener
    useEffect(() => {
      const element = targetOf(target, props)
      if (element === bound.current) return
      // The old element must lose its listener before `bound` is overwritten, since nothing else
      // remembers it. Removal works because `listener` is the same function in each render.
      bound.current?.removeEventListener(type, listener)
      element?.addEventListener(type, listener)
      bound.current = element
    })
    useEffect(
      () => () => {
        bound.current?.removeEventListener(type, listener)
        bound.current = null
      },
      [listener],
    )
    return props
  }
}
