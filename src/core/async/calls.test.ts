import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  createDeferred,
  debounce,
  keyedSingleFlight,
  mapSeriesSettled,
  memoizeLast,
  once,
  onceResettable,
  retry,
  serialQueue,
  singleFlight,
  throttle,
} from './calls'

beforeEach(() => vi.useFakeTimers({ now: 1_000_000 }))
afterEach(() => vi.useRealTimers())

/** Calls at the given times, counted from now, and lists when the function ran and with what. */
async function runsOf(make: (fn: (call: number) => number) => (call: number) => Promise<number>, times: number[]) {
  const start = Date.now()
  const runs: [time: number, call: number][] = []
  const call = make((index) => {
    runs.push([Date.now() - start, index])
    return index
  })
  const results = times.map(async (time, index) => {
    await new Promise((resolve) => setTimeout(resolve, time))
    return call(index)
  })
  await vi.runAllTimersAsync()
  return { runs, results: await Promise.all(results) }
}

test.each([
  ['debounced', (fn: (i: number) => number) => debounce(fn, 100), [0, 50, 120], [[220, 2]], [2, 2, 2]],
  ['eagerly debounced, one call', (fn) => debounce(fn, { waitMs: 100, eager: true }), [10], [[10, 0]], [0]],
  [
    'eagerly debounced, two calls',
    (fn) => debounce(fn, { waitMs: 100, eager: true }),
    [10, 20],
    [
      [10, 0],
      [120, 1],
    ],
    [0, 1],
  ],
  [
    'throttled',
    (fn) => throttle(fn, 100),
    [0, 30, 60, 150],
    [
      [100, 2],
      [200, 3],
    ],
    [2, 2, 2, 3],
  ],
  [
    'throttled after a pause',
    (fn) => throttle(fn, 100),
    [0, 250],
    [
      [100, 0],
      [250, 1],
    ],
    [0, 1],
  ],
  ['eagerly throttled', (fn) => throttle(fn, 100, { eager: true }), [0, 0], [[0, 1]], [1, 1]],
] satisfies [string, Parameters<typeof runsOf>[0], number[], number[][], number[]][])(
  '%s calls run in time and share their result',
  async (_, make, times, runs, results) => {
    expect(await runsOf(make, times)).toEqual({ runs, results })
  },
)

test('cancelling rejects every gathered call, and the next one starts afresh', async () => {
  const throttled = throttle((n: number) => n, 100)
  expect(throttled.cancel()).toBe(false)
  const results = Promise.allSettled([throttled(1), throttled(2)])
  expect(throttled.cancel()).toBe(true)
  for (const result of await results) expect(result).toMatchObject({ reason: { message: 'Cancelled throttle' } })
  const next = throttled(3)
  expect(throttled.finalize()).toBe(true)
  expect(await next).toBe(3)
})

test('retries with longer and longer waits', async () => {
  const start = Date.now()
  const times: number[] = []
  const failing = async () => {
    times.push(Date.now() - start)
    throw new Error('still down')
  }
  const outcome = expect(retry(failing, { timeout: 10, backoffMultiplier: 3 })).rejects.toThrow('still down')
  await vi.runAllTimersAsync()
  await outcome
  expect(times).toEqual([0, 30, 120])

  times.length = 0
  await expect(retry(failing, { abortOn: () => true })).rejects.toThrow('still down')
  expect(times).toHaveLength(1)

  const controller = new AbortController()
  const cancelled = expect(
    retry(
      () => {
        controller.abort()
        throw new Error('x')
      },
      { signal: controller.signal, timeout: 50 },
    ),
  ).rejects.toThrow('Retry was cancelled')
  await vi.runAllTimersAsync()
  await cancelled
})

test('shares pending work, for all or by key', async () => {
  const first = createDeferred<string>()
  const work = vi.fn(() => first.promise)
  const shared = singleFlight(work)
  const both = [shared(), shared()]
  first.resolve('done')
  expect(await Promise.all(both)).toEqual(['done', 'done'])
  expect(work).toHaveBeenCalledTimes(1)
  await shared()
  expect(work).toHaveBeenCalledTimes(2)

  const lookup = keyedSingleFlight<string, string>()
  expect(lookup('a')).toBeUndefined()
  const failure = createDeferred<string>()
  const pending = lookup('a', () => failure.promise)
  expect(lookup('a', work)).toBe(pending)
  failure.reject(new Error('no'))
  await expect(pending).rejects.toThrow('no')
  expect(lookup('a')).toBeUndefined()
})

test('a queue runs one call at a time and outlives a failure', async () => {
  const steps: string[] = []
  const inQueue = serialQueue()
  const work = inQueue(async (name: string) => {
    steps.push(`${name} starts`)
    await null
    steps.push(`${name} ends`)
    if (name === 'a') throw new Error('a fails')
    return name
  })
  const results = await Promise.allSettled([work('a'), work('b')])
  expect(steps).toEqual(['a starts', 'a ends', 'b starts', 'b ends'])
  expect(results).toMatchObject([{ status: 'rejected' }, { value: 'b' }])
})

test('keeps results as long as each promises', () => {
  let fails = true
  const work = vi.fn(() => {
    if (fails) throw new Error('first time')
    return 'value'
  })
  const onlyOnce = once(work)
  const untilItWorks = onceResettable(work)
  expect(onlyOnce).toThrow()
  expect(untilItWorks).toThrow()
  fails = false
  expect(onlyOnce()).toBeUndefined()
  expect(untilItWorks()).toBe('value')

  const add = vi.fn((list: number[], extra: number) => list.length + extra)
  const last = memoizeLast(add)
  const list = [1]
  expect([last(list, 1), last(list, 1), last([1], 1)]).toEqual([2, 2, 2])
  expect(add).toHaveBeenCalledTimes(2)
})

test('a failure takes its place in a series', async () => {
  const failure = new Error('second')
  const seen: unknown[] = []
  const results = await mapSeriesSettled([1, 2, 3], async (item, _index, _list, previous) => {
    seen.push(previous)
    if (item === 2) throw failure
    return item
  })
  expect(results).toEqual([1, failure, 3])
  expect(seen).toEqual([undefined, 1, failure])
})
