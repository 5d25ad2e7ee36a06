import { retry } from '@/core/async/calls'
import { isMemoryError, UnexpectedError } from '@/core/errors'
import { createResourceManager } from '@/core/files/resource-manager'
import { createTabChannel } from '@/core/messaging/tab-channel'
import { getState } from '@/core/store/access'
import { registerStartValue } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import {
  type BookDocumentKey,
  type DocumentKey,
  isBookDocumentKey,
  isFileDocumentKey,
  isMultiBookDocumentKey,
  isMultiBookPartKey,
  isPdfDocumentKey,
  type PageKey,
  pageKeyOf,
} from '@/core/values/document-keys'
import type { EngineDocumentRef } from '@/pdf-worker/contract'
import { fetchDocumentUri } from '@/services/document-requests'
import { getResourceDownloadUri } from '../annotations/resources'
import { hasStoredDocument } from '../storage/browser-storage'
import { type DocumentRecord, hasPageFiles, isCloudDocument } from '../store/document-records'
import { getDocumentById } from '../store/documents-slice'
import type { PageResourceReference } from '../store/page-records'
import { getDocumentPages } from '../store/pages-slice'
import type { DocumentRole } from '../store/role-permissions'
import { OpenFailure, type OpenFailureType, toOpenFailure } from './open-failure'
import {
  closeDocument,
  openStoredDocument,
  saveDocumentToStore,
  sdkGetDocumentFromFile,
  sdkGetDocumentFromUrl,
} from './pdf-worker-client'

// ---- what stands behind a key ----

/** A server document with several revisions. */
export interface BookRecord {
  readonly bookId?: string
  readonly role?: DocumentRole
  /** The revisions whose data is not in memory. */
  readonly dataOffloaded?: readonly number[]
  readonly currentRevisionNumber?: number
}

/** One file of an upload or conversion. */
export interface UploadJobFile {
  readonly role?: DocumentRole
  readonly dataOffloaded?: boolean
}

declare module '@/core/store/root-state' {
  interface RootState {
    books?: Readonly<Record<string, BookRecord | undefined>>
    uploadJobFiles?: Readonly<Record<string, UploadJobFile | undefined>>
  }
}

registerStartValue('books', undefined, { persist: true, reach: 'window' })
registerStartValue('uploadJobFiles', undefined, { persist: true, reach: 'window' })

type MaybeKey = DocumentKey | null | undefined

export const getBook = (state: RootState, { bookId }: BookDocumentKey): BookRecord | undefined => state.books?.[bookId]

export const hasNewerRevision =
  (key: DocumentKey) =>
  (state: RootState): boolean =>
    isBookDocumentKey(key) && (getBook(state, key)?.currentRevisionNumber ?? key.rev) > key.rev

const getPdfDocument = (key: MaybeKey, state: RootState): DocumentRecord | null =>
  isPdfDocumentKey(key) || isMultiBookDocumentKey(key) ? getDocumentById(key.documentId)(state) : null

/** Null also for a cloud document of which only the list is known. */
const getDocumentForKey =
  (key: MaybeKey) =>
  (state: RootState): DocumentRecord | BookRecord | UploadJobFile | null => {
    if (isBookDocumentKey(key)) {
      const book = getBook(state, key)
      return book?.bookId ? book : null
    }
    if (isFileDocumentKey(key)) return state.uploadJobFiles?.[key.fileId] ?? null
    const document = getPdfDocument(key, state)
    return isCloudDocument(document) && !document?.hasRemoteResources ? null : document
  }

export const getDocumentRole =
  (key: MaybeKey) =>
  (state: RootState): DocumentRole | undefined =>
    getDocumentForKey(key)(state)?.role

/** Whether the server keeps the document: then changes are sent there. */
export const isCloudDocumentKey =
  (key: MaybeKey) =>
  (state: RootState): boolean =>
    isBookDocumentKey(key) || isFileDocumentKey(key) || isCloudDocument(getPdfDocument(key, state))

export const isDataOffloaded =
  (key: MaybeKey) =>
  (state: RootState): boolean => {
    const dataOffloaded = getDocumentForKey(key)(state)?.dataOffloaded
    return Array.isArray(dataOffloaded) && isBookDocumentKey(key) ? dataOffloaded.includes(key.rev) : !!dataOffloaded
  }

/** The keys of the pages of a combined view, each of which belongs to a document of its own. @public */
export function getMultiBookPageKeys(documentKey: DocumentKey, state: RootState = getState()): PageKey[] {
  const pages = getDocumentPages(documentKey.documentId)(state)
  if (!pages.length) throw new UnexpectedError('Multi book handler requires pages').withData({ documentKey })
  return pages.map((page) => {
    if (!page.documentKey) throw new UnexpectedError('Document key not found').withData({ page })
    if (!isMultiBookPartKey(page.documentKey)) {
      throw new UnexpectedError('Page key of multi-doc page is not from multibook').withData({ page })
    }
    return pageKeyOf(page.documentKey, page)
  })
}

// ---- files at hand ----

/** Files that were just picked: the first opening takes them from here instead of reading them back from the disk. */
const pendingFiles = new Map<string, Blob>()

export const getPendingDocumentFile = (id: string): Blob | undefined => pendingFiles.get(id)
export const setPendingDocumentFile = (id: string, file: Blob) => void pendingFiles.set(id, file)
export const clearPendingDocumentFile = (id: string) => void pendingFiles.delete(id)

// ---- opening ----

export interface OpenContext {
  readonly documentKey: DocumentKey
  readonly document?: DocumentRecord | null | undefined
  /** The file that holds the wanted page; else the document's own. */
  readonly resourceId?: string | null | undefined
  readonly documentFile?: Blob | null | undefined
  readonly resourceReference?: PageResourceReference | undefined
}

const needsPassword = (failure: unknown): boolean => (failure as Partial<Error> | null)?.message === 'passwordRequired'

type UrlSource = string | { readonly url: string } | (() => Promise<string | undefined>)

async function resolveUrl(source: UrlSource): Promise<string | undefined> {
  if (typeof source === 'function') return source()
  return typeof source === 'string' ? source : source.url
}

/** A document of the server, from this device if it has a copy. */
export async function loadDocument(source: UrlSource, id: string, documentId = id): Promise<EngineDocumentRef | null> {
  try {
    const stored = await openStoredDocument(id, documentId)
    if (stored) return stored
  } catch (failure) {
    if (needsPassword(failure) || isMemoryError(failure)) throw failure
    // The copy is damaged; the server still has the file.
    const details = typeof failure === 'string' ? failure : ''
    new UnexpectedError(`Error loading cached document ${details}`).withCause(failure).captureInSentry()
  }
  const url = await resolveUrl(source)
  const document = url ? await sdkGetDocumentFromUrl(url, id, documentId) : null
  if (document) await saveDocumentToStore(document)
  return document
}

const loadResource = (resourceId: string, documentId: string) =>
  loadDocument(async () => (await getResourceDownloadUri(resourceId)).uri, resourceId, documentId)

async function openFile(file: Blob, id: string, documentId: string): Promise<EngineDocumentRef | null> {
  const document = await sdkGetDocumentFromFile(file, id, documentId)
  // The file of a new document was written before the document appeared: again only if opening has changed it.
  const isPending = getPendingDocumentFile(id) === file
  if (document && !isPending) {
    // At hand until it is stored: on a full disk, the document may still be closed and opened again.
    setPendingDocumentFile(id, file)
    await saveDocumentToStore(document)
  }
  return document
}

/** Finds the file: at hand, on this device or at the server. */
function openDocumentSource(context: OpenContext): Promise<EngineDocumentRef | null> {
  const { document, documentFile, resourceId, documentKey } = context
  const { documentId } = documentKey
  if (documentFile) {
    return documentId
      ? openFile(documentFile, resourceId ?? documentId, documentId)
      : sdkGetDocumentFromFile(documentFile, 'temp')
  }
  if (!document) return resourceId ? loadResource(resourceId, documentId) : openStoredDocument(documentId)
  if (resourceId && hasPageFiles(document)) {
    // The server may have lost the latest state alone, and this device the file: it had made room for others.
    const mayBeThere = isCloudDocument(document) || document.lostSince !== undefined
    return mayBeThere ? loadResource(resourceId, documentId) : openStoredDocument(resourceId, documentId)
  }
  if (!isCloudDocument(document) && !document.url) return openStoredDocument(documentId)
  return loadDocument(
    document.url ?? (async () => (await fetchDocumentUri({ documentId })).uri),
    resourceId ?? documentId,
    documentId,
  )
}

async function loadPdfData(context: OpenContext): Promise<EngineDocumentRef> {
  const id = context.resourceId ?? context.document?.id ?? context.documentKey.documentId
  const documentFile = context.documentFile ?? getPendingDocumentFile(id)
  const document = await openDocumentSource({ ...context, documentFile }).catch((failure) => {
    throw toOpenFailure(failure)
  })
  if (!document) throw new OpenFailure('sourceNotFound')
  // Without room on the disk, memory is the only place that has the file.
  if (getPendingDocumentFile(id) && (await hasStoredDocument(id).catch(() => false))) clearPendingDocumentFile(id)
  return document
}

const MAX_UNUSED_DOCUMENTS = 10

/** Trying again changes nothing about them. */
const LASTING: readonly OpenFailureType[] = ['passwordRequired', 'emptyFile', 'notPDF']

/**
 * All documents that are open in the worker, by the id of their file: a document's own, or a file that holds some of its
 * pages. Those that nobody holds stay open while there are no more than ten.
 */
export const pdfDataCache = createResourceManager<EngineDocumentRef, [context: OpenContext]>({
  debugName: 'pdfData',
  get: (context) =>
    retry(() => loadPdfData(context), {
      attempts: 2,
      abortOn: (failure) => failure instanceof OpenFailure && LASTING.includes(failure.type),
      beforeRetry: makeRoom,
    }),
  free: closeDocument,
  estimateSizeBytes: () => 1,
  maxBytes: MAX_UNUSED_DOCUMENTS,
})

function makeRoom(): Promise<void> {
  return pdfDataCache.freeUnusedResources()
}

// Every tab opens the files for itself.
const channel = typeof document === 'object' ? createTabChannel<{ changed: string }>('documentFiles') : undefined
channel?.on('changed', ({ value = '' }) => {
  pdfDataCache.expire(value).catch((failure) => console.error('Closing a changed document failed', failure))
})

/** After a change of the file on this device: other tabs must open it anew. */
export const tellFileChanged = (id: string): void => channel?.emit('changed', id)
