import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { likeStart, recordParser, soundRecords } from '@/core/store/stored-values'
import { isNumber, isText } from '@/core/values/checks'
import { EMPTY_OBJECT, ownValue, recordsById, withoutKeys } from '@/core/values/records'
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
type Bookmarks = ById<BookmarkRecord>

export interface BookmarksState {
  /** By document. There are no lists of them: one from a window that knows only some would take the others away. */
  readonly collection: ById<Bookmarks>
  /** How the loading of each document's bookmarks goes. Without "done", there may be more than those that are known. */
  readonly byDocumentStatus: ById<BookmarkStatus>
}

declare module '@/core/store/root-state' {
  interface RootState {
    bookmarks?: BookmarksState
  }
}

const parseBookmark = recordParser<BookmarkRecord>(
  { id: isText, documentId: isText, pageId: isText, title: isText, fitMode: isText, parent: isText, index: isNumber },
  'id',
  'documentId',
  'title',
)

const INITIAL_STATE: BookmarksState = { collection: {}, byDocumentStatus: {} }

export const documentBookmarksSlice = defineStore(store, {
  key: 'bookmarks',
  initialState: INITIAL_STATE,
  persist: {
    load(stored) {
      const { collection, byDocumentStatus } = likeStart(INITIAL_STATE, stored)
      // Nobody is loading any more.
      const settled = Object.entries(byDocumentStatus).filter(([, status]) => status === 'done')
      return {
        collection: soundRecords(collection, (bookmarks) => soundRecords(bookmarks, parseBookmark)),
        byDocumentStatus: Object.fromEntries(settled),
      }
    },
  },
  reach: 'windows',
})

const { defineSliceAction, getState, handleExternalAction, mapState } = documentBookmarksSlice

const withBookmarks = (
  state: BookmarksState,
  documentId: string,
  change: (known: Bookmarks) => Bookmarks,
): BookmarksState => ({
  ...state,
  collection: { ...state.collection, [documentId]: change(state.collection[documentId] ?? {}) },
})

const withStatus = (
  { byDocumentStatus, ...state }: BookmarksState,
  documentId: string,
  status: BookmarkStatus | undefined,
): BookmarksState => ({
  ...state,
  byDocumentStatus: status
    ? { ...byDocumentStatus, [documentId]: status }
    : withoutKeys(byDocumentStatus, [documentId]),
})

/** New ones; one that is known already stays as it is. */
export const addBookmarks = defineSliceAction(
  'addItems',
  (state, documentId: string, bookmarks: readonly BookmarkRecord[]) =>
    withBookmarks(state, documentId, (known) => ({ ...recordsById(bookmarks), ...known })),
)

/** Changes a bookmark as it is now. One that is gone stays so. */
export const changeBookmark = defineSliceAction(
  'change',
  (state, documentId: string, id: string, fields: Partial<BookmarkRecord>) => {
    const bookmark = ownValue(state.collection[documentId], id)
    return bookmark
      ? withBookmarks(state, documentId, (known) => ({ ...known, [id]: { ...bookmark, ...fields } }))
      : state
  },
)

export const removeBookmarks = defineSliceAction('removeItems', (state, documentId: string, ids: readonly string[]) =>
  state.collection[documentId] ? withBookmarks(state, documentId, (known) => withoutKeys(known, ids)) : state,
)

const withAll = (state: BookmarksState, documentId: string, bookmarks: Bookmarks): BookmarksState =>
  withStatus(
    withBookmarks(state, documentId, () => bookmarks),
    documentId,
    'done',
  )

/** Takes in all bookmarks of a document. */
export const setDocumentBookmarks = defineSliceAction('setDocument', withAll)
/** Without a status nothing was loaded yet, or loading failed. Each window waits for its own answer. */
export const setDocumentBookmarkStatus = defineSliceAction('setDocumentBookmarkStatus', withStatus, {
  noBroadcast: true,
})

const dropDocumentBookmarks = (state: BookmarksState, documentId: string): BookmarksState => ({
  collection: withoutKeys(state.collection, [documentId]),
  byDocumentStatus: withoutKeys(state.byDocumentStatus, [documentId]),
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
  return mapState(withAll)(root, documentId, bookmarks)
})

// ---- selectors ----

export const getDocumentBookmarks =
  (documentId: string) =>
  (state: RootState): Bookmarks =>
    ownValue(getState(state).collection, documentId) ?? EMPTY_OBJECT

export const getBookmark =
  (documentId: string, id: string) =>
  (state: RootState): BookmarkRecord | undefined =>
    ownValue(getDocumentBookmarks(documentId)(state), id)

export const getBookmarkStatus =
  (documentId: string) =>
  (state: RootState): BookmarkStatus | undefined =>
    getState(state).byDocumentStatus[documentId]

/** Nobody has to read them from the file, or to ask the server, to know of all. */
export const areBookmarksKnown =
  (documentId: string) =>
  (state: RootState): boolean =>
    getBookmarkStatus(documentId)(state) === 'done'

const lists = new WeakMap<Bookmarks, readonly BookmarkRecord[]>()

/** The same list as long as none of them has changed. */
export function selectDocumentBookmarks(state: RootState, documentId: string): readonly BookmarkRecord[] {
  const bookmarks = getDocumentBookmarks(documentId)(state)
  const list = lists.get(bookmarks) ?? Object.values(bookmarks)
  lists.set(bookmarks, list)
  return list
}

/** Nothing for what nobody knows yet: the file may have some. */
export const bookmarksForOffload = (documentId: string, state: RootState) =>
  areBookmarksKnown(documentId)(state) ? { bookmarks: getDocumentBookmarks(documentId)(state) } : {}
