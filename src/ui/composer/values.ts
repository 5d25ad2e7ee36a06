/*
 * Adds computed values to the props: once, at each render, when dependencies change, or after an
 * asynchronous run. Dependencies are resolved from the props at render and passed to a memory of
 * the last call, which decides whether the computation runs. Refs carry props and results from one
 * render to the next, and several computations can read what the render before left. They are
 * written during render, so the order of reading and writing matters.
 */
import { useEffect, useRef, useState } from 'react'
import { memoizeLast } from '@/core/async/calls'
import { matchError } from '@/core/errors'
import { type Deps, resolveDeps } from '@/core/hooks/effects'
import { type Enhancer, type With, withFields } from '../style/enhancer'

export interface PropsHolder<Props> {
  /** This render's props. */
  current: Props
  /** Those of the render before. */
  prev: Partial<Props>
}

function usePropsHolder<P>(props: P): PropsHolder<P> {
  const holder = useRef<PropsHolder<P>>({ current: props, prev: {} }).current
  // The holder is one object changed in place. Comparing identities keeps prev from being
  // overwritten when the same props object comes again.
  if (holder.current !== props) {
    holder.prev = holder.current as Partial<P>
    holder.current = props
  }
  return holder
}

/** Last-call memory for dependency values of any number. */
function useMemoized<Result>(compute: (...deps: unknown[]) => Result): (...deps: unknown[]) => Result {
  const latest = useRef(compute)
  // The memory outlives the render, so it calls through the ref; otherwise a later computation
  // would still see the first render's props.
  latest.current = compute
  const [memoized] = useState(() => memoizeLast((...deps: unknown[]) => latest.current(...deps)))
  return memoized
}

/** Computed at the first render, and again when a dependency changes. */
export function value<P, Name extends string, T>(
  name: Name,
  compute: (props: P, holder: PropsHolder<P>) => T,
  deps: Deps<NoInfer<P>> = [],
): Enhancer<P, With<P, Record<Name, T>>> {
  return (props) => {
    const holder = usePropsHolder(props)
    // The dependencies serve just as the key here; compute reads what it needs from props. Because
    // one call is remembered, going from a to b and back to a computes three times.
    const read = useMemoized(() => compute(props, holder))
    return withFields(props, { [name]: read(...resolveDeps(deps, props)) })
  }
}

/** Made once; functions inside it read the latest props from the ref. */
export function value2<P, Name extends string, T>(
  name: Name,
  init: (props: P, propsRef: { readonly current: P }) => T,
): Enhancer<P, With<P, Record<Name, T>>> {
  return (props) => {
    const propsRef = useRef(props)
    propsRef.current = props
    // init gets the props of the first render. A function it creates must read propsRef.current
    // when called, or it keeps using those first props.
    const [made] = useState(() => init(props, propsRef))
    return withFields(props, { [name]: made })
  }
}

/**
 * During the first computation value and deps are absent and prev is empty, so compute has to cope
 * with that.
 */
export interface MemoHolder<Props, T> extends PropsHolder<Props> {
  value?: T
  deps?: readonly unknown[]
}

export function memo<P, Name extends string, T>(
  name: Name,
  compute: (props: P, deps: readonly unknown[], holder: MemoHolder<P, T>) => T,
  deps: Deps<NoInfer<P>>,
): Enhancer<P, With<P, Record<Name, T>>>
/**
 * Without a name the fields of the result are spread into the props, so the result must be an
 * object.
 */
export function memo<P, T extends object>(
  name: null,
  compute: (props: P, deps: readonly unknown[], holder: MemoHolder<P, T>) => T,
  deps: Deps<NoInfer<P>>,
): Enhancer<P, With<P, T>>
export function memo<P, T>(
  name: string | null,
  compute: (props: P, deps: readonly unknown[], holder: MemoHolder<P, T>) => T,
  deps: Deps<NoInfer<P>>,
) {
  return (props: P) => {
    const holder = useRef<MemoHolder<P, T>>({ current: props, prev: {} }).current
    holder.current = props
    const values = resolveDeps(deps, props)
    const read = useMemoized((...now) => compute(props, now, holder))
    const result = read(...values)
    // Only now: the computation sees what the render before left.
    holder.prev = props as Partial<P>
    // Also written when the memory answered, so prev, value and deps describe the render just
    // before, not the last one that computed.
    holder.value = result
    holder.deps = values
    return withFields(props, name === null ? (result as Record<string, unknown>) : { [name]: result })
  }
}

export interface MemoRefHolder<Props, T> {
  prevValue: T | undefined
  prevProps: Partial<Props>
  nextProps: Props
}

export function memoRef<P, Name extends string, T>(
  name: Name,
  compute: (props: P, holder: MemoRefHolder<P, T>) => T,
  deps: Deps<NoInfer<P>>,
  initialPrev?: T,
): Enhancer<P, With<P, Record<Name, T>>> {
  return (props) => {
    const { prev: prevProps } = usePropsHolder(props)
    const last = useRef(initialPrev)
    // prevValue is the last result, or initialPrev the first time. With initialPrev 0 and a
    // compute that adds 1, the prop is 1, stays 1 while the dependencies hold, and becomes 2 when
    // one changes.
    const read = useMemoized(() => compute(props, { prevValue: last.current, prevProps, nextProps: props }))
    const result = read(...resolveDeps(deps, props))
    last.current = result
    return withFields(props, { [name]: result })
  }
}

/** The result of the latest run; an earlier one is aborted and never stored. */
export function memoAsync<P, Name extends string, T>(
  name: Name,
  compute: (props: P, signal: AbortSignal) => T | Promise<T>,
  deps: Deps<NoInfer<P>>,
  { resetOnDepsChange = false } = {},
): Enhancer<P, With<P, Record<Name, T | undefined>>> {
  return (props) => {
    const [result, setResult] = useState<T>()
    const latest = useRef(props)
    latest.current = props
    useEffect(
      () => {
        const run = new AbortController()
        // Being async, this also turns an error thrown at once by compute into a rejection that
        // the catch below receives.
        const compute1 = async () => {
          // Without the reset, the former result stays in the prop while the new run is under way.
          if (resetOnDepsChange) setResult(undefined)
          try {
            const next = await compute(latest.current, run.signal)
            // A compute that ignores the signal can still finish after the abort; this check drops
            // its result. The wrapper stores a result that is a function instead of calling it.
            if (!run.signal.aborted) setResult(() => next)
          } catch (failure) {
            // A cancelled run needs no handling, as the prop simply keeps what it has.
            matchError(failure, { CANCELLED: () => undefined })
          }
        }
        compute1()
        // React calls this before the effect runs again and when the component goes away.
        return () => run.abort()
      },
      // biome-ignore lint/correctness/useExhaustiveDependencies: the caller says what the value depends on.
      resolveDeps(deps, props) as unknown[],
    )
    return withFields(props, { [name]: result })
  }
}

/** Computed at every render. */
export function assoc<P, Name extends string, T>(
  name: Name,
  compute: (props: P) => T,
): Enhancer<P, With<P, Record<Name, T>>> {
  // Nothing is remembered, so a compute that builds an object gives the prop a new identity each
  // time.
  return (props) => withFields(props, { [name]: compute(props) })
}

export function assign<P, Added extends object>(compute: (props: P) => Added): Enhancer<P, With<P, Added>> {
  return (props) => withFields(props, compute(props) as Record<string, unknown>)
}

/** Only for a prop that the parent left out: one given without a value counts as given. */
export function defaultProp<P, Name extends string, T>(
  name: Name,
  fallback: T,
): Enhancer<P, With<P, Record<Name, Name extends keyof P ? Exclude<P[Name], undefined> | T : T>>> {
  // The fallback is one value for all components of the enhancer, so it must not be changed in
  // place.
  return (props) =>
    (Object.hasOwn(props as object, name) ? props : withFields(props, { [name]: fallback })) as ReturnType<
      Enhancer<P, With<P, Record<Name, Name extends keyof P ? Exclude<P[Name], undefined> | T : T>>>
    >
}

export function prev<P, Name extends string, Key extends keyof P>(
  name: Name,
  key: Key,
): Enhancer<P, With<P, Record<Name, P[Key] | undefined>>> {
  return (props) => {
    const last = useRef<P[Key]>(undefined)
    // Read before it is overwritten. For a, b, b in three renders the prop is undefined, a, b: the
    // value of the render before, not the last different one.
    const before = last.current
    last.current = props[key]
    return withFields(props, { [name]: before })
  }
}
