import { createDeferred, type Deferred } from '@/core/async/calls'

interface DebounceAsyncOptions<Args extends unknown[]> {
  waitMs?: number
  /** Also runs at the first call of a burst. */
  eager?: boolean
  /** Makes the arguments of the next run out of those gathered so far and those of the new call. */
  aggregate?: (gathered: Args | undefined, ...next: Args) => Args
}

/**
 * Runs once after the last call of a burst; all calls of the burst share one promise. Unlike the core's `debounce`, what
 * was gathered stays for the next burst, and a cancelled burst never settles.
 */
export function debounceAsync<Args extends unknown[], Result>(
  fn: (...args: Args) => Result,
  options: number | DebounceAsyncOptions<Args> = {},
) {
  const { waitMs = 500, eager = false, aggregate } = typeof options === 'number' ? { waitMs: options } : options
  let gathered: Args | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let burst: Deferred<Result> | undefined

  function run() {
    timer = undefined
    if (gathered) burst?.resolve(fn(...gathered))
  }
  function cancel(): boolean {
    if (timer === undefined) return false
    clearTimeout(timer)
    timer = undefined
    return true
  }
  function call(...args: Args): Promise<Result> {
    gathered = aggregate ? aggregate(gathered, ...args) : args
    const isFirst = !cancel()
    const current = isFirst || !burst ? createDeferred<Result>() : burst
    burst = current
    if (isFirst && eager) run()
    timer = setTimeout(run, waitMs)
    return current.promise
  }
  return Object.assign(call, {
    cancel,
    finalize() {
      if (cancel()) run()
    },
  })
}

/** The last function runs first. */
export function compose<T>(...fns: ((value: T) => T)[]): (value: T) => T {
  return (value) => fns.reduceRight((result, fn) => fn(result), value)
}
