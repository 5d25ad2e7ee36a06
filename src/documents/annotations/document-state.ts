import { registerStartValue } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import { type DocumentKey, MULTI_BOOK, type PageKey } from '@/core/values/document-keys'
import { uniqueValues } from '@/core/values/lists'
import { documentsSlice, dropDocumentState, offloadData, removeDocument, restoreData } from '../store/documents-slice'
import { deletePages, documentsPagesSlice } from '../store/pages-slice'
import {
  annotationsCollectionPath,
  type DocumentAnnotations,
  documentPath,
  getDocumentAnnotations,
  getDocumentDeletedQueues,
  pagePath,
  pathAccessors,
  removeAtPath,
  setDocumentAnnotations,
  setDocumentDeletedQueues,
} from './collection'
import { type DocumentHistory, getDocumentHistory, removeDocumentHistory, setDocumentHistory } from './history'
import { removeDocumentSelection } from './selection'
import { loadHashes } from './stored-markups'

type ById<T> = Readonly<Record<string, T>>
type PageHashes = Readonly<Record<string, string | null>>
type PageQueues = NonNullable<ReturnType<typeof getDocumentDeletedQueues>>

declare module '@/core/store/root-state' {
  interface RootState {
    /** What the server calls the markups of each page as they were last fetched; "invalid" after a change. */
    canvasAnnotationsHash?: Readonly<Record<string, PageHashes>>
  }
}

registerStartValue('canvasAnnotationsHash', undefined, { persist: { load: loadHashes }, reach: 'window' })

const hashesPath = documentPath('canvasAnnotationsHash')
const [getDocumentHashes, setDocumentHashes] = pathAccessors<PageHashes, Pick<DocumentKey, 'documentId'>>(hashesPath)

export const [getPageHash, setPageHash] = pathAccessors<string, Pick<PageKey, 'documentId' | 'pageId'>>(
  pagePath(hashesPath),
)

/** Belongs to no markups: the next comparison with the server finds a difference. */
export const INVALID_HASH = 'invalid'

/** All that the store knows of a document's markups. */
export interface DocumentAnnotationData {
  readonly annotationsCollection?: DocumentAnnotations | null | undefined
  readonly annotationsDeletedQueue?: PageQueues | null | undefined
  readonly annotationsHash?: PageHashes | null | undefined
  readonly history?: DocumentHistory
}

export const collectAnnotationData = (documentKey: DocumentKey, state: RootState): DocumentAnnotationData => ({
  annotationsCollection: getDocumentAnnotations(state, documentKey),
  annotationsDeletedQueue: getDocumentDeletedQueues(state, documentKey),
  annotationsHash: getDocumentHashes(state, documentKey),
  history: getDocumentHistory(state, documentKey),
})

const restoreDocumentAnnotationState =
  (documentKey: DocumentKey, data: DocumentAnnotationData) =>
  (state: RootState): RootState => {
    let next = setDocumentAnnotations(state, documentKey, data.annotationsCollection ?? null)
    next = setDocumentDeletedQueues(next, documentKey, data.annotationsDeletedQueue ?? null)
    next = setDocumentHashes(next, documentKey, data.annotationsHash ?? null)
    return setDocumentHistory(next, documentKey, data.history ?? { undo: null, redo: null })
  }

const withEntries = <T>(stored: ById<ById<T>> | null | undefined, here: ById<ById<T>> | null | undefined) => {
  const joined = { ...stored }
  for (const [pageId, entries] of Object.entries(here ?? {})) joined[pageId] = { ...stored?.[pageId], ...entries }
  return joined
}

const withIds = (stored: PageQueues | null | undefined, here: PageQueues | null | undefined): PageQueues => {
  const joined = { ...stored }
  for (const [pageId, ids] of Object.entries(here ?? {})) {
    joined[pageId] = uniqueValues([...(stored?.[pageId] ?? []), ...(ids ?? [])])
  }
  return joined
}

/** Lays what was drawn while the data was away over the data. */
export function withNewerMarkups<Data extends DocumentAnnotationData>(
  stored: Data,
  here: DocumentAnnotationData,
): Data {
  if (!here.annotationsCollection) return stored
  const collection = withEntries(stored.annotationsCollection, here.annotationsCollection)
  for (const [pageId, ids] of Object.entries(here.annotationsDeletedQueue ?? {})) {
    const deleted = new Set(ids)
    collection[pageId] = Object.fromEntries(Object.entries(collection[pageId] ?? {}).filter(([id]) => !deleted.has(id)))
  }
  const steps = (name: 'undo' | 'redo') => [...(stored.history?.[name] ?? []), ...(here.history?.[name] ?? [])]
  return {
    ...stored,
    annotationsCollection: collection,
    annotationsDeletedQueue: withIds(stored.annotationsDeletedQueue, here.annotationsDeletedQueue),
    annotationsHash: { ...stored.annotationsHash, ...here.annotationsHash },
    history: { undo: steps('undo'), redo: steps('redo') },
  }
}

const DOCUMENT_PATHS = [
  annotationsCollectionPath,
  documentPath('canvasAnnotationsChangesets'),
  documentPath('canvasAnnotationsDeletedQueue'),
  hashesPath,
]

const dropDocumentAnnotationState =
  (documentKey: Pick<DocumentKey, 'documentId'>) =>
  (state: RootState): RootState => {
    const key = documentKey as DocumentKey
    const rest = removeDocumentHistory(removeDocumentSelection(state, key), key)
    return DOCUMENT_PATHS.reduce((current, path) => removeAtPath(current, path(key)), rest)
  }

const PAGE_PATHS = [
  ...[annotationsCollectionPath, hashesPath].map(pagePath),
  ...(['canvasAnnotationsDeletedQueue', 'canvasSelections'] as const).map((rootKey) => pagePath(documentPath(rootKey))),
]

const dropPagesAnnotationState = (state: RootState, documentId: string, pageIds: readonly string[]) =>
  pageIds.reduce(
    (rest, pageId) => PAGE_PATHS.reduce((current, path) => removeAtPath(current, path({ documentId, pageId })), rest),
    state,
  )

documentsSlice.handleExternalAction(offloadData, (state, key) => dropDocumentAnnotationState(key)(state))
documentsSlice.handleExternalAction(restoreData, (state, key, data) => restoreDocumentAnnotationState(key, data)(state))
for (const action of [removeDocument, dropDocumentState]) {
  documentsSlice.handleExternalAction(action, (state, documentId) =>
    // The markups of a combined view belong to the documents that it shows.
    documentId === MULTI_BOOK ? state : dropDocumentAnnotationState({ documentId })(state),
  )
}
documentsPagesSlice.handleExternalAction(deletePages, dropPagesAnnotationState)
