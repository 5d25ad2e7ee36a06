/*
 * Gathers what a document's file says of its pages, markups, bookmarks and layers, and fills in
 * what the store lacks. The pages are there as soon as the data is, while the rest is read when
 * somebody first asks for it and then shared. Taking over starts from the store's record, waits
 * for the data, and looks at the record again, because the document may have changed during the
 * wait. Pages must be stored before bookmarks, as a bookmark's page number becomes a page id by a
 * lookup among the stored pages.
 */
import { hasDetails } from '@/annotations/measurement/scales'
import { toPageDimensions } from '@/annotations/page-dimensions'
import { onceResettable } from '@/core/async/calls'
import { UnexpectedError } from '@/core/errors'
import { getState, type Thunk } from '@/core/store/access'
import { type DocumentKey, isPersistentDocumentKey } from '@/core/values/document-keys'
import { recordsById } from '@/core/values/records'
import type { EngineBookmark, EngineLayer } from '@/pdf-worker/contract'
import { type PageMarkupReader, readPageAnnotations } from '../files/file-markups'
import { areBookmarksKnown, getDocumentBookmarks, setDocumentBookmarks } from '../store/bookmarks'
import { type DocumentRecord, hasPageFiles } from '../store/document-records'
import { getDocumentById, setDataFromDocument } from '../store/documents-slice'
import { getLayersOfDocument, setDocumentLayers } from '../store/layers'
import type { FilePage } from '../store/page-records'
import { getDocumentPageIds, getDocumentPages, getPageAtIndex } from '../store/pages-slice'
import { sdkGetAllPagesData, sdkGetDocumentBookmarks, sdkGetDocumentLayers } from '../worker/pdf-worker-client'
import type { DocumentHandle } from './document-handle'
import { offloadDocumentData } from './document-offload'

/** What a document's own file says of it. */
export interface DocumentData {
  readonly pages: readonly FilePage[]
  /** The markups of a page, read once. */
  readonly annotations: PageMarkupReader
  readonly bookmarks: () => Promise<readonly EngineBookmark[]>
  readonly layers: () => Promise<Readonly<Record<string, EngineLayer>> | null>
}

async function readPages(handle: DocumentHandle): Promise<FilePage[]> {
  const pages = await sdkGetAllPagesData(handle)
  // The drawings key is left out where there are no details, rather than being set to undefined.
  return pages.map(({ dimensions, calibrations, drawings }) => ({
    dimensions: toPageDimensions(dimensions),
    calibrations,
    ...(hasDetails(drawings) && { drawings }),
  }))
}

/** The pages of these documents lie in many files; the server or their maker has described them already. */
function knownPages(documentId: string): FilePage[] {
  const pages = getDocumentPages(documentId)(getState())
  // A document that is put together from other files begins without any.
  const mayBeEmpty = getDocumentById(documentId)(getState())?.isVirtual
  UnexpectedError.assert(pages.length || mayBeEmpty, 'No pages found', { documentId })
  return pages.map(({ id, dimensions }) => {
    // The sizes have to be in the store by now, because no file is opened on this path to get them
    // from.
    UnexpectedError.assert(dimensions, 'Page dimensions not found', { id })
    return { dimensions }
  })
}

/**
 * Keeps the promise of each page, not its result, so that two callers who ask at the same time
 * share one reading. The key is the page id alone: other fields of the page make no difference
 * once it was read.
 */
function markupReader(handle: DocumentHandle): PageMarkupReader {
  const read = new Map<string, ReturnType<PageMarkupReader>>()
  return (page) => {
    const { pageId } = page
    const markups = read.get(pageId) ?? readPageAnnotations(handle, page)
    read.set(pageId, markups)
    // Only forgets the failed reading, so that the next call starts afresh. The caller holds the
    // same promise and still gets the failure.
    markups.catch(() => read.delete(pageId))
    return markups
  }
}

/** Read once, unless that fails. */
function readOnce<T>(read: () => Promise<T>): () => Promise<T> {
  const reading = onceResettable(read)
  return () => {
    // The caller gets this very promise and has to handle its failure; the reset merely allows
    // another attempt.
    const result = reading()
    result.catch(reading.reset)
    return result
  }
}

export async function getDocumentData(handle: DocumentHandle): Promise<DocumentData> {
  return {
    pages: handle.isResource() ? knownPages(handle.id) : await readPages(handle),
    annotations: markupReader(handle),
    bookmarks: readOnce(() => sdkGetDocumentBookmarks(handle)),
    layers: readOnce(() => sdkGetDocumentLayers(handle)),
  }
}

/**
 * Stores the file's bookmarks unless they became known during the reading. In the merge, records
 * already in the store come last, so they win over one from the file with the same id.
 */
async function takeBookmarks(documentId: string, data: DocumentData): Promise<void> {
  const bookmarks = await data.bookmarks()
  const state = getState()
  if (areBookmarksKnown(documentId)(state)) return
  const records = bookmarks.map(({ pageNumber, ...bookmark }) => {
    // Page numbers count from 1 and indexes from 0, so page number 1 is looked up at index 0. A
    // bookmark whose page isn't found is kept, with an empty page id.
    const pageId = getPageAtIndex(documentId, pageNumber - 1)(state)?.id ?? ''
    return { ...bookmark, documentId, pageId }
  })
  // The user may have made some meanwhile.
  setDocumentBookmarks(documentId, { ...recordsById(records), ...getDocumentBookmarks(documentId)(state) })
}

async function takeLayers(documentId: string, data: DocumentData): Promise<void> {
  // Null is stored as an empty record, which marks the layers as known, so that later openings
  // don't ask for them again.
  const layers = await data.layers()
  if (!getLayersOfDocument(documentId)(getState())) setDocumentLayers(documentId, layers ?? {})
}

/** A file with a damaged outline is still worth reading. */
const reportFailure = (what: string) => (failure: unknown) =>
  new UnexpectedError(`Reading the ${what} of a file failed`).withCause(failure).captureInSentry()

/** Takes over what nobody knows yet: after a failure, the next one who opens the document tries again. */
async function takeOutlineAndLayers(documentId: string, readData: () => Promise<DocumentData>): Promise<void> {
  const state = getState()
  // Each part is judged by itself: if only the bookmarks failed last time, the layers aren't read
  // again.
  const missing = [
    !areBookmarksKnown(documentId)(state) && ([takeBookmarks, 'bookmarks'] as const),
    !getLayersOfDocument(documentId)(state) && ([takeLayers, 'layers'] as const),
  ].filter((part) => part !== false)
  // Leaving before readData spares a document with nothing missing from having its data read.
  if (!missing.length) return
  const data = await readData()
  // Each part catches its own failure, so damaged bookmarks don't hold up the layers. A failure of
  // readData itself still reaches the caller.
  await Promise.all(missing.map(([take, what]) => take(documentId, data).catch(reportFailure(what))))
}

const isWaiting = (document: DocumentRecord | null): document is DocumentRecord =>
  document !== null && !document.hasRetrievedDataFromDocument && !document.offloaded

/** What was saved of the pages may have been damaged: the file still has their sizes. */
function lacksPages(documentId: string): boolean {
  const pages = getDocumentPages(documentId)(getState())
  // Expects at least one page: without any ids, 0 pages are fewer than 1 and count as lacking.
  // With 3 ids and 2 records, 2 is fewer than 3.
  const count = Math.max(1, getDocumentPageIds(documentId)(getState()).length)
  return pages.length < count || pages.some((page) => !page.dimensions)
}

/** Takes over, once for each document, what its file says. False when the document has gone meanwhile. */
export const setDataFromDocumentAction =
  (documentKey: DocumentKey, readData: () => Promise<DocumentData>): Thunk<Promise<boolean>> =>
  async (dispatch, getCurrentState) => {
    const { documentId } = documentKey
    const getDocument = () => getDocumentById(documentId)(getCurrentState())
    if (!isPersistentDocumentKey(documentKey)) {
      // For such a key only the pages matter, and the size of the first one stands for all of
      // them.
      const isKnown = Boolean(getPageAtIndex(documentId, 0)(getCurrentState())?.dimensions)
      if (!isKnown) setDataFromDocument(documentKey, { pages: (await readData()).pages })
      return true
    }
    const known = getDocument()
    const hasOwnFile = known !== null && !hasPageFiles(known)
    if (!isWaiting(known)) {
      // A document that isn't in the store at the start ends here too, with true; false is for
      // what changes during a reading.
      if (!hasOwnFile || getDocument()?.offloaded) return true
      if (lacksPages(documentId)) {
        const { pages } = await readData()
        if (!getDocument()) return false
        setDataFromDocument(documentKey, { pages })
      }
      await takeOutlineAndLayers(documentId, readData)
      return true
    }
    const data = await readData()
    const document = getDocument()
    // Also false when the document was offloaded during the wait, or when another opening has
    // taken its data over in the meantime.
    if (!isWaiting(document)) return false

    setDataFromDocument(documentKey, { pages: data.pages })
    if (hasPageFiles(document)) return true
    // Hands on the data that was just read, so that nothing is read twice.
    await takeOutlineAndLayers(documentId, async () => data)
    // The user left while the file was read.
    if (getDocument()?.offloaded) await dispatch(offloadDocumentData(documentKey))
    return true
  }
