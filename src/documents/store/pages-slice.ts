import type { PageDimensions } from '@/annotations/page-dimensions'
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
import { mapValues, ownValue, shallowEqualObjects } from '@/core/values/records'
import { isCloudDocument } from './document-records'
import {
  dropDocumentState,
  getDocumentById,
  offloadData,
  removeDocument,
  restoreData,
  setDocumentFromFetch,
  takeDataFromDocument,
  updateDocumentEntry,
} from './documents-slice'
import { getPageOrder, PAGE_ORDER_STEP, type PageRecord } from './page-records'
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
  /** The ordered page ids of each document. */
  readonly byDocument: Readonly<Record<string, Ids>>
  readonly collection: PageCollection
  /** What can be undone in documents that are put together from several files */
  readonly history: Readonly<Record<string, PageHistory>>
}

declare module '@/core/store/root-state' {
  interface RootState {
    documentsPages?: PagesState
  }
}

const INITIAL_STATE: PagesState = { byDocument: {}, collection: {}, history: {} }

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
  const pages = Object.fromEntries(pagesOf(ids, collection).map((page) => [page.id, page]))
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
const idsInOrder = (pages: PageCollection): Ids => idsOf(sortByOrder(Object.values(pages)))

export const documentsPagesSlice = defineStore(store, {
  key: 'documentsPages',
  initialState: INITIAL_STATE,
  persist: {
    save({ collection, ...state }): SavedPages {
      const byDocument = keptDocuments(state.byDocument, collection)
      return { ...state, byDocument, pages: mapValues(byDocument, (ids) => pagesToSave(ids, collection)) }
    },
    load(stored) {
      const { pages, byDocument, history } = likeStart<SavedPages>({ pages: {}, byDocument: {}, history: {} }, stored)
      const sound = soundRecords(pages, (ofDocument) => soundRecords(ofDocument, parsePage))
      return withoutInterruptedReads({
        history: soundRecords(history, parsePageHistory),
        // The pages themselves say their order, too.
        byDocument: { ...mapValues(sound, idsInOrder), ...soundRecords(byDocument, checked<Ids>(isIds)) },
        collection: Object.assign({}, ...Object.values(sound)),
      })
    },
  },
  reach: 'windows',
})

const { defineAction, defineSliceAction, getState: getPages, handleExternalAction, mapState } = documentsPagesSlice

// ---- selectors ----

/** Of all documents whose pages are known here */
export const getPagedDocumentIds = (state: RootState): Ids => Object.keys(getPages(state).byDocument)

/** Takes the id of a document or its key. */
export const getDocumentPageIds =
  (document: string | Pick<DocumentKey, 'documentId'>) =>
  (state: RootState): Ids =>
    ownValue(getPages(state).byDocument, typeof document === 'string' ? document : document.documentId) ?? EMPTY_ARRAY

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

const sortByOrder = (pages: readonly PageRecord[]): PageRecord[] =>
  pages.toSorted((a, b) => getPageOrder(a) - getPageOrder(b))

const idsOf = (pages: readonly PageRecord[]): string[] => pages.map(({ id }) => id)

function withPages(state: PagesState, pages: readonly PageRecord[]): PagesState {
  if (pages.length === 0) return state
  return { ...state, collection: { ...state.collection, ...Object.fromEntries(pages.map((page) => [page.id, page])) } }
}

const withIds = (state: PagesState, documentId: string, ids: Ids): PagesState => ({
  ...state,
  byDocument: { ...state.byDocument, [documentId]: ids },
})

/** What the records say wins over what was known of the pages. */
const mergePages = ({ collection }: PagesState, pages: readonly PageRecord[]): PageRecord[] =>
  pages.map((page) => ({ ...collection[page.id], ...page }))

/** The pages in this order, each with the position that it has there. */
function withNumberedPages(state: PagesState, documentId: string, ids: Ids): PagesState {
  const moved = ids.flatMap((id, index) => {
    const page = state.collection[id]
    return page && page.index !== index ? [{ ...page, index }] : []
  })
  return withIds(withPages(state, moved), documentId, ids)
}

/** Takes in the pages of a document in the order that they ask for. */
export const setDocumentPages = defineSliceAction(
  'setDocumentPages',
  (state, documentId: string, pages: readonly PageRecord[]) =>
    withIds(withPages(state, mergePages(state, pages)), documentId, idsOf(sortByOrder(pages))),
)

export const setPage = defineSliceAction('setItem', (state, page: PageRecord) => withPages(state, [page]))

export const updateDocumentPages = defineSliceAction(
  'updateDocumentPagesCollection',
  (state, documentId: string, fields: Partial<PageRecord>) =>
    withPages(
      state,
      pagesOf(state.byDocument[documentId] ?? [], state.collection).map((page) => ({ ...page, ...fields })),
    ),
)

/** Puts all pages of a document in this order. Other windows get the ids alone, not thousands of pages. */
export const orderPages = defineSliceAction('orderPages', (state, documentId: string, ids: Ids) => {
  const moved = ids.flatMap((id, index) => {
    const page = state.collection[id]
    const order = index * PAGE_ORDER_STEP
    return page && (page.index !== index || page.order !== order) ? [{ ...page, index, order }] : []
  })
  return withIds(withPages(state, moved), documentId, ids)
})

/** Takes in a page whose order has changed. */
export const updatePageIndex = defineSliceAction('updatePageIndex', (state, documentId: string, page: PageRecord) => {
  const next = withPages(state, mergePages(state, [page]))
  const pages = pagesOf(next.byDocument[documentId] ?? [], next.collection)
  return withNumberedPages(next, documentId, idsOf(sortByOrder(pages)))
})

export const exchangePages = defineSliceAction(
  'exchangePages',
  (state, documentId: string, pageA: PageRecord, pageB: PageRecord) => {
    const ids = [...(state.byDocument[documentId] ?? [])]
    ids[pageA.index] = pageB.id
    ids[pageB.index] = pageA.id
    const exchanged = [
      { ...pageA, index: pageB.index, order: getPageOrder(pageB) },
      { ...pageB, index: pageA.index, order: getPageOrder(pageA) },
    ]
    return withIds(withPages(state, mergePages(state, exchanged)), documentId, ids)
  },
)

const changePageCount = (documentId: string, change: number) =>
  updateDocumentEntry(documentId, (document) => ({ ...document, pageCount: (document.pageCount ?? 0) + change }))

/**
 * Each page goes to its own index. A page that is there already stays: the hub and another tab may tell of the same new
 * page.
 */
function insertPages(root: RootState, documentId: string, pages: readonly PageRecord[]): RootState {
  const ids = [...getDocumentPageIds(documentId)(root)]
  const known = new Set(ids)
  const added = pages.filter(({ id }) => !known.has(id))
  for (const page of added) ids.splice(page.index, 0, page.id)
  const insert = mapState((state) => withNumberedPages(withPages(state, added), documentId, ids))
  return changePageCount(documentId, added.length)(insert(root))
}

export const addPage = defineAction('addPage', (root, documentId: string, page: PageRecord) =>
  insertPages(root, documentId, [page]),
)
export const addPages = defineAction('addPages', insertPages)

const withoutPages = (collection: PageCollection, ids: ReadonlySet<string>): PageCollection =>
  Object.fromEntries(Object.entries(collection).filter(([id]) => !ids.has(id)))

type PageId = Pick<PageRecord, 'id'>

function removePages(root: RootState, documentId: string, pages: readonly PageId[]): RootState {
  const removed = new Set(pages.map(({ id }) => id))
  const before = getDocumentPageIds(documentId)(root)
  const ids = before.filter((id) => !removed.has(id))
  const remove = mapState((state) =>
    withNumberedPages({ ...state, collection: withoutPages(state.collection, removed) }, documentId, ids),
  )
  return changePageCount(documentId, ids.length - before.length)(remove(root))
}

// The steps of the undo history that touch the pages go, too: the history answers both actions.
export const deletePage = defineAction('deletePage', (root, documentId: string, page: PageId) =>
  removePages(root, documentId, [page]),
)
export const deletePages = defineAction('deletePages', removePages)

export interface SizedPage {
  readonly page: PageRecord
  readonly dimensions: PageDimensions
}

/** Whoever lays the pages out follows the list of their ids, so that is a new one, too. */
const withDimensions = (state: PagesState, documentId: string, pages: readonly SizedPage[]): PagesState =>
  withIds(
    withPages(
      state,
      pages.map(({ page, dimensions }) => ({ ...page, dimensions })),
    ),
    documentId,
    [...(state.byDocument[documentId] ?? [])],
  )

export const setPageDimensions = defineSliceAction(
  'setPageDimensions',
  (state, documentId: string, page: PageRecord, dimensions: PageDimensions) =>
    withDimensions(state, documentId, [{ page, dimensions }]),
)
export const setPagesDimensions = defineSliceAction('setPagesDimensions', withDimensions)

export const setCloudAnnotationsStatus = defineSliceAction(
  'setCloudAnnotationsStatus',
  (state, pageId: string, cloudAnnotationsStatus: string | undefined) => {
    const page = state.collection[pageId]
    return page ? withPages(state, [{ ...page, cloudAnnotationsStatus }]) : state
  },
)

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

export const removePageHistory = defineSliceAction('removePageHistory', (state, documentId: string) => {
  const { [documentId]: _removed, ...history } = state.history
  return { ...state, history }
})

// ---- documents that come and go ----

handleExternalAction(
  takeDataFromDocument,
  mapState((state, key, { pages }) => {
    const ids = state.byDocument[key.documentId] ?? []
    const read = pages.map(({ dimensions, newId }, index): PageRecord => {
      const id = ids[index] ?? newId
      const known = state.collection[id] ?? { id, index, order: index * PAGE_ORDER_STEP, documentKey: key }
      return { ...known, dimensions }
    })
    return withIds(withPages(state, read), key.documentId, [...idsOf(read), ...ids.slice(read.length)])
  }),
)

handleExternalAction(
  setDocumentFromFetch,
  mapState((state, { document, pages }) =>
    withIds(withPages(state, mergePages(state, pages)), document.id, idsOf(sortByOrder(pages))),
  ),
)

/** So many pages of an offloaded document stay in memory: enough for its card and the first screen. */
const KEPT_PAGES = 3

handleExternalAction(
  offloadData,
  mapState((state, { documentId }) => {
    const ids = state.byDocument[documentId]
    if (!ids) return state
    const dropped = new Set(ids.slice(KEPT_PAGES))
    const collection = withoutPages(state.collection, dropped)
    return withIds({ ...state, collection }, documentId, ids.slice(0, KEPT_PAGES))
  }),
)

handleExternalAction(restoreData, (root, { documentId }, { pages = [] }) => {
  const document = getDocumentById(documentId)(root)
  const ids = getDocumentPageIds(documentId)(root)
  // The server may have told of the pages meanwhile, and then it knows better.
  const isComplete = isCloudDocument(document) && ids.length >= (document?.pageCount ?? 0)
  if (isComplete) return root
  // The first page stayed here. Damage may have taken it: then the file tells of it again.
  const [first = `${documentId}/0`] = ids
  return mapState((state) => withIds(withPages(state, pages), documentId, [first, ...idsOf(pages)]))(root)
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
  const { [documentId]: ids, ...byDocument } = state.byDocument
  if (!ids) return state
  if (documentId === MULTI_BOOK) {
    return withPages({ ...state, byDocument }, pagesOf(ids, state.collection).map(toBookPage))
  }
  return { ...state, byDocument, collection: withoutPages(state.collection, new Set(ids)) }
})
handleExternalAction(removeDocument, dropDocumentPages)
handleExternalAction(dropDocumentState, dropDocumentPages)
