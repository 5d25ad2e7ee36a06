import { useRef, useState } from 'react'

type AnyFunction = (...args: never[]) => unknown

/** A function object that is a ref too: calling it stores the value, `current` reads it. */
export interface CallableRef<T, Result = T> {
  (value: T): Result
  current: T
}

/** One function for the component's whole life, which calls the one that the latest render gave. */
export function useStableCallback<Fn extends AnyFunction>(fn: Fn): Fn
export function useStableCallback<Fn extends AnyFunction>(fn: Fn | undefined): Fn | undefined
export function useStableCallback<Fn extends AnyFunction>(fn: Fn | undefined): Fn | undefined {
  const latest = useRef(fn)
  latest.current = fn
  const [stable] = useState(() => ((...args) => latest.current?.(...args)) as Fn)
  return fn && stable
}

export function isPromise(value: unknown): value is Promise<unknown> {
  return typeof value === 'object' && value !== null && 'then' in value && typeof value.then === 'function'
}

/** The callback, and whether a promise that it returned is still pending. @public */
export function useAsyncCallback<Fn extends AnyFunction>(fn: Fn | undefined): [Fn | undefined, boolean] {
  const [pending, setPending] = useState(false)
  const call = (...args: Parameters<Fn>) => {
    const result = fn?.(...args)
    if (!isPromise(result)) return result
    setPending(true)
    // The caller gets the promise that follows: a failure that nobody handles must still be reported.
    return result.finally(() => setPending(false))
  }
  return [useStableCallback(fn && (call as Fn)), pending]
}

export function useCallableRef<T, Result = T>(
  init: () => T,
  transform?: (value: T, ref: CallableRef<T, Result>) => Result,
): CallableRef<T, Result> {
  const [ref] = useState(() => {
    const callable = ((value: T) => {
      callable.current = value
      return transform ? transform(value, callable) : value
    }) as CallableRef<T, Result>
    callable(init())
    return callable
  })
  return ref
}

/** `value` itself, or what it gives for `argument` when it is a function. */
export function callIfFunction<T, Argument>(value: T | ((argument: Argument) => T), argument: Argument): T {
  return typeof value === 'function' ? (value as (argument: Argument) => T)(argument) : value
}
