import { UnexpectedError } from '@/core/errors'
import { recordsInOrder } from '@/core/store/collections'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { checked, likeStart, soundRecords } from '@/core/store/stored-values'
import { isListOf, isText } from '@/core/values/checks'
import {
  type BookDocumentKey,
  type DocumentKey,
  isMultiBookPartKey,
  isVolatileDocumentKey,
  MULTI_BOOK,
  withBookDocumentId,
} from '@/core/values/document-keys'
import { EMPTY_ARRAY } from '@/core/values/lists'
import { mapValues, ownValue, recordsById, shallowEqualObjects, withoutKeys } from '@/core/values/records'
import { isCloudDocument, isOfThisDevice } from './document-records'
import {
  dropDocumentState,
  getDocumentById,
  handDocumentOver,
  offloadData,
  removeDocument,
  restoreData,
  setDocumentFromFetch,
  takeDataFromDocument,
  updateDocumentEntry,
} from './documents-slice'
import { byPageOrder, getPageOrder, PAGE_ORDER_STEP, type PageRecord, withRisingOrders } from './page-records'
import {
  NO_PAGE_HISTORY,
  type PageHistory,
  type PageStep,
  parsePageHistory,
  withoutPagesInHistory,
  withStep,
  withTakenStep,
} from './page-steps'
import { parsePage } from './stored-documents'

type Ids = readonly string[]
type PageCollection = Readonly<Record<string, PageRecord>>

export interface PagesState {
  /** All page ids of each document, in order */
  readonly byDocument: Readonly<Record<string, Ids>>
  /**
   * The first pages of documents that were put away. Whoever knows only these has no list: else it would be saved, and
   * the rest be gone.
   */
  readonly firstPages: Readonly<Record<string, Ids>>
  readonly collection: PageCollection
  /** What can be undone in documents that are put together from several files */
  readonly history: Readonly<Record<string, PageHistory>>
}

declare module '@/core/store/root-state' {
  interface RootState {
    documentsPages?: PagesState
  }
}

const INITIAL_STATE: PagesState = { byDocument: {}, firstPages: {}, collection: {}, history: {} }

/** An interrupted reading of a file's markups starts again. */
function withoutInterruptedReads(state: PagesState): PagesState {
  const interrupted = Object.values(state.collection).filter(
    ({ documentAnnotationsStatus }) => documentAnnotationsStatus === 'inProgress',
  )
  return withPages(
    state,
    interrupted.map(({ documentAnnotationsStatus, ...page }) => page),
  )
}

/** One record holds all pages of a document: thousands take long to write, and what is drawn meanwhile has to wait. */
interface SavedPages extends Omit<PagesState, 'collection'> {
  readonly pages: Readonly<Record<string, PageCollection>>
}

const lastSaved = new WeakMap<Ids, PageCollection>()

/** The same object as long as none of the pages has changed. */
function pagesToSave(ids: Ids, collection: PageCollection): PageCollection {
  const pages = recordsById(pagesOf(ids, collection))
  const last = lastSaved.get(ids)
  if (last && shallowEqualObjects(last, pages)) return last
  lastSaved.set(ids, pages)
  return pages
}

/** The files of snapshots are read again whenever they are shown. */
const keptDocuments = (byDocument: PagesState['byDocument'], collection: PageCollection): PagesState['byDocument'] =>
  Object.fromEntries(
    Object.entries(byDocument).filter(([, [first = '']]) => !isVolatileDocumentKey(collection[first]?.documentKey)),
  )

const isIds = isListOf(isText)
const parseLists = (lists: PagesState['byDocument']) => soundRecords(lists, checked<Ids>(isIds))

/** The order of the list holds: earlier versions kept others beside it. */
const inListedOrder = (lists: PagesState['byDocument'], collection: PageCollection): PageRecord[] =>
  Object.values(lists).flatMap((ids) => withRisingOrders(pagesOf(ids, collection)))

export const documentsPagesSlice = defineStore(store, {
  key: 'documentsPages',
  initialState: INITIAL_STATE,
  persist: {
    save({ collection, ...state }): SavedPages {
      const byDocument = keptDocuments(state.byDocument, collection)
      const lists = { ...state.firstPages, ...byDocument }
      return { ...state, byDocument, pages: mapValues(lists, (ids) => pagesToSave(ids, collection)) }
    },
    load(stored) {
      const start: SavedPages = { pages: {}, byDocument: {}, firstPages: {}, history: {} }
      const { pages, history, ...lists } = likeStart(start, stored)
      const sound = soundRecords(pages, (ofDocument) => soundRecords(ofDocument, parsePage))
      const listed = parseLists(lists.byDocument)
      // One window may have put a document away that another one had open.
      const firstPages = withoutKeys(parseLists(lists.firstPages), Object.keys(listed))
      // The pages themselves say their order, too.
      const byDocument = { ...withoutKeys(mapValues(sound, idsInOrder), Object.keys(firstPages)), ...listed }
      const collection: PageCollection = Object.assign({}, ...Object.values(sound))
      const state = { history: soundRecords(history, parsePageHistory), byDocument, firstPages, collection }
      return withoutInterruptedReads(withPages(state, inListedOrder(byDocument, collection)))
    },
  },
  reach: 'windows',
})

const { defineAction, defineSliceAction, getState: getPages, handleExternalAction, mapState } = documentsPagesSlice

// ---- selectors ----

/** Of all documents whose pages are known here */
export const getPagedDocumentIds = (state: RootState): Ids => {
  const { byDocument, firstPages } = getPages(state)
  return Object.keys({ ...firstPages, ...byDocument })
}

const idsIn = ({ byDocument, firstPages }: PagesState, documentId: string): Ids =>
  ownValue(byDocument, documentId) ?? ownValue(firstPages, documentId) ?? EMPTY_ARRAY

/** Takes the id of a document or its key. Of one that was put away, only the first pages are known. */
export const getDocumentPageIds =
  (document: string | Pick<DocumentKey, 'documentId'>) =>
  (state: RootState): Ids =>
    idsIn(getPages(state), typeof document === 'string' ? document : document.documentId)

export const getAllPages = (state: RootState): PageCollection => getPages(state).collection

export const getPageById =
  (pageId: string) =>
  (state: RootState): PageRecord | undefined =>
    ownValue(getAllPages(state), pageId)

export const getPageAtIndex =
  (documentId: string, index: number) =>
  (state: RootState): PageRecord | null =>
    getPageById(getDocumentPageIds(documentId)(state)[index] ?? '')(state) ?? null

const pagesOf = recordsInOrder<PageRecord>()

/** The same list as long as no page has changed. */
export const getDocumentPages =
  (documentId: string) =>
  (state: RootState): readonly PageRecord[] =>
    pagesOf(getDocumentPageIds(documentId)(state), getAllPages(state))

// ---- pages of a document ----

const sortByOrder = (pages: readonly PageRecord[]): PageRecord[] => pages.toSorted(byPageOrder)

const idsOf = (pages: readonly PageRecord[]): string[] => pages.map(({ id }) => id)
const idsInOrder = (pages: PageCollection): Ids => idsOf(sortByOrder(Object.values(pages)))

function withPages(state: PagesState, pages: readonly PageRecord[]): PagesState {
  if (pages.length === 0) return state
  return { ...state, collection: { ...state.collection, ...recordsById(pages) } }
}

/** So many pages of a document that was put away stay in memory: enough for its card and the first screen. */
const KEPT_PAGES = 3

function withIds(state: PagesState, documentId: string, ids: Ids): PagesState {
  const { byDocument, firstPages } = state
  if (documentId in byDocument) return { ...state, byDocument: { ...byDocument, [documentId]: ids } }
  if (!(documentId in firstPages)) return state
  return { ...state, firstPages: { ...firstPages, [documentId]: ids.slice(0, KEPT_PAGES) } }
}

/** From now on, all pages of the document are known. */
const withList = (state: PagesState, documentId: string, ids: Ids): PagesState => ({
  ...state,
  byDocument: { ...state.byDocument, [documentId]: ids },
  firstPages: documentId in state.firstPages ? withoutKeys(state.firstPages, [documentId]) : state.firstPages,
})

/** What the records say wins over what was known of the pages. */
const mergePages = ({ collection }: PagesState, pages: readonly PageRecord[]): PageRecord[] =>
  pages.map((page) => ({ ...collection[page.id], ...page }))

/** The pages in the order that they ask for, each with the position that it has there. */
function inOrder(state: PagesState, documentId: string, ids: Ids): PagesState {
  const pages = sortByOrder(pagesOf(ids, state.collection))
  // A page without an order of its own has that of its former position.
  const moved = pages.flatMap((page, index) =>
    page.index === index ? [] : [{ ...page, index, order: getPageOrder(page) }],
  )
  return withIds(withPages(state, moved), documentId, idsOf(pages))
}

/** Takes in all pages of a document, in the order that they ask for. */
export const setDocumentPages = defineSliceAction(
  'setDocumentPages',
  (state, documentId: string, pages: readonly PageRecord[]) =>
    withList(withPages(state, mergePages(state, pages)), documentId, idsOf(sortByOrder(pages))),
)

export type PageChanges = Readonly<Record<string, Partial<Omit<PageRecord, 'id' | 'index'>>>>

/** Changes the pages as they are now, and puts them in order again. One that is gone stays so. */
export const changePages = defineSliceAction('change', (state, documentId: string, changes: PageChanges) => {
  const changed = Object.entries(changes).flatMap(([id, fields]) => {
    const page = ownValue(state.collection, id)
    return page ? [{ ...page, ...fields }] : []
  })
  const next = withPages(state, changed)
  const hasField = (name: keyof PageRecord) => Object.values(changes).some((fields) => name in fields)
  // Whoever lays the pages out follows the list of their ids: for other sizes, it is a new one, too.
  return hasField('order') || hasField('dimensions') ? inOrder(next, documentId, idsIn(next, documentId)) : next
})

/** For what each window finds out by itself */
export const changePageHere = (documentId: string, pageId: string, fields: PageChanges[string]): void =>
  void store.dispatch({ ...changePages.toBeDispatched(documentId, { [pageId]: fields }), noBroadcast: true })

/**
 * Puts the pages of a document in this order; those that it doesn't name keep theirs. Other windows get the ids alone, not
 * thousands of pages.
 */
export const orderPages = defineSliceAction('orderPages', (state, documentId: string, ids: Ids) => {
  const moved = ids.flatMap((id, index) => {
    const page = ownValue(state.collection, id)
    const order = index * PAGE_ORDER_STEP
    return page && page.order !== order ? [{ ...page, order }] : []
  })
  return inOrder(withPages(state, moved), documentId, idsIn(state, documentId))
})

const changePageCount = (documentId: string, change: number) =>
  updateDocumentEntry(documentId, (document) => ({ ...document, pageCount: (document.pageCount ?? 0) + change }))

/** Nobody makes a list of the pages that are new: the others would be missing. Only what is put together here begins empty. */
const hasNoPagesYet = (documentId: string, root: RootState) => getDocumentById(documentId)(root)?.isVirtual

/**
 * New pages, each in the place that its order says. One that is there already stays as it is: the hub and another tab may
 * tell of the same new page.
 */
export const addPages = defineAction('addPages', (root, documentId: string, pages: readonly PageRecord[]) => {
  const { byDocument, firstPages, collection } = getPages(root)
  if (!(documentId in byDocument || documentId in firstPages || hasNoPagesYet(documentId, root))) return root
  const added = pages.filter(({ id }) => !Object.hasOwn(collection, id))
  const add = mapState((state) => {
    const start = documentId in firstPages ? state : withList(state, documentId, idsIn(state, documentId))
    return inOrder(withPages(start, added), documentId, [...idsIn(start, documentId), ...idsOf(added)])
  })
  return changePageCount(documentId, added.length)(add(root))
})

/** The steps of the undo history that touch the pages go, too: the history answers the same action. */
export const deletePages = defineAction('deletePages', (root, documentId: string, pageIds: Ids) => {
  const gone = new Set(pageIds)
  const state = getPages(root)
  const before = idsIn(state, documentId)
  const ids = before.filter((id) => !gone.has(id))
  // Whoever has put the document away doesn't know most of its pages.
  const count = documentId in state.firstPages ? gone.size : before.length - ids.length
  const remove = mapState(() => inOrder({ ...state, collection: withoutKeys(state.collection, gone) }, documentId, ids))
  return changePageCount(documentId, -count)(remove(root))
})

// ---- undoing changes of the pages ----

export const getPageHistory =
  (documentId: string) =>
  (state: RootState): PageHistory =>
    ownValue(getPages(state).history, documentId) ?? NO_PAGE_HISTORY

const withHistory = (state: PagesState, documentId: string, change: (history: PageHistory) => PageHistory) => ({
  ...state,
  history: { ...state.history, [documentId]: change(ownValue(state.history, documentId) ?? NO_PAGE_HISTORY) },
})

// They say what has changed, not what the history is now: steps that two windows take at once are both kept.
export const rememberPageStep = defineSliceAction('rememberPageStep', (state, documentId: string, step: PageStep) =>
  withHistory(state, documentId, (history) => withStep(history, step)),
)
/** No other one can be taken back any more. */
export const rememberOnlyPageStep = defineSliceAction(
  'rememberOnlyPageStep',
  (state, documentId: string, step: PageStep) => withHistory(state, documentId, () => withStep(NO_PAGE_HISTORY, step)),
)
export const turnPageStep = defineSliceAction(
  'turnPageStep',
  (state, documentId: string, from: keyof PageHistory, reverse: PageStep) =>
    withHistory(state, documentId, (history) => withTakenStep(history, from, reverse)),
)
export const forgetPagesInHistory = defineSliceAction(
  'forgetPagesInHistory',
  (state, documentId: string, ids: readonly string[]) =>
    withHistory(state, documentId, (history) => withoutPagesInHistory(history, new Set(ids))),
)

// ---- documents that come and go ----

handleExternalAction(
  takeDataFromDocument,
  mapState((state, key, { pages }) => {
    const ids = idsIn(state, key.documentId)
    const read = pages.map(({ dimensions, drawings, newId }, index): PageRecord => {
      const id = ids[index] ?? newId
      const known = state.collection[id] ?? { id, index, order: index * PAGE_ORDER_STEP, documentKey: key }
      return { ...known, dimensions, ...(drawings && { scaledDrawings: drawings }) }
    })
    const all = withRisingOrders([...read, ...pagesOf(ids.slice(read.length), state.collection)])
    return withList(withPages(state, all), key.documentId, idsOf(all))
  }),
)

const takeFetchedPages = mapState((state, documentId: string, pages: readonly PageRecord[]) => {
  const ids = idsOf(pages)
  return inOrder(withList(withPages(state, mergePages(state, pages)), documentId, ids), documentId, ids)
})
handleExternalAction(setDocumentFromFetch, (root, { document, pages }) =>
  isOfThisDevice(getDocumentById(document.id)(root)) ? root : takeFetchedPages(root, document.id, pages),
)
handleExternalAction(handDocumentOver, (root, { document, pages }) =>
  getDocumentById(document.id)(root) ? takeFetchedPages(root, document.id, pages) : root,
)

/**
 * The document's own file is about to be sent, and stays as it is: each page names the file that holds it. Another window
 * may know a few of them only.
 */
export const namePageFiles = defineAction('namePageFiles', (root, documentId: string, ids: Ids, fileId: string) => {
  const name = mapState((state) =>
    withPages(
      state,
      ids.flatMap((id, index) => {
        const page = state.collection[id]
        return page ? [{ resourceReference: { id: fileId, pageNumber: index + 1 }, ...page }] : []
      }),
    ),
  )
  return updateDocumentEntry(documentId, (document) => ({ ...document, sentPageIds: ids }))(name(root))
})

handleExternalAction(
  offloadData,
  mapState((state, { documentId }) => {
    const { [documentId]: ids, ...byDocument } = state.byDocument
    if (!ids) return state
    const firstPages = { ...state.firstPages, [documentId]: ids.slice(0, KEPT_PAGES) }
    return { ...state, byDocument, firstPages, collection: withoutKeys(state.collection, ids.slice(KEPT_PAGES)) }
  }),
)

handleExternalAction(restoreData, (root, { documentId }, { pages = {} }) => {
  const document = getDocumentById(documentId)(root)
  const known = ownValue(getPages(root).byDocument, documentId)
  // The server may have told of the pages meanwhile, and then it knows better.
  if (isCloudDocument(document) && known && known.length >= (document?.pageCount ?? 0)) return root
  const restored = Object.values(pages)
  return mapState((state) => {
    const listed = withList(withPages(state, restored), documentId, idsOf(restored))
    return inOrder(listed, documentId, idsOf(restored))
  })(root)
})

/** The pages of the combined view belong to their own books again. */
function toBookPage(page: PageRecord): PageRecord {
  const { documentKey, resourceReference } = page
  if (!resourceReference) {
    new UnexpectedError('page resource reference not found').withData({ page }).captureInSentry()
    return page
  }
  if (!isMultiBookPartKey(documentKey)) {
    throw new UnexpectedError('Got non-multidoc page document key when tidying up multi-doc pages').withData({ page })
  }
  const { projectId, kind, bookId, rev }: BookDocumentKey = documentKey
  return {
    ...page,
    index: resourceReference.pageNumber - 1,
    documentKey: withBookDocumentId({ projectId, kind, bookId, rev }),
  }
}

const dropDocumentPages = mapState((state, documentId: string) => {
  const ids = idsIn(state, documentId)
  const byDocument = withoutKeys(state.byDocument, [documentId])
  const firstPages = withoutKeys(state.firstPages, [documentId])
  if (documentId === MULTI_BOOK) {
    return withPages({ ...state, byDocument, firstPages }, pagesOf(ids, state.collection).map(toBookPage))
  }
  const history = withoutKeys(state.history, [documentId])
  return { ...state, byDocument, firstPages, history, collection: withoutKeys(state.collection, ids) }
})
handleExternalAction(removeDocument, dropDocumentPages)
handleExternalAction(dropDocumentState, dropDocumentPages)
