/*
 * Runs the command store on an IndexedDB in memory, which this import installs before the modules
 * that use it are loaded. Records stay from one test to the next, so each test reads under a user
 * of its own.
 */
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { createKeyValueStore } from '@/core/storage/key-value-store'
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
  // Also opens the database: the write at once below needs it open.
  expect(await readStoredCommands('ann')).toEqual([])
  const commit = vi.spyOn(IDBTransaction.prototype, 'commit')
  const stored = storeCommands([queue('first')])
  // Checked before awaiting, so the commit must come in the part of the call that runs
  // synchronously.
  expect(commit).toHaveBeenCalledOnce()
  await stored
  // The next moment is then the last one plus 0.001 instead of 1000, and still sorts behind.
  vi.spyOn(Date, 'now').mockReturnValue(1000)
  await storeCommands([queue('a later one')])
  expect((await readStoredCommands('ann')).map(({ id }) => id)).toEqual(['first', 'a later one'])
})

test('what an earlier version left comes first and in its order, and damaged records stop nothing', async () => {
  const { set, transaction } = createKeyValueStore<string>('unsentAnnotationCommands')
  // The older form: a count, then a single command without its time, which is taken from the
  // record's 2000.
  const counted = (id: string, count: number) => {
    const { madeAt: _, ...command } = queue(id)
    return { key: id, val: `${count} ${JSON.stringify({ ...command, userId: 'old' })}`, createdAt: 2000 }
  }
  await set('damaged', '7 {"id":"dam')
  await transaction((stored) => Promise.all([stored.put(counted('b', 9)), stored.put(counted('a', 10))]), 'readwrite')
  await storeCommands([{ ...queue('new'), userId: 'old' }])
  const found = await readStoredCommands('old')
  // Both old ones have the time 2000, so their counts decide, as numbers: 9 before 10, where text
  // or keys would put 'a' first.
  expect(found.map(({ id }) => id)).toEqual(['b', 'a', 'new'])
  expect(found.map(({ madeAt }) => madeAt)).toEqual([2000, 2000, expect.any(Number)])
})
