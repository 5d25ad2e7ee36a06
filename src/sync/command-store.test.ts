import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { makePageKey } from '@/core/values/document-keys'
import { nextMoment, type QueuedCommand, readStoredCommands, storeCommands } from './command-store'

const pageKey = makePageKey({ pageId: 'page', documentKey: { documentId: 'plan' } })
const queue = (id: string): QueuedCommand => ({
  id,
  userId: 'ann',
  madeAt: nextMoment(),
  pageKey,
  command: { type: 'add', annotation: normalizeAnnotation({ type: 'line', id }) },
})

test('what ends as the page is left is on its way at once, and keeps its order though the clock was set back', async () => {
  expect(await readStoredCommands('ann')).toEqual([])
  const commit = vi.spyOn(IDBTransaction.prototype, 'commit')
  const stored = storeCommands([queue('first')])
  expect(commit).toHaveBeenCalledOnce()
  await stored
  vi.spyOn(Date, 'now').mockReturnValue(1000)
  await storeCommands([queue('a later one')])
  expect((await readStoredCommands('ann')).map(({ id }) => id)).toEqual(['first', 'a later one'])
})
