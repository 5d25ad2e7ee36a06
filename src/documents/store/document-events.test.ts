import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { emitDocumentReady, waitForDocumentEvent } from './document-events'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

function wait(probe: () => Promise<unknown>, delay?: number) {
  const [onDone, onFail] = [vi.fn(), vi.fn()]
  return {
    onDone,
    onFail,
    cancel: waitForDocumentEvent({ type: 'ready', documentId: 'd', probe, onDone, onFail, delay }),
  }
}

test('the event ends the wait once, and the server is never asked', async () => {
  const probe = vi.fn()
  const { onDone } = wait(probe, 5000)
  emitDocumentReady({ documentId: 'other' })()
  expect(onDone).not.toHaveBeenCalled()
  for (const _ of [1, 2]) emitDocumentReady({ documentId: 'd' })()
  await vi.runAllTimersAsync()
  expect(onDone).toHaveBeenCalledTimes(1)
  expect(probe).not.toHaveBeenCalled()
})

test('the server is asked again after 1 and 2 seconds', async () => {
  const probe = vi.fn().mockRejectedValueOnce('no').mockRejectedValueOnce('no').mockResolvedValue('yes')
  const { onDone } = wait(probe)
  await vi.advanceTimersByTimeAsync(2999)
  expect(onDone).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(onDone).toHaveBeenCalledTimes(1)
})

test('ends also when the server never gets ready, but tells nobody who has cancelled', async () => {
  const failing = () => Promise.reject('still busy')
  const [waiting, cancelled] = [wait(failing), wait(failing)]
  await vi.advanceTimersByTimeAsync(500)
  cancelled.cancel()
  await vi.runAllTimersAsync()
  expect(waiting.onFail.mock.calls).toEqual([['still busy']])
  for (const callback of [waiting.onDone, cancelled.onDone, cancelled.onFail]) expect(callback).not.toHaveBeenCalled()
})
