import { trackEvent } from '@/account/usage-events'
import type { Thunk } from '@/core/store/access'
import { askForRecords, sendChange } from '@/core/store/server-answers'
import { EMPTY_ARRAY } from '@/core/values/lists'
import { recordsById } from '@/core/values/records'
import {
  addBookmark,
  addBookmarks,
  type BookmarkRecord,
  getDocumentBookmarkIds,
  removeBookmarks,
  selectDocumentBookmarks,
  setDocumentBookmarkStatus,
  setDocumentBookmarks,
  updateBookmark,
} from '../store/bookmarks'
import { isCloudDocument } from '../store/document-records'
import { getDocumentById } from '../store/documents-slice'
import { BOOKMARK_ACTIONS, type BookmarkAction, fetchDocumentBookmarks, postBookmarkActions } from './bookmark-requests'

const aboutBookmarks = (documentId: string) => `bookmarks ${documentId}`

/** Tells the server of changes that are shown already. */
const postChange =
  (bookmarks: readonly BookmarkRecord[], action: BookmarkAction): Thunk<Promise<void>> =>
  async (_dispatch, getRootState) => {
    const documentId = bookmarks[0]?.documentId ?? ''
    if (isCloudDocument(getDocumentById(documentId)(getRootState()))) {
      await sendChange(aboutBookmarks(documentId), () => postBookmarkActions(documentId, bookmarks, action))
    }
  }

/** It goes again when the server refuses. */
export const addBookmarkAction =
  (bookmark: BookmarkRecord): Thunk<Promise<void>> =>
  async (dispatch) => {
    trackEvent('QuilloryPDF.BookmarkAdd')
    addBookmark(bookmark)
    try {
      await dispatch(postChange([bookmark], BOOKMARK_ACTIONS.ADD))
    } catch (failure) {
      removeBookmarks([bookmark])
      throw failure
    }
  }

/** It is what it was when the server refuses, unless it was changed again meanwhile. */
export const updateBookmarkAction =
  (bookmark: BookmarkRecord): Thunk<Promise<void>> =>
  async (dispatch, getRootState) => {
    const current = () =>
      selectDocumentBookmarks(getRootState(), bookmark.documentId).find(({ id }) => id === bookmark.id)
    const before = current()
    updateBookmark(bookmark)
    try {
      await dispatch(postChange([bookmark], BOOKMARK_ACTIONS.UPDATE))
    } catch (failure) {
      if (before && current() === bookmark) updateBookmark(before)
      throw failure
    }
  }

function withDescendants(bookmark: BookmarkRecord, all: readonly BookmarkRecord[]): BookmarkRecord[] {
  const found = new Map([[bookmark.id, bookmark]])
  // What is added while the loop runs is visited, too.
  for (const id of found.keys()) {
    for (const child of all) if (child.parent === id && !found.has(child.id)) found.set(child.id, child)
  }
  return [...found.values()]
}

/** Deletes a bookmark with all below it. They come back when the server refuses. */
export const deleteBookmarkAction =
  (bookmark: BookmarkRecord): Thunk<Promise<void>> =>
  async (dispatch, getRootState) => {
    const { documentId } = bookmark
    const deleted = withDescendants(bookmark, selectDocumentBookmarks(getRootState(), documentId))
    removeBookmarks(deleted)
    try {
      await dispatch(postChange(deleted, BOOKMARK_ACTIONS.DELETE))
    } catch (failure) {
      addBookmarks(documentId, deleted)
      throw failure
    }
  }

/** Fetches a document's bookmarks from the server. */
const loadDocumentBookmarks =
  (documentId: string): Thunk<Promise<void>> =>
  async (_dispatch, getRootState) => {
    setDocumentBookmarkStatus(documentId, 'inProgress')
    try {
      const bookmarks = await askForRecords(
        aboutBookmarks(documentId),
        () => recordsById(selectDocumentBookmarks(getRootState(), documentId)),
        async () => recordsById(await fetchDocumentBookmarks(documentId)),
      )
      setDocumentBookmarks(documentId, Object.values(bookmarks))
    } catch (failure) {
      setDocumentBookmarkStatus(documentId, undefined)
      throw failure
    }
  }

/** Other people may have changed those of a cloud document; all others have their bookmarks from their file. */
export const ensureDocumentBookmarks =
  (documentId: string): Thunk<Promise<readonly string[]>> =>
  async (dispatch, getRootState) => {
    if (isCloudDocument(getDocumentById(documentId)(getRootState()))) await dispatch(loadDocumentBookmarks(documentId))
    return getDocumentBookmarkIds(documentId)(getRootState()) ?? EMPTY_ARRAY
  }
