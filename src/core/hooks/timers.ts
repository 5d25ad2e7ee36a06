import { useEffect, useReducer, useRef, useState } from 'react'
import { type Debounced, debounce, type Throttled, throttle } from '../async/calls'
import { MINUTE_MS, SECOND_MS } from '../values/numbers'
import { useStableCallback } from './callbacks'

/** Kept while function and wait stay the same: pass a stable function, or no two calls will ever join. @public */
export function useThrottledCallback<Args extends unknown[], R>(
  fn: (...args: Args) => R,
  wait: number,
): Throttled<Args, R> {
  const kept = useRef<Throttled<Args, R> | undefined>(undefined)
  if (kept.current?._fn !== fn || kept.current._waitMs !== wait) kept.current = throttle(fn, wait, { eager: true })
  return kept.current
}

/** Kept while function, wait and eagerness stay the same: pass a stable function, or no two calls will ever join. */
export function useDebouncedCallback<Args extends unknown[], R>(
  fn: (...args: Args) => R,
  wait: number,
  eager = false,
): Debounced<Args, R> {
  const kept = useRef<{ call: Debounced<Args, R>; eager: boolean } | undefined>(undefined)
  const { current } = kept
  if (current?.call._fn === fn && current.call._waitMs === wait && current.eager === eager) return current.call
  const call = debounce(fn, { waitMs: wait, eager })
  kept.current = { call, eager }
  return call
}

/** The milliseconds that remain; calls back once when none are left. */
export function useCountdown(start: number, callback: () => void, step = SECOND_MS): number {
  const [remaining, setRemaining] = useState(start)
  const finish = useStableCallback(callback)
  useEffect(() => {
    let left = start
    const timer = setInterval(() => {
      left -= step
      setRemaining(left)
      if (left > 0) return
      clearInterval(timer)
      finish()
    }, step)
    return () => clearInterval(timer)
  }, [start, step, finish])
  return remaining
}

/** For texts such as "2 minutes ago", which change without any state changing. */
export function useRerenderInterval(ms = MINUTE_MS): void {
  const [, rerender] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    const timer = setInterval(rerender, ms)
    return () => clearInterval(timer)
  }, [ms])
}

/** False at first, true after so many milliseconds: for what needn't be there when a component only flashes by. */
export function useIsLater(delay: number): boolean {
  const [isLater, setIsLater] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setIsLater(true), delay)
    return () => clearTimeout(timer)
  }, [delay])
  return isLater
}
