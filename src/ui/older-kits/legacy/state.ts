import { useEffect, useReducer, useRef, useState } from 'react'
import { callIfFunction, isPromise, useStableCallback } from '@/core/hooks/callbacks'
import { type BooleanSetter, booleanSetter } from '@/core/hooks/state'
import { type Enhancer, type FromProps, type With, withFields } from '../../style/enhancer'

/** A boolean setter that tells whether it changed anything. */
export type TellingSetter = ((next: boolean | ((current: boolean) => boolean)) => boolean) & BooleanSetter

export function useBooleanState(initial = false): [boolean, TellingSetter] {
  const [value, setValue] = useState(initial)
  const isGone = useRef(false)
  useEffect(() => {
    isGone.current = false
    return () => {
      isGone.current = true
    }
  }, [])
  const [setter] = useState((): TellingSetter => {
    let latest = initial
    const set = (change: boolean | ((current: boolean) => boolean)) => {
      const next = callIfFunction(change, latest)
      if (next === latest || isGone.current) return false
      latest = next
      setValue(next)
      return true
    }
    return Object.assign(set, booleanSetter(set))
  })
  return [value, setter]
}

/** @public */
export const withBooleanState =
  <P, Name extends string, SetterName extends string>(
    name: Name,
    setterName: SetterName,
    initial: FromProps<P, boolean> = false,
  ): Enhancer<P, With<P, Record<Name, boolean> & Record<SetterName, TellingSetter>>> =>
  (props) => {
    const [value, setter] = useBooleanState(callIfFunction(initial, props))
    return withFields(props, { [name]: value, [setterName]: setter })
  }

interface LoadingOptions {
  loading?: boolean | undefined
  onLoadingChange?: ((loading: boolean) => void) | undefined
}

/** Loading while the caller says so, or while a promise is pending. */
function useLoading({ loading = false, onLoadingChange }: LoadingOptions) {
  const [isPending, setPending] = useBooleanState()
  const setLoading = useStableCallback((next: boolean) => {
    if (setPending(next)) onLoadingChange?.(next)
  })
  const setLoadingFromPromise = useStableCallback((result: unknown): unknown => {
    if (!isPromise(result)) return result
    setLoading(true)
    return result.finally(() => setLoading(false))
  })
  return { loading: loading || isPending, setLoading, setLoadingFromPromise }
}

/** @public */
export const withLoading =
  <P extends LoadingOptions>(): Enhancer<P, With<P, ReturnType<typeof useLoading>>> =>
  (props) =>
    withFields(props, useLoading(props))

/** Names the props whose change is to be held back. */
type FindChanges<P> = (props: P, previous: Partial<P>) => { [Name in keyof P]?: unknown }

/** The props, but for so many milliseconds after a change that counts with the values from before it. */
export function useDelayedState<P extends object>(props: P, findChanges: FindChanges<P>, delay: number): P {
  const [, rerender] = useReducer((count: number) => count + 1, 0)
  // Not state: the change must not be seen for a single drawing.
  const memory = useRef<{ previous: Partial<P>; held?: Partial<P> | undefined }>({ previous: {} }).current
  const changes = Object.entries(findChanges(props, memory.previous)).filter(([, counts]) => counts)
  if (changes.length > 0) {
    memory.held = Object.fromEntries(changes.map(([name]) => [name, memory.previous[name as keyof P]])) as Partial<P>
  }
  memory.previous = props
  const { held } = memory
  useEffect(() => {
    if (!held) return
    const timer = setTimeout(() => {
      memory.held = undefined
      rerender()
    }, delay)
    return () => clearTimeout(timer)
  }, [held, delay, memory])
  return held ? { ...props, ...held } : props
}

/** @public */
export const withDelayedState =
  <P extends object>(findChanges: FindChanges<P>, delay: FromProps<P, number>): Enhancer<P, P> =>
  (props) =>
    useDelayedState(props, findChanges, callIfFunction(delay, props))
