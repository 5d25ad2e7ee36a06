import { type DependencyList, type EffectCallback, type RefObject, useEffect, useRef, useState } from 'react'
import { shallowEqualArrays } from '../values/lists'
import { shallowEqualObjects } from '../values/records'

/** Runs once after the first render; what the effect returns runs when the component goes. */
export function useMount(effect: EffectCallback): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: once is the point
  useEffect(effect, [])
}

/** Holds what the factory made at the first render. */
export function useConstant<T>(factory: () => T): RefObject<T> {
  const [ref] = useState(() => ({ current: factory() }))
  return ref
}

export function useLatestRef<T>(value: T): RefObject<T> {
  const ref = useRef(value)
  ref.current = value
  return ref
}

/** What the value was before its last committed change. */
export function usePrevious<T>(value: T): T | undefined {
  const slots = useRef<{ previous?: T; current?: T }>({}).current
  useEffect(() => {
    if (slots.current === value) return
    slots.previous = slots.current
    slots.current = value
  })
  return slots.previous
}

/** Like a memo, with an equality of one's own for the dependencies. */
export function useMemoCompare<T, Deps extends readonly unknown[]>(
  factory: () => T,
  deps: Deps,
  equal: (last: Deps, next: Deps) => boolean = shallowEqualArrays,
): T {
  const kept = useRef<{ value: T; deps: Deps } | undefined>(undefined)
  if (!kept.current || !equal(kept.current.deps, deps)) kept.current = { value: factory(), deps }
  return kept.current.value
}

/** For an object that is put together at every render: the one from before, unless something in it has changed. */
export const useSameObject = <T extends object>(value: T): T =>
  useMemoCompare(
    () => value,
    [value] as const,
    ([a], [b]) => shallowEqualObjects(a, b),
  )

export interface AsyncValue<T> {
  value: T | undefined
  error: Error | undefined
}

const NOTHING_YET = { value: undefined, error: undefined }

/** The latest result of an asynchronous producer, which runs again whenever a dependency changes. */
export function useAsyncValue<T>(
  producer: (signal: AbortSignal) => Promise<T> | T,
  deps: DependencyList = [],
  { resetOnChange = true }: { resetOnChange?: boolean } = {},
): AsyncValue<T> {
  const [result, setResult] = useState<AsyncValue<T>>(NOTHING_YET)
  useEffect(() => {
    const controller = new AbortController()
    const { signal } = controller
    const show = (next: AsyncValue<T>) => {
      if (!signal.aborted) setResult(next)
    }
    if (resetOnChange) setResult(NOTHING_YET)
    const run = async () => producer(signal)
    run().then(
      (value) => show({ value, error: undefined }),
      (error) => show({ value: undefined, error: error instanceof Error ? error : new Error(String(error)) }),
    )
    return () => controller.abort('Hook unmounted.')
    // biome-ignore lint/correctness/useExhaustiveDependencies: the caller says what the producer depends on
  }, deps)
  return result
}
