import { CancelledError } from '../errors'
import { shallowEqualArrays } from '../values/lists'

/** Makes one argument list of those gathered so far and those of the new call. */
export type Aggregate<Args extends unknown[]> = (previous: Args | undefined, next: Args) => Args

export interface Deferred<T> {
  promise: Promise<T>
  resolve(value: T | PromiseLike<T>): void
  reject(reason: unknown): void
}

export function createDeferred<T = void>(): Deferred<T> {
  let resolve: Deferred<T>['resolve'] = () => undefined
  let reject: Deferred<T>['reject'] = () => undefined
  const promise = new Promise<T>((accept, refuse) => {
    resolve = accept
    reject = refuse
  })
  return { promise, resolve, reject }
}

function lastCallArguments<Args extends unknown[]>(_previous: Args | undefined, next: Args): Args {
  return next
}

/** Gathers the arguments of several calls into one run, whose result all of them share. */
function createDelayedCall<Args extends unknown[], R>(
  fn: (...args: Args) => R,
  aggregate: Aggregate<Args> = lastCallArguments,
) {
  let pending: { args: Args; result: Deferred<Awaited<R>> } | undefined

  return {
    callDelayed(...args: Args): Promise<Awaited<R>> {
      const gathered = aggregate(pending?.args, args)
      if (pending) {
        pending.args = gathered
      } else {
        pending = { args: gathered, result: createDeferred<Awaited<R>>() }
        // A cancelled call that nobody waits for is no unhandled failure.
        pending.result.promise.catch(() => undefined)
      }
      return pending.result.promise
    },
    finalize(): boolean {
      if (!pending) return false
      const { args, result } = pending
      pending = undefined
      try {
        result.resolve(fn(...args) as Awaited<R>)
      } catch (failure) {
        result.reject(failure)
      }
      return true
    },
    cancel(reason: string): boolean {
      if (!pending) return false
      const { result } = pending
      pending = undefined
      result.reject(new CancelledError('CANCELLED_THROTTLE', `Cancelled ${reason}`))
      return true
    },
  }
}

export interface Debounced<Args extends unknown[], R> {
  (...args: Args): Promise<Awaited<R>>
  /** Rejects what is gathered; true when there was something. */
  cancel(): boolean
  /** Runs what is gathered at once; true when there was something. */
  finalize(): boolean
  readonly _waitMs: number
  readonly _fn: (...args: Args) => R
}

export interface Throttled<Args extends unknown[], R> extends Debounced<Args, R> {
  off(): boolean
}

/** Runs at most once every `wait` milliseconds; `eager` lets the first run wait for the next timer turn only. */
export function throttle<Args extends unknown[], R>(
  fn: (...args: Args) => R,
  wait: number,
  { eager = false, aggregate }: { eager?: boolean; aggregate?: Aggregate<Args> } = {},
): Throttled<Args, R> {
  const call = createDelayedCall(fn, aggregate)
  let lastRun: number | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  function throttled(...args: Args) {
    const now = Date.now()
    lastRun ??= eager ? 0 : now
    const result = call.callDelayed(...args)
    timer ??= setTimeout(
      () => {
        lastRun = Date.now()
        timer = undefined
        call.finalize()
      },
      Math.max(0, wait - (now - lastRun)),
    )
    return result
  }
  function cancel() {
    if (timer !== undefined) {
      clearTimeout(timer)
      timer = undefined
      lastRun = undefined
    }
    return call.cancel('throttle')
  }
  return Object.assign(throttled, { off: cancel, cancel, finalize: call.finalize, _waitMs: wait, _fn: fn })
}

export interface DebounceOptions<Args extends unknown[]> {
  waitMs?: number
  eager?: boolean
  aggregate?: Aggregate<Args>
}

/** Runs `waitMs` after the last call of a burst; `eager` also runs its first call at once. */
export function debounce<Args extends unknown[], R>(
  fn: (...args: Args) => R,
  options: number | DebounceOptions<Args> = {},
): Debounced<Args, R> {
  const { waitMs = 500, eager = false, aggregate } = typeof options === 'number' ? { waitMs: options } : options
  const call = createDelayedCall(fn, aggregate)
  let timer: ReturnType<typeof setTimeout> | undefined

  function stopTimer() {
    clearTimeout(timer)
    timer = undefined
  }
  function debounced(...args: Args) {
    const isFirst = timer === undefined
    const result = call.callDelayed(...args)
    stopTimer()
    if (isFirst && eager) call.finalize()
    timer = setTimeout(() => {
      timer = undefined
      call.finalize()
    }, waitMs)
    return result
  }
  return Object.assign(debounced, {
    cancel() {
      stopTimer()
      return call.cancel('debounce')
    },
    finalize() {
      stopTimer()
      return call.finalize()
    },
    _waitMs: waitMs,
    _fn: fn,
  })
}

export interface RetryOptions {
  attempts?: number
  signal?: AbortSignal
  /** The wait after a failed attempt is `timeout` × `backoffMultiplier` ^ attempt, at most `maxTimeout`. */
  timeout?: number
  backoffMultiplier?: number
  maxTimeout?: number
  beforeRetry?(nextAttempt: number): unknown
  /** Tells a failure that no further attempt can mend. */
  abortOn?(error: unknown): boolean
}

export async function retry<T>(
  run: (attempt: number) => T | PromiseLike<T>,
  { attempts = 3, signal, timeout, backoffMultiplier = 1, maxTimeout, beforeRetry, abortOn }: RetryOptions = {},
): Promise<T> {
  for (let attempt = 1; ; attempt += 1) {
    if (signal?.aborted) throw new CancelledError('CANCELLED_RETRY', 'Retry was cancelled')
    try {
      return await run(attempt)
    } catch (error) {
      if (attempt >= attempts || abortOn?.(error)) throw error
    }
    if (timeout) await delayResolve(undefined, Math.min(timeout * backoffMultiplier ** attempt, maxTimeout ?? Infinity))
    await beforeRetry?.(attempt + 1)
  }
}

export function delayResolve<T>(value: T | (() => T), delay: number): Promise<T> {
  return new Promise((resolve) => setTimeout(() => resolve(valueOrCall(value)()), delay))
}

/** While a call is pending, every further call shares it. */
export function singleFlight<Args extends unknown[], T>(fn: (...args: Args) => Promise<T>) {
  let pending: Promise<T> | undefined
  return (...args: Args): Promise<T> => {
    pending ??= fn(...args).finally(() => {
      pending = undefined
    })
    return pending
  }
}

/** Looks up the pending call of a key and, given a factory, starts one if there is none. */
export function keyedSingleFlight<Key, T>() {
  const pending = new Map<Key, Promise<T>>()

  function lookup(key: Key): Promise<T> | undefined
  function lookup(key: Key, factory: (key: Key) => Promise<T>): Promise<T>
  function lookup(key: Key, factory?: (key: Key) => Promise<T>) {
    const running = pending.get(key)
    if (running || !factory) return running
    const started = factory(key).finally(() => pending.delete(key))
    pending.set(key, started)
    return started
  }
  return lookup
}

/** All functions wrapped by one queue run one call after another; a failed call doesn't stop the next. */
export function serialQueue() {
  let last: Promise<unknown> | undefined

  return <Args extends unknown[], T>(fn: (...args: Args) => Promise<T> | T) =>
    (...args: Args): Promise<T> => {
      const start = async () => fn(...args)
      const call = last ? last.then(start, start) : start()
      last = call
      const leave = () => {
        if (last === call) last = undefined
      }
      call.then(leave, leave)
      return call
    }
}

function valueOrCall<T, Args extends unknown[]>(value: T | ((...args: Args) => T)) {
  return (...args: Args): T => (typeof value === 'function' ? (value as (...args: Args) => T)(...args) : value)
}

/** A first call that fails is not repeated: later calls then return nothing. */
export function once<T>(fn: () => T): () => T | undefined {
  let called = false
  let result: T | undefined
  return () => {
    if (!called) {
      called = true
      result = fn()
    }
    return result
  }
}

/** Unlike `once`, a call that fails is tried again. */
export function onceResettable<Args extends unknown[], T>(fn: (...args: Args) => T) {
  let kept: { result: T } | undefined
  const call = (...args: Args): T => {
    kept ??= { result: fn(...args) }
    return kept.result
  }
  return Object.assign(call, {
    reset() {
      kept = undefined
    },
  })
}

/** Keeps the result of the last call only. */
export function memoizeLast<Args extends unknown[], T>(
  fn: (...args: Args) => T,
  equal: (a: Args, b: Args) => boolean = shallowEqualArrays,
) {
  let kept: { lastArgs: Args; lastResult: T } | undefined
  const call = (...args: Args): T => {
    if (!kept || !equal(kept.lastArgs, args)) kept = { lastArgs: args, lastResult: fn(...args) }
    return kept.lastResult
  }
  return Object.assign(call, {
    clear() {
      kept = undefined
    },
  })
}

/** Keeps the result for each two records, as long as both are there. */
export function memoizePairs<A extends object, B extends object, T>(fn: (a: A, b: B) => T): (a: A, b: B) => T {
  const results = new WeakMap<A, WeakMap<B, { readonly result: T }>>()
  return (a, b) => {
    const ofFirst = results.get(a) ?? new WeakMap<B, { readonly result: T }>()
    const kept = ofFirst.get(b) ?? { result: fn(a, b) }
    results.set(a, ofFirst.set(b, kept))
    return kept.result
  }
}

/** Applies the functions one after another, each to the result of the one before. @public */
export async function promisePipe<Start, End = Start>(
  steps: readonly ((value: never) => unknown)[],
  start: Start,
): Promise<End> {
  let value: unknown = start
  for (const step of steps) value = await step(value as never)
  return value as End
}

/** Maps one element after another; a failure takes its place among the results and doesn't stop the run. */
export async function mapSeriesSettled<T, R>(
  list: readonly T[],
  mapper: (item: T, index: number, list: readonly T[], previous: unknown, previousStep: Promise<unknown>) => R,
  start?: unknown,
): Promise<unknown[]> {
  const results: unknown[] = []
  let previous = start
  let step: Promise<unknown> = Promise.resolve(start)
  for (const [index, item] of list.entries()) {
    const last = step
    const call = async () => mapper(item, index, list, previous, last)
    step = call()
    previous = await step.catch((failure: unknown) => failure)
    results.push(previous)
  }
  return results
}
