import { beforeEach, expect, test, vi } from 'vitest'
import { getState } from '@/core/store/access'
import { store } from '@/core/store/store'
import { answerRequests, refusal } from '@/services/fake-server'
import {
  addBookmarkAction,
  changeBookmarkAction,
  deleteBookmarkAction,
  ensureDocumentBookmarks,
} from '../operations/bookmark-operations'
import { bookmarkFromApi, bookmarkToApi } from '../operations/bookmark-requests'
import {
  addBookmarks,
  type BookmarkRecord,
  bookmarksForOffload,
  documentBookmarksSlice,
  getBookmarkStatus,
  selectDocumentBookmarks,
  setDocumentBookmarks,
} from './bookmarks'
import { addDocument, offloadData, removeDocument, restoreData } from './documents-slice'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))

const bookmark = (id: string, documentId: string, fields: Partial<BookmarkRecord> = {}): BookmarkRecord => ({
  id,
  documentId,
  pageId: 'page',
  title: id,
  fitMode: 'full',
  parent: null,
  index: 0,
  ...fields,
})
const idsOf = (documentId: string) =>
  selectDocumentBookmarks(getState(), documentId)
    .map(({ id }) => id)
    .join('')
const server = vi.fn<(request: string, body: unknown) => unknown>()
const { dispatch } = store

beforeEach(() => {
  server.mockReset()
  answerRequests(server)
  documentBookmarksSlice.resetToInitialState()
  addDocument({ id: 'cloud', isCloud: true })
  addDocument({ id: 'local' })
})

test('the server’s form names the page and the way to fit it otherwise', () => {
  const record = bookmark('a', 'doc', { fitMode: 'box', scale: null, left: 3 })
  const sent = { id: 'a', targetPage: 'page', title: 'a', fitMode: 6, left: 3, parent: null, index: 0 }
  expect(bookmarkToApi(record)).toEqual(sent)
  expect(bookmarkToApi({ ...record, scale: 0 })).toHaveProperty('scale', 0)
  const read = (fitMode: number | string) => bookmarkFromApi('doc')({ ...sent, fitMode })
  expect([read(6).fitMode, read('FitWidthBox').fitMode, read(99).fitMode]).toEqual(['box', 'widthBox', undefined])
})

test('only those of cloud documents are sent', async () => {
  await dispatch(addBookmarkAction(bookmark('a', 'local')))
  await dispatch(addBookmarkAction(bookmark('b', 'local')))
  expect([idsOf('local'), server.mock.calls]).toEqual(['ba', []])
  await dispatch(addBookmarkAction(bookmark('c', 'cloud')))
  expect(server).toHaveBeenCalledWith('POST documents/cloud/data/bookmarks', [
    { bookmarkAction: 'Add', bookmark: bookmarkToApi(bookmark('c', 'cloud')) },
  ])
})

test('what the server refuses doesn’t look as if it were kept', async () => {
  const kept = bookmark('a', 'cloud')
  addBookmarks('cloud', [kept])
  server.mockImplementation(() => refusal(500))
  await expect(dispatch(addBookmarkAction(bookmark('b', 'cloud')))).rejects.toMatchObject({ status: 500 })
  await expect(dispatch(changeBookmarkAction('cloud', 'a', { title: 'Walls' }))).rejects.toMatchObject({ status: 500 })
  expect(selectDocumentBookmarks(getState(), 'cloud')).toEqual([kept])
})

test('a bookmark goes with all below it, and they come back when the server refuses', async () => {
  const tree = [
    bookmark('a', 'cloud'),
    bookmark('b', 'cloud', { parent: 'a' }),
    bookmark('c', 'cloud', { parent: 'b' }),
    bookmark('d', 'cloud'),
  ] as const
  addBookmarks('cloud', tree)
  server.mockImplementation(() => {
    expect(idsOf('cloud')).toBe('d')
    return refusal(500)
  })
  await expect(dispatch(deleteBookmarkAction('cloud', 'a'))).rejects.toThrow()
  expect([...idsOf('cloud')].toSorted().join('')).toBe('abcd')
  server.mockReturnValue({}).mockClear()
  await dispatch(deleteBookmarkAction('cloud', 'a'))
  expect(idsOf('cloud')).toBe('d')
  expect(server.mock.lastCall?.[1]).toHaveLength(3)
})

test('those of a cloud document are always fetched; after a failure nobody seems to load them', async () => {
  server.mockImplementation(() => {
    expect(getBookmarkStatus('cloud')(getState())).toBe('inProgress')
    return refusal(500)
  })
  await expect(dispatch(ensureDocumentBookmarks('cloud'))).rejects.toThrow()
  expect(getBookmarkStatus('cloud')(getState())).toBeUndefined()
  server.mockReturnValue({ bookmarks: [bookmarkToApi(bookmark('a', 'cloud'))] })
  await dispatch(ensureDocumentBookmarks('cloud'))
  expect(idsOf('cloud')).toBe('a')
  expect(getBookmarkStatus('cloud')(getState())).toBe('done')

  server.mockClear()
  await dispatch(ensureDocumentBookmarks('local'))
  expect(server).not.toHaveBeenCalled()
  const interrupted = { ...documentBookmarksSlice.getState(), byDocumentStatus: { a: 'inProgress', b: 'done' } }
  expect(documentBookmarksSlice.persist?.load(interrupted).byDocumentStatus).toEqual({ b: 'done' })
})

test('they leave with their document and come back with it', () => {
  setDocumentBookmarks('local', { a: bookmark('a', 'local'), b: bookmark('b', 'local') })
  addBookmarks('cloud', [bookmark('c', 'cloud')])
  const data = bookmarksForOffload('local', getState())
  offloadData({ documentId: 'local' })
  expect([idsOf('local'), idsOf('cloud')]).toEqual(['', 'c'])
  restoreData({ documentId: 'local' }, data)
  expect(idsOf('local')).toBe('ab')
  removeDocument('local')
  expect(Object.keys(documentBookmarksSlice.getState().collection)).toEqual(['cloud'])
})
