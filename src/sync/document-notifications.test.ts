import { beforeAll, expect, test, vi } from 'vitest'
import { getState } from '@/core/store/access'
import { store } from '@/core/store/store'
import { setCurrentUser } from '@/core/user/current-user'
import { fetchDocumentAction, fetchDocumentsAction } from '@/documents/operations/document-fetching'
import { sendOwnChange } from '@/documents/operations/own-changes'
import { forgetWishes, getDocumentWishes, wishForTags } from '@/documents/store/document-wishes'
import {
  addDocuments,
  findDocument,
  getDeletedDocumentCount,
  getDocumentEntries,
} from '@/documents/store/documents-slice'
import { listenDocumentNotifications } from './document-notifications'

const hub = vi.hoisted(() => ({ hear: (_message: { payload: object }) => {} }))
vi.mock('./live-hub', () => ({
  hubSubscriber: () => (handler: typeof hub.hear) => {
    hub.hear = handler
    return () => undefined
  },
}))
vi.mock('@/documents/operations/document-fetching')

const ids = Array.from({ length: 500 }, (_, index) => `d${index}`)
const tell = (documentId: string, actionPerformed: string, more = {}) =>
  hub.hear({ payload: { documentId, actionPerformed, ...more } })

beforeAll(() => {
  setCurrentUser({ id: 'ann' })
  addDocuments(ids.map((id) => ({ id, title: id, isCloud: true, ownerId: 'ann', tags: [] })))
  listenDocumentNotifications()
})

test('thousands that are tagged, deleted and restored elsewhere change the list a few times', async () => {
  let changes = 0
  let entries = getDocumentEntries(getState())
  store.subscribe(() => {
    const now = getDocumentEntries(getState())
    if (now !== entries) changes++
    entries = now
  })
  for (const id of ids) tell(id, 'Changed', { tags: ['roof'] })
  for (const id of ids) tell(id, 'Delete')
  await vi.waitFor(() => expect(getDeletedDocumentCount(getState())).toBe(500))
  expect(findDocument('d7')?.tags).toEqual(['roof'])
  for (const id of ids) tell(id, 'Restored')
  await vi.waitFor(() => expect(getDeletedDocumentCount(getState())).toBe(0))
  expect(changes).toBe(3)
})

test('what happens to a document keeps its order', async () => {
  for (const action of ['Delete', 'Restored', 'Delete', 'Restored']) tell('d1', action)
  tell('d2', 'Restored')
  tell('d2', 'Delete')
  await vi.waitFor(() => expect(findDocument('d2')?.deletedAt).toBeDefined())
  expect(findDocument('d1')?.deletedAt).toBeUndefined()
})

test('tags that are on their way stay when those of another device arrive', async () => {
  wishForTags(['d3'], ['mine'], ['roof'])
  tell('d3', 'Changed', { tags: ['theirs', 'roof'] })
  await vi.waitFor(() => expect(findDocument('d3')?.tags).toEqual(['mine', 'theirs']))
  forgetWishes(getDocumentWishes(getState()))
})

test('what the same person does on another device is fetched, but not what this window has sent', async () => {
  const fetched = vi.mocked(fetchDocumentAction).mockReset().mockResolvedValue()
  const change = () => tell('d4', 'Changed', { actionUser: 'ann' })
  await sendOwnChange('d4', async () => change())
  await expect(sendOwnChange('d4', () => Promise.reject(new Error('Refused')))).rejects.toThrow()
  expect(fetched).not.toHaveBeenCalled()
  change()
  expect(fetched).toHaveBeenCalledExactlyOnceWith({ documentId: 'd4' })
  tell('d5', 'DocumentAccessed', { actionUser: 'ann' })
  expect(findDocument('d5')?.openedAt).toBeGreaterThan(0)
})

test('documents that are made on another device appear: one by itself, hundreds with the list', async () => {
  const fetched = vi.mocked(fetchDocumentAction).mockReset()
  fetched.mockImplementation(async ({ documentId }) => addDocuments([{ id: documentId }]))
  tell('new', 'DocumentListReady')
  await vi.waitFor(() => expect(findDocument('new')).toBeDefined())
  const more = ids.map((id) => `new ${id}`)
  // The list was asked for just before the last one was there.
  const listed = vi
    .mocked(fetchDocumentsAction)
    .mockImplementation(async () => addDocuments(more.slice(1).map((id) => ({ id }))))
  for (const id of more) tell(id, 'DocumentListReady')
  await vi.waitFor(() => expect(more.every(findDocument)).toBe(true))
  expect([listed.mock.calls.length, fetched.mock.calls.length]).toEqual([1, 2])
})
