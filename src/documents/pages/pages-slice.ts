import type { PageDimensions } from '@/annotations/page-dimensions'
import type { DocumentKey } from '@/core/document-keys'
import type { QuarterTurns } from '@/core/geometry/angles'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { EMPTY_ARRAY } from '@/core/values/lists'

export interface PageBackground {
  readonly turns?: QuarterTurns
  readonly color?: string
  readonly opacity?: number
  readonly standardTemplate?: string | null
}

export interface PageRecord {
  readonly id: string
  /** Position in the document, from 0. */
  readonly index: number
  /** Sorts the pages; 1024 × `index` unless it was set otherwise. */
  readonly order?: number
  /** The server's revision of the page. */
  readonly revision?: number
  readonly documentKey?: DocumentKey
  readonly background?: PageBackground
  readonly extendedBackground?: PageBackground
  readonly dimensions?: PageDimensions
  /** In degrees: 0, 90, 180 or 270. */
  readonly rotation?: number
  /** Left, top, right and bottom in PDF points. */
  readonly cropBounds?: readonly [number, number, number, number]
  readonly extendedCropBounds?: readonly [number, number, number, number]
  /** The file that holds the page, and its number there, from 1. */
  readonly resourceReference?: { readonly id: string; readonly pageNumber: number }
  /** How far the server's markups of the page were fetched. */
  readonly cloudAnnotationsStatus?: string
  /** While and after the file's own markups are read. */
  readonly documentAnnotationsStatus?: 'inProgress' | 'done'
  /** The file that the page came from, in the document builder. */
  readonly documentBuilderData?: { readonly title: string; readonly createdAt: number; readonly color: string }
}

export interface PagesState {
  /** The ordered page ids of each document. */
  readonly byDocument: Readonly<Record<string, readonly string[]>>
  readonly collection: Readonly<Record<string, PageRecord>>
  readonly history: Readonly<Record<string, unknown>>
}

declare module '@/core/store/root-state' {
  interface RootState {
    documentsPages?: PagesState
  }
}

const INITIAL_STATE: PagesState = { byDocument: {}, collection: {}, history: {} }

/** An interrupted reading of a file's markups starts again. */
function withoutInterruptedReads(state: PagesState): PagesState {
  const pages = Object.entries(state.collection)
  if (!pages.some(([, page]) => page.documentAnnotationsStatus === 'inProgress')) return state
  const settled = pages.map(([id, { documentAnnotationsStatus, ...page }]) => [
    id,
    documentAnnotationsStatus === 'done' ? { ...page, documentAnnotationsStatus } : page,
  ])
  return { ...state, collection: Object.fromEntries(settled) }
}

export const documentsPagesSlice = defineStore(store, {
  key: 'documentsPages',
  initialState: INITIAL_STATE,
  persist: {
    save: withoutInterruptedReads,
    load: (stored) => withoutInterruptedReads({ ...INITIAL_STATE, ...(stored as PagesState) }),
  },
})

const { defineSliceAction, getState: getPages } = documentsPagesSlice

export const getPageOrder = ({ order, index }: Pick<PageRecord, 'order' | 'index'>): number => order ?? index * 1024

/** Takes in the pages of a document; what they say wins over what was known of them. */
export const setDocumentPages = defineSliceAction(
  'setDocumentPages',
  (state, documentId: string, pages: readonly PageRecord[]) => ({
    ...state,
    byDocument: {
      ...state.byDocument,
      [documentId]: pages.toSorted((a, b) => getPageOrder(a) - getPageOrder(b)).map(({ id }) => id),
    },
    collection: {
      ...state.collection,
      ...Object.fromEntries(pages.map((page) => [page.id, { ...state.collection[page.id], ...page }])),
    },
  }),
)

/** Takes the id of a document or its key. */
export const getDocumentPageIds =
  (document: string | Pick<DocumentKey, 'documentId'>) =>
  (state: RootState): readonly string[] =>
    getPages(state).byDocument[typeof document === 'string' ? document : document.documentId] ?? EMPTY_ARRAY

export const getPageById =
  (pageId: string) =>
  (state: RootState): PageRecord | undefined =>
    getPages(state).collection[pageId]
