import { expect, test, vi } from 'vitest'
import { createTabChannel } from '@/core/messaging/tab-channel'
import { getState } from '@/core/store/access'
import { intentRegistry } from '@/core/store/intents'
import { addDocument } from '../store/documents-slice'
import { canUndo, canvasHistoryBookUndo, type HistoryEntry, withHistory } from './history'

const documentKey = { documentId: 'doc' }
const handler = async () => ({ changes: [], result: 'done' })
intentRegistry.pairs(withHistory({ name: 'testEdit', handler }))
const step = (entryId: string) =>
  ({ documentKey, entryId, changes: [{}], createdAt: 1, action: 'testEditUndo' }) satisfies HistoryEntry

test('a step that two windows have can be taken back in one of them', async () => {
  const otherWindow = createTabChannel<{ taken: object }>('historySteps')
  const taken = vi.fn()
  otherWindow.on('taken', ({ value }) => taken(value))
  for (const id of ['a', 'b']) intentRegistry.map('canvasHistoryBookUndoAdd')(documentKey, step(id))
  await canvasHistoryBookUndo(documentKey)
  await vi.waitFor(() => expect(taken).toHaveBeenCalledWith({ documentId: 'doc', entryId: 'b' }))
  expect(canUndo(documentKey)(getState())).toBe(true)

  // What is done to a document of this device shows only there.
  const ofThisDevice = { documentId: 'here' }
  addDocument({ id: 'here', title: 'Plan' })
  intentRegistry.map('canvasHistoryBookUndoAdd')(ofThisDevice, step('c'))
  otherWindow.emit('taken', { documentId: 'here', entryId: 'c' })
  otherWindow.emit('taken', { documentId: 'doc', entryId: 'a' })
  await vi.waitFor(() => expect(canUndo(documentKey)(getState())).toBe(false))
  expect(canUndo(ofThisDevice)(getState())).toBe(true)
})
