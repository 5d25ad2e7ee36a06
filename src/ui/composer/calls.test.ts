/*
 * Checks on fake timers when debounced calls run and what their promises give, and with a stubbed
 * frame queue which function a frame runs.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFrameScheduler } from '@/core/async/frame-scheduler'
import { debounceAsync } from './calls'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a burst of calls runs once with the last arguments, and all share its promise', async () => {
  const run = vi.fn((word: string) => word.length)
  const call = debounceAsync(run, 500)
  // The calls come at 100, 200 and 300 ms, each replacing the timer of the one before, so the run
  // is due at 800.
  const promises = ['a', 'bb', 'ccc'].map((word) => {
    vi.advanceTimersByTime(100)
    return call(word)
  })
  expect(new Set(promises).size).toBe(1)
  vi.advanceTimersByTime(499)
  expect(run).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(await promises[0]).toBe(3)
  expect(run).toHaveBeenCalledExactlyOnceWith('ccc')
  // The run has cleared the timer, so nothing is left to cancel.
  expect(call.cancel()).toBe(false)
  call('dddd')
  call.finalize()
  expect(run).toHaveBeenLastCalledWith('dddd')
})

test('an eager burst runs at its first call and at its end, and answers with the first result', async () => {
  const run = vi.fn((count: number) => count)
  const call = debounceAsync(run, {
    waitMs: 100,
    eager: true,
    // The first run takes [1], which stays gathered; the second call makes it [3] for the run at
    // the end. That run resolves a promise already settled with 1, so the answer stays 1.
    aggregate: (sum, next): [number] => [(sum?.[0] ?? 0) + next],
  })
  const first = call(1)
  call(2)
  vi.advanceTimersByTime(100)
  expect(run.mock.calls).toEqual([[1], [3]])
  expect(await first).toBe(1)
})

test('of several functions for one frame the first one runs', () => {
  const frames: (() => void)[] = []
  vi.stubGlobal('requestAnimationFrame', (fn: () => void) => frames.push(fn))
  const scheduler = createFrameScheduler()
  const [a, b] = [vi.fn(), vi.fn()]
  scheduler.next(a)
  scheduler.next(b)
  frames.shift()?.()
  scheduler.ping(b)
  // `b` gave way to `a` in that frame and still hasn't run; after `ping` one frame is waiting.
  expect([a.mock.calls.length, b.mock.calls.length, frames.length]).toEqual([1, 0, 1])
})
