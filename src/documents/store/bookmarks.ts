import { recordsInOrder } from '@/core/store/collections'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { checked, likeStart, recordParser, soundRecords } from '@/core/store/stored-values'
import { isListOf, isNumber, isText } from '@/core/values/checks'
import { EMPTY_ARRAY } from '@/core/values/lists'
import { ownValue } from '@/core/values/records'
import type { BookmarkFitMode } from '@/pdf-worker/contract'
import { isCloudDocument } from './document-records'
import { dropDocumentState, getDocumentById, offloadData, removeDocument, restoreData } from './documents-slice'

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

const parseBookmark = recordParser<BookmarkRecord>(
  { id: isText, documentId: isText, pageId: isText, title: isText, fitMode: isText, parent: isText, index: isNumber },
  'id',
  'documentId',
  'title',
)

const INITIAL_STATE: BookmarksState = { entries: {}, byDocument: {}, byDocumentStatus: {} }

export const documentBookmarksSlice = defineStore(store, {
  key: 'documentBookmarks',
  initialState: INITIAL_STATE,
  persist: {
    load(stored) {
      const { entries, byDocument, byDocumentStatus } = likeStart(INITIAL_STATE, stored)
      // Nobody is loading any more.
      const settled = Object.entries(byDocumentStatus).filter(([, status]) => status === 'done')
      return {
        entries: soundRecords(entries, parseBookmark),
        byDocument: soundRecords(byDocument, checked<readonly string[]>(isListOf(isText))),
        byDocumentStatus: Object.fromEntries(settled),
      }
    },
  },
  reach: 'windows',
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
export const addBookmarks = defineSliceAction('addItems', withAdded)
export const removeBookmarks = defineSliceAction('removeItems', withoutBookmarks)
export const updateBookmark = defineSliceAction('update', (state, bookmark: BookmarkRecord) =>
  withEntries(state, [bookmark]),
)
/** Takes in all bookmarks of a document. */
export const setDocumentBookmarks = defineSliceAction('setDocument', withDocument)
/** Without a status nothing was loaded yet, or loading failed. Each window waits for its own answer. */
export const setDocumentBookmarkStatus = defineSliceAction('setDocumentBookmarkStatus', withStatus, {
  noBroadcast: true,
})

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
handleExternalAction(restoreData, (root, { documentId }, { bookmarks }) => {
  // Those of cloud documents are fetched again.
  if (!bookmarks || isCloudDocument(getDocumentById(documentId)(root))) return root
  return mapState(withDocument)(root, documentId, bookmarks)
})

// ---- selectors ----

export const getBookmark =
  (id: string) =>
  (state: RootState): BookmarkRecord | null =>
    ownValue(getState(state).entries, id) ?? null

/** Nothing for a document whose bookmarks nobody knows yet. */
export const getDocumentBookmarkIds =
  (documentId: string) =>
  (state: RootState): readonly string[] | undefined =>
    getState(state).byDocument[documentId]

export const getBookmarkStatus =
  (documentId: string) =>
  (state: RootState): BookmarkStatus | undefined =>
    getState(state).byDocumentStatus[documentId]

const bookmarksOf = recordsInOrder<BookmarkRecord>()

export function selectDocumentBookmarks(state: RootState, documentId: string): readonly BookmarkRecord[] {
  const { entries, byDocument } = getState(state)
  return bookmarksOf(byDocument[documentId] ?? EMPTY_ARRAY, entries)
}

/** Nothing for what nobody knows yet: the file may have some. */
export const bookmarksForOffload = (documentId: string, state: RootState) =>
  getDocumentBookmarkIds(documentId)(state) ? { bookmarks: selectDocumentBookmarks(state, documentId) } : {}
