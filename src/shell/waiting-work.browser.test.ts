import { expect, test } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { createDeferred } from '@/core/async/calls'
import { unfinishedWork, workLockName } from '@/documents/annotations/unfinished-work'
import { findWaitingWork } from './waiting-work'

const LONG_MS = 60_000

test('nobody is warned of a text that another window is just finishing, but of one that was left behind', async () => {
  await unfinishedWork.set('text', JSON.stringify(normalizeAnnotation({ type: 'text', pageId: 'page' })))
  expect(await findWaitingWork(LONG_MS)).toEqual([expect.stringContaining('not finished')])

  const [isHeld, isFinished] = [createDeferred<void>(), createDeferred<void>()]
  const other = navigator.locks.request(workLockName('text'), () => {
    isHeld.resolve()
    return isFinished.promise
  })
  await isHeld.promise
  const found = findWaitingWork(LONG_MS)
  // Whoever signs out waits for it by now.
  await expect.poll(async () => (await navigator.locks.query()).pending?.length).toBe(1)
  await unfinishedWork.del('text')
  isFinished.resolve()
  await other
  expect(await found).toEqual([])
})
