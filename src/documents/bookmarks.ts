import type { DocumentKey } from '@/core/document-keys'
import type { Thunk } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { EMPTY_ARRAY } from '@/core/values/lists'
import type { BookmarkFitMode } from '@/pdf-worker/contract'
import { bookmarksPath } from '@/services/endpoints'
import { httpGet, httpPost } from '@/services/http-client'
import { isCloudDocument } from './store/document-records'
import { dropDocumentState, getDocumentById, offloadData, removeDocument } from './store/documents-slice'

/** A named place in a document, as its outline lists it. */
export interface BookmarkRecord {
  readonly id: string
  readonly documentId: string
  readonly pageId: string
  readonly title: string
  /** Absent: the bookmark leads nowhere. */
  readonly fitMode?: BookmarkFitMode
  readonly left?: number | null
  readonly top?: number | null
  readonly right?: number | null
  readonly bottom?: number | null
  /** The zoom, for the mode "zoom". */
  readonly scale?: number | null
  /** Null at the top level. */
  readonly parent: string | null
  /** Position among its siblings; need not be whole. */
  readonly index: number
}

type BookmarkStatus = 'inProgress' | 'done'
type ById<T> = Readonly<Record<string, T>>

export interface BookmarksState {
  readonly entries: ById<BookmarkRecord>
  readonly byDocument: ById<readonly string[]>
  /** How the loading of each document's bookmarks goes. */
  readonly byDocumentStatus: ById<BookmarkStatus>
}

declare module '@/core/store/root-state' {
  interface RootState {
    documentBookmarks?: BookmarksState
  }
}

// ---- the server's form ----

export const BOOKMARK_FIT_CODES: Readonly<Record<BookmarkFitMode, number>> = {
  full: 0,
  width: 1,
  zoom: 2,
  height: 3,
  all: 4,
  rectangle: 5,
  box: 6,
  widthBox: 7,
  heightBox: 8,
}

export const BOOKMARK_FIT_NAMES: Readonly<Record<BookmarkFitMode, string>> = {
  full: 'FitPage',
  width: 'FitWidth',
  zoom: 'Zoom',
  height: 'FitHeight',
  all: 'FitAll',
  rectangle: 'FitRectangle',
  box: 'FitPageBox',
  widthBox: 'FitWidthBox',
  heightBox: 'FitHeightBox',
}

// Bookmarks that were taken over from a file have the names.
const FIT_MODES = new Map<unknown, BookmarkFitMode>(
  (Object.keys(BOOKMARK_FIT_CODES) as BookmarkFitMode[]).flatMap((mode) => [
    [BOOKMARK_FIT_CODES[mode], mode],
    [BOOKMARK_FIT_NAMES[mode], mode],
  ]),
)

export interface BookmarkApiRecord extends Omit<BookmarkRecord, 'documentId' | 'pageId' | 'fitMode'> {
  readonly targetPage: string
  readonly fitMode?: number | string
}

export const bookmarkFromApi =
  (documentId: string) =>
  ({ targetPage, fitMode, ...fields }: BookmarkApiRecord): BookmarkRecord => ({
    ...fields,
    documentId,
    pageId: targetPage,
    fitMode: FIT_MODES.get(fitMode),
  })

export function bookmarkToApi({
  documentId: _documentId,
  pageId,
  fitMode,
  scale,
  ...fields
}: BookmarkRecord): BookmarkApiRecord {
  return {
    ...fields,
    targetPage: pageId,
    fitMode: fitMode && BOOKMARK_FIT_CODES[fitMode],
    ...(scale !== null && scale !== undefined && { scale }),
  }
}

export const BOOKMARK_ACTIONS = { ADD: 'Add', UPDATE: 'Update', DELETE: 'Delete' } as const
type BookmarkAction = (typeof BOOKMARK_ACTIONS)[keyof typeof BOOKMARK_ACTIONS]

const getBookmarks = httpGet<{ bookmarks: readonly BookmarkApiRecord[] }>(bookmarksPath)
const postBookmarks = httpPost(bookmarksPath)

export async function fetchDocumentBookmarks(documentId: string): Promise<BookmarkRecord[]> {
  const { bookmarks } = await getBookmarks({ documentId })
  return bookmarks.map(bookmarkFromApi(documentId))
}

export const postBookmarkActions = (
  documentId: string,
  bookmarks: readonly BookmarkRecord[],
  bookmarkAction: BookmarkAction,
): Promise<unknown> =>
  postBookmarks(
    { documentId },
    bookmarks.map((bookmark) => ({ bookmarkAction, bookmark: bookmarkToApi(bookmark) })),
  )

// ---- the slice ----

const INITIAL_STATE: BookmarksState = { entries: {}, byDocument: {}, byDocumentStatus: {} }

export const documentBookmarksSlice = defineStore(store, {
  key: 'documentBookmarks',
  initialState: INITIAL_STATE,
  persist: {
    load(stored) {
      const state = { ...INITIAL_STATE, ...(stored as BookmarksState) }
      // Nobody is loading any more.
      const settled = Object.entries(state.byDocumentStatus).filter(([, status]) => status === 'done')
      return { ...state, byDocumentStatus: Object.fromEntries(settled) }
    },
  },
})

const { defineSliceAction, getState, handleExternalAction, mapState } = documentBookmarksSlice

const withEntries = (state: BookmarksState, bookmarks: readonly BookmarkRecord[]): BookmarksState => ({
  ...state,
  entries: { ...state.entries, ...Object.fromEntries(bookmarks.map((bookmark) => [bookmark.id, bookmark])) },
})

const withIds = (state: BookmarksState, documentId: string, ids: readonly string[]): BookmarksState => ({
  ...state,
  byDocument: { ...state.byDocument, [documentId]: ids },
})

const without = <T>(record: ById<T>, keys: readonly string[]): ById<T> =>
  Object.fromEntries(Object.entries(record).filter(([key]) => !keys.includes(key)))

const withStatus = (
  { byDocumentStatus, ...state }: BookmarksState,
  documentId: string,
  status: BookmarkStatus | undefined,
): BookmarksState => ({
  ...state,
  byDocumentStatus: status ? { ...byDocumentStatus, [documentId]: status } : without(byDocumentStatus, [documentId]),
})

function withAdded(state: BookmarksState, documentId: string, bookmarks: readonly BookmarkRecord[]): BookmarksState {
  const added = bookmarks.map(({ id }) => id)
  const others = (state.byDocument[documentId] ?? []).filter((id) => !added.includes(id))
  return withIds(withEntries(state, bookmarks), documentId, [...added, ...others])
}

function withoutBookmarks(state: BookmarksState, bookmarks: readonly BookmarkRecord[]): BookmarksState {
  const removed = bookmarks.map(({ id }) => id)
  const byDocument = { ...state.byDocument }
  for (const { documentId } of bookmarks) {
    byDocument[documentId] = (byDocument[documentId] ?? []).filter((id) => !removed.includes(id))
  }
  return { ...state, byDocument, entries: without(state.entries, removed) }
}

const withDocument = (state: BookmarksState, documentId: string, bookmarks: readonly BookmarkRecord[]) => {
  const ids = bookmarks.map(({ id }) => id)
  return withStatus(withIds(withEntries(state, bookmarks), documentId, ids), documentId, 'done')
}

export const addBookmark = defineSliceAction('add', (state, bookmark: BookmarkRecord) =>
  withAdded(state, bookmark.documentId, [bookmark]),
)
const addBookmarks = defineSliceAction('addItems', withAdded)
export const removeBookmark = defineSliceAction('remove', (state, bookmark: BookmarkRecord) =>
  withoutBookmarks(state, [bookmark]),
)
const removeBookmarks = defineSliceAction('removeItems', withoutBookmarks)
export const updateBookmark = defineSliceAction('update', (state, bookmark: BookmarkRecord) =>
  withEntries(state, [bookmark]),
)
/** Takes in all bookmarks of a document. */
export const setDocumentBookmarks = defineSliceAction('setDocument', withDocument)
/** Without a status nothing was loaded yet, or loading failed. */
export const setDocumentBookmarkStatus = defineSliceAction('setDocumentBookmarkStatus', withStatus)

const dropDocumentBookmarks = (state: BookmarksState, documentId: string): BookmarksState => ({
  entries: without(state.entries, state.byDocument[documentId] ?? []),
  byDocument: without(state.byDocument, [documentId]),
  byDocumentStatus: without(state.byDocumentStatus, [documentId]),
})
handleExternalAction(removeDocument, mapState(dropDocumentBookmarks))
handleExternalAction(dropDocumentState, mapState(dropDocumentBookmarks))
handleExternalAction(
  offloadData,
  mapState((state, { documentId }) => dropDocumentBookmarks(state, documentId)),
)
documentBookmarksSlice.handleExternalActionByKey(
  'documents/restoreData',
  (root: RootState, { documentId }: DocumentKey, { bookmarks = [] }: { bookmarks?: readonly BookmarkRecord[] }) => {
    // Those of cloud documents are fetched again.
    if (bookmarks.length === 0 || isCloudDocument(getDocumentById(documentId)(root))) return root
    return mapState(withDocument)(root, documentId, bookmarks)
  },
)

// ---- selectors ----

export const getBookmark =
  (id: string) =>
  (state: RootState): BookmarkRecord | null =>
    getState(state).entries[id] ?? null

/** Nothing for a document whose bookmarks nobody knows yet. */
export const getDocumentBookmarkIds =
  (documentId: string) =>
  (state: RootState): readonly string[] | undefined =>
    getState(state).byDocument[documentId]

export const getBookmarkStatus =
  (documentId: string) =>
  (state: RootState): BookmarkStatus | undefined =>
    getState(state).byDocumentStatus[documentId]

interface SelectedBookmarks {
  readonly entries: BookmarksState['entries']
  readonly bookmarks: readonly BookmarkRecord[]
}
const selected = new WeakMap<readonly string[], SelectedBookmarks>()

export function selectDocumentBookmarks(state: RootState, documentId: string): readonly BookmarkRecord[] {
  const { entries, byDocument } = getState(state)
  const ids = byDocument[documentId]
  if (!ids) return EMPTY_ARRAY
  const last = selected.get(ids)
  if (last?.entries === entries) return last.bookmarks
  const bookmarks = ids.map((id) => entries[id]).filter((bookmark) => bookmark !== undefined)
  selected.set(ids, { entries, bookmarks })
  return bookmarks
}

export const bookmarksForOffload = (documentId: string, state: RootState) => ({
  bookmarks: selectDocumentBookmarks(state, documentId),
})

// ---- what the user does ----

/** Tells the server of changes that are shown already. */
const postChange =
  (bookmarks: readonly BookmarkRecord[], action: BookmarkAction): Thunk<Promise<void>> =>
  async (_dispatch, getRootState) => {
    const documentId = bookmarks[0]?.documentId ?? ''
    if (isCloudDocument(getDocumentById(documentId)(getRootState()))) {
      await postBookmarkActions(documentId, bookmarks, action)
    }
  }

export const addBookmarkAction =
  (bookmark: BookmarkRecord): Thunk<Promise<void>> =>
  (dispatch) => {
    addBookmark(bookmark)
    return dispatch(postChange([bookmark], BOOKMARK_ACTIONS.ADD))
  }

export const updateBookmarkAction =
  (bookmark: BookmarkRecord): Thunk<Promise<void>> =>
  (dispatch) => {
    updateBookmark(bookmark)
    return dispatch(postChange([bookmark], BOOKMARK_ACTIONS.UPDATE))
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
export const loadDocumentBookmarks =
  (documentId: string): Thunk<Promise<void>> =>
  async () => {
    setDocumentBookmarkStatus(documentId, 'inProgress')
    try {
      setDocumentBookmarks(documentId, await fetchDocumentBookmarks(documentId))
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
