/*
 * Plays through three openings of one document: a failed reading leaves its bookmarks unknown, the
 * next fills them in, and a deletion by the user outlasts the third.
 */
import { expect, it, vi } from 'vitest'
import { dispatch, getState } from '@/core/store/access'
import type { EngineBookmark } from '@/pdf-worker/contract'
import { areBookmarksKnown, removeBookmarks, selectDocumentBookmarks } from '../store/bookmarks'
import { addDocument } from '../store/documents-slice'
import { type DocumentData, setDataFromDocumentAction } from './document-data'

it('reads bookmarks again that could not be read, and none that the user deleted', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  addDocument({ id: 'plan', title: 'Plan' })
  const roof: EngineBookmark = { id: 'roof', title: 'Roof', parent: null, index: 0, pageNumber: 1, fitMode: 'full' }
  const bookmarks = vi.fn<DocumentData['bookmarks']>(async () => [roof])
  const data: DocumentData = { pages: [], annotations: async () => ({}), bookmarks, layers: async () => null }
  const open = async () => {
    await dispatch(setDataFromDocumentAction({ documentId: 'plan' }, async () => data))
    return areBookmarksKnown('plan')(getState()) ? selectDocumentBookmarks(getState(), 'plan') : undefined
  }
  // The action catches this failure itself, so the first open() resolves with undefined instead of
  // rejecting.
  bookmarks.mockRejectedValueOnce(new Error('Busy'))
  expect(await open()).toBeUndefined()
  expect(await open()).toMatchObject([{ id: 'roof' }])
  // With its last bookmark gone the document still counts as known, so the third opening gives an
  // empty list, not undefined.
  removeBookmarks('plan', ['roof'])
  expect(await open()).toEqual([])
})
