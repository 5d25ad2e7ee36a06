import { beforeEach, describe, expect, it, test, vi } from 'vitest'
import { getState } from '@/core/store/access'
import { store } from '@/core/store/store'
import {
  type DocumentApiRecord,
  type DocumentRecord,
  documentFromApi,
  documentWithPagesFromApi,
  mapRole,
} from './document-records'
import {
  addDocument,
  changeDocument,
  documentsSlice,
  getDocumentById,
  getDocumentEntries,
  getDocumentsFetchStatus,
  getStaleDeletedIds,
  incrementDocumentVersion,
  markDocumentsDeleted,
  permanentlyDeleteDocuments,
  removeUser,
  restoreDeletedDocuments,
  setDeletedFetchStatus,
  setDocumentFromFetch,
  setDocumentsFetchStatus,
  setDocumentsFromFetch,
} from './documents-slice'
import { getDocumentPageIds, getPageById } from './pages-slice'

const record = (id: string, fields: Partial<DocumentRecord> = {}): DocumentRecord => ({ id, isCloud: true, ...fields })
const get = (id: string) => getDocumentById(id)(getState())

beforeEach(() => documentsSlice.resetToInitialState())

test.each(['__proto__', 'constructor'])('an address that names "%s" finds no document', (id) => {
  expect(get(id)).toBeNull()
  expect(getDocumentPageIds(id)(getState())).toEqual([])
  expect(getPageById(id)(getState())).toBeUndefined()
})

describe('a document of the server', () => {
  const read = (fields: Partial<DocumentApiRecord>) => documentFromApi('me')({ id: 7, ...fields })

  it('has no fields for what the server leaves empty', () => {
    expect(read({ deletedUtc: null, lastAccessedUtc: null, title: 'Plan', tags: ['b', 'a10', 'a9'] })).toEqual({
      id: '7',
      title: 'Plan',
      isCloud: true,
      isReady: true,
      isUploading: false,
      owner: 'Guest',
      userCount: 0,
      tags: ['a9', 'a10', 'b'],
      fileSource: null,
    })
  })

  it('says who has it and what the user may do', () => {
    const users = [
      { id: 'you', role: 'Owner', firstName: 'Ada', lastName: 'Byron' },
      { id: 'me', role: 'Reader', lastAccessedUtc: '2024-01-02T00:00:00Z' },
    ]
    const userLastModifiedUtc = { me: '2024-01-01T00:00:00Z', you: '2025-01-01T00:00:00Z' }
    const shareLinks = { Collaborator: 'link', Nobody: 'x' }
    const document = { id: '7', users, ownerId: 'you', userLastModifiedUtc, shareLinks, pages: [] }
    expect(documentWithPagesFromApi('me', { pageCount: 3 })({ document }).document).toMatchObject({
      owner: 'Ada Byron',
      role: 'reader',
      userIds: ['you', 'me'],
      users: { you: { role: 'owner' } },
      userCount: 2,
      openedAt: Date.UTC(2024, 0, 2),
      updatedByMeAt: Date.UTC(2024, 0, 1),
      shareLinks: { collaborator: 'link' },
      pageCount: 3,
      hasRemoteResources: true,
    })
    expect([mapRole('admin'), mapRole('Admin'), mapRole('guest')]).toEqual(['Admin', 'admin', undefined])
  })
})

test('the server’s list adds, refreshes and drops cloud documents, and leaves others alone', () => {
  addDocument({ id: 'local', title: 'Mine' })
  addDocument(record('gone'))
  // Until its user has seen that.
  addDocument(record('revoked', { accessRevoked: true }))
  addDocument(record('trashed', { deletedAt: 5 }))
  addDocument(record('deletedHere', { deletedAt: 5, locallyDeletedAt: 5 }))
  addDocument(record('confirmed', { deletedAt: 5, locallyDeletedAt: 5 }))
  addDocument(record('restored', { deletedAt: 5 }))
  addDocument(record('neverSent', { deletedAt: -1e6, locallyDeletedAt: -1e6 }))
  // The server has told of version 2 before the list did.
  addDocument(record('open', { hasRemoteResources: true, version: 1, cloudVersion: 2, accessRevoked: true }))
  const listed = [
    record('new'),
    record('deletedHere'),
    record('restored'),
    record('neverSent'),
    record('open', { version: 2, cloudVersion: 2 }),
  ]
  setDocumentsFromFetch(listed, 6)
  expect(getDocumentEntries(getState())).toEqual({
    local: { id: 'local', title: 'Mine' },
    new: record('new'),
    revoked: record('revoked', { accessRevoked: true }),
    trashed: record('trashed', { deletedAt: 5 }),
    deletedHere: record('deletedHere', { deletedAt: 5, locallyDeletedAt: 5 }),
    confirmed: record('confirmed', { deletedAt: 5 }),
    restored: record('restored'),
    neverSent: record('neverSent'),
    // Its pages are still those of version 1, so the next opening has to fetch them.
    open: record('open', { hasRemoteResources: true, version: 1, cloudVersion: 2 }),
  })
  expect(getDocumentsFetchStatus(getState())).toBe('success')
  setDocumentFromFetch({ document: record('open', { version: 2, cloudVersion: 2 }), pages: [] })
  expect(get('open')?.version).toBe(2)
})

test('a window that has the pages of a document keeps them when another one changes something else of it', () => {
  const dispatched = vi.spyOn(store, 'dispatch')
  addDocument(record('a'))
  changeDocument('a', { title: 'Plan' })
  const toOtherWindows = JSON.parse(JSON.stringify(dispatched.mock.lastCall?.[0]))
  changeDocument('a', { hasRemoteResources: true })
  store.dispatch({ ...toOtherWindows, isFromBroadcast: true })
  expect(get('a')).toEqual(record('a', { hasRemoteResources: true, title: 'Plan' }))
})

test.each([setDocumentsFetchStatus, setDeletedFetchStatus])(
  'no window waits for a list that another one fetches, nor says that it failed',
  (setStatus) => {
    const dispatched = vi.spyOn(store, 'dispatch')
    setStatus('inProgress')
    expect(dispatched.mock.lastCall?.[0]).toMatchObject({ payload: ['inProgress'], noBroadcast: true })
  },
)

test('the version of the pages rises with a change that leaves them alone, unless they were fetched after it', () => {
  const open = record('a', { hasRemoteResources: true, version: 1, cloudVersion: 2 })
  addDocument(open)
  incrementDocumentVersion('a', 1)
  expect(get('a')?.version).toBe(2)
  incrementDocumentVersion('a', 1)
  expect(get('a')?.version).toBe(2)
})

test('the trash keeps in mind what the server may not know yet', () => {
  addDocument(record('a'))
  markDocumentsDeleted(['a'], 9)
  const deleted = get('a')
  restoreDeletedDocuments(['a'])
  restoreDeletedDocuments(['a'])
  expect([get('a'), getStaleDeletedIds(getState())]).toEqual([record('a'), ['a']])
  permanentlyDeleteDocuments(['a'])
  expect(get('a')).toBeNull()
  if (deleted) addDocument(deleted)
  const { persist } = documentsSlice
  expect(persist?.load(persist.save({ ...documentsSlice.getState(), fetchStatus: 'success' }))).toMatchObject({
    entries: { a: deleted },
    fetchStatus: null,
  })
  const onItsWay = { entries: { a: record('a', { isSyncing: true }) } }
  expect(persist?.load(onItsWay)).toMatchObject({ entries: { a: expect.not.objectContaining({ isSyncing: true }) } })
})

test('a user who leaves is forgotten everywhere', () => {
  const user = { id: 'x' }
  addDocument(record('a', { users: { x: user, y: user }, userIds: ['x', 'y'], userCount: 2, usersSample: { y: user } }))
  removeUser({ documentId: 'a', userId: 'x' })
  expect(get('a')).toMatchObject({ users: { y: user }, userIds: ['y'], userCount: 1, usersSample: { y: user } })
})
