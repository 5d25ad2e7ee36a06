import { trackEvent } from '@/account/usage-events'
import type { Thunk } from '@/core/store/access'
import { askForRecords, fieldsToTakeBack, sendChange } from '@/core/store/server-answers'
import { recordsById } from '@/core/values/records'
import {
  addBookmarks,
  type BookmarkRecord,
  changeBookmark,
  getBookmark,
  getDocumentBookmarks,
  removeBookmarks,
  selectDocumentBookmarks,
  setDocumentBookmarkStatus,
  setDocumentBookmarks,
} from '../store/bookmarks'
import { isCloudDocument } from '../store/document-records'
import { getDocumentById } from '../store/documents-slice'
import {
  BOOKMARK_ACTIONS,
  type BookmarkAction,
  type BookmarkChange,
  fetchDocumentBookmarks,
  postBookmarkActions,
} from './bookmark-requests'

const aboutBookmarks = (documentId: string) => `bookmarks ${documentId}`

/** Tells the server of changes that are shown already. */
const postChange =
  (documentId: string, bookmarks: readonly BookmarkChange[], action: BookmarkAction): Thunk<Promise<void>> =>
  async (_dispatch, getRootState) => {
    if (isCloudDocument(getDocumentById(documentId)(getRootState()))) {
      await sendChange(aboutBookmarks(documentId), () => postBookmarkActions(documentId, bookmarks, action))
    }
  }

/** It goes again when the server refuses. Whoever tries once more gives the same id. */
export const addBookmarkAction =
  (bookmark: BookmarkRecord): Thunk<Promise<void>> =>
  async (dispatch) => {
    const { documentId, id } = bookmark
    trackEvent('QuilloryPDF.BookmarkAdd')
    addBookmarks(documentId, [bookmark])
    // Of a first try whose answer was lost, everybody may have heard by now.
    changeBookmark(documentId, id, bookmark)
    try {
      await dispatch(postChange(documentId, [bookmark], BOOKMARK_ACTIONS.ADD))
    } catch (failure) {
      removeBookmarks(documentId, [id])
      throw failure
    }
  }

/** Its fields are what they were when the server refuses, unless they were changed again meanwhile. */
export const changeBookmarkAction =
  (documentId: string, id: string, fields: Partial<BookmarkRecord>): Thunk<Promise<void>> =>
  async (dispatch, getRootState) => {
    const before = getBookmark(documentId, id)(getRootState())
    if (!before) return
    changeBookmark(documentId, id, fields)
    try {
      await dispatch(postChange(documentId, [{ ...fields, id }], BOOKMARK_ACTIONS.UPDATE))
    } catch (failure) {
      const now = getBookmark(documentId, id)(getRootState())
      if (now) changeBookmark(documentId, id, fieldsToTakeBack(fields, before, now))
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
  (documentId: string, id: string): Thunk<Promise<void>> =>
  async (dispatch, getRootState) => {
    const bookmark = getBookmark(documentId, id)(getRootState())
    if (!bookmark) return
    const deleted = withDescendants(bookmark, selectDocumentBookmarks(getRootState(), documentId))
    removeBookmarks(
      documentId,
      deleted.map((one) => one.id),
    )
    try {
      await dispatch(postChange(documentId, deleted, BOOKMARK_ACTIONS.DELETE))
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
        () => getDocumentBookmarks(documentId)(getRootState()),
        async () => recordsById(await fetchDocumentBookmarks(documentId)),
      )
      setDocumentBookmarks(documentId, bookmarks)
    } catch (failure) {
      setDocumentBookmarkStatus(documentId, undefined)
      throw failure
    }
  }

/** Other people may have changed those of a cloud document; all others have their bookmarks from their file. */
export const ensureDocumentBookmarks =
  (documentId: string): Thunk<Promise<void>> =>
  async (dispatch, getRootState) => {
    if (isCloudDocument(getDocumentById(documentId)(getRootState()))) await dispatch(loadDocumentBookmarks(documentId))
  }
