import { addBreadcrumb } from '@/core/diagnostics/crash-reporting'
import { MemoryError, NotFoundError, UnexpectedError } from '@/core/errors'
import { tellUser } from '@/core/storage/tell-user'
import { getState } from '@/core/store/access'
import { newUuid } from '@/core/values/ids'
import { type EngineDocumentRef, type LayerRenderOptions, SAVE_FLAGS } from '@/pdf-worker/contract'
import type { DocumentHandle } from '../opening/document-handle'
import { findStoredFile, putDocumentFile } from '../storage/browser-storage'
import { getDocumentById } from '../store/documents-slice'
import type { PageRecord } from '../store/page-records'
import { getShownLayers } from '../store/shown-layers'
import { closeUnusedDocuments, pdfSdkClient, type Rotation, withMemoryRetry } from './pdf-sdk-client'

const PDF_TYPE = 'application/pdf'

// ---- kinds of calls ----

type OnDocument<Rest extends unknown[], R> = (document: EngineDocumentRef, ...rest: Rest) => Promise<R>
type OnPage<Rest extends unknown[], R> = (document: EngineDocumentRef, pageIndex: number, ...rest: Rest) => Promise<R>
/** A document of the worker, or a handle, which finds the one that holds the wanted page. */
export type AnyDocument = EngineDocumentRef | DocumentHandle

export const isHandle = (document: AnyDocument): document is DocumentHandle => 'withResource' in document

function assertNotDisposed({ disposed, id }: EngineDocumentRef): void {
  if (disposed) throw new UnexpectedError('Document is disposed').withData({ id })
}

function documentCall<Rest extends unknown[], R>(method: OnDocument<Rest, R>): OnDocument<Rest, R> {
  const call = withMemoryRetry(method)
  return async (document, ...rest) => {
    assertNotDisposed(document)
    return call(document, ...rest)
  }
}

/** Given a handle, it concerns the document's own file. */
function handleCall<Rest extends unknown[], R>(method: OnDocument<Rest, R>) {
  const call = documentCall(method)
  return (document: AnyDocument, ...rest: Rest): Promise<R> =>
    isHandle(document) ? document.withResourceKey(document.id, (file) => call(file, ...rest)) : call(document, ...rest)
}

type UseOfPage<R> = (file: EngineDocumentRef, pageIndex: number, page?: PageRecord) => Promise<R>

/** Without a handle there is no record of the page. */
function withPage<R>(document: AnyDocument, pageIndex: number, use: UseOfPage<R>): Promise<R> {
  if (!isHandle(document)) return use(document, pageIndex)
  return document.withResource(pageIndex, (file, fileIndex, _index, page) => use(file, fileIndex, page))
}

function pageCall<Rest extends unknown[], R>(method: OnPage<Rest, R>) {
  const call = documentCall(method)
  return (document: AnyDocument, pageIndex: number, ...rest: Rest): Promise<R> =>
    withPage(document, pageIndex, (file, fileIndex) => call(file, fileIndex, ...rest))
}

type LastLayers<Rest extends unknown[]> = [...rest: Rest, layers?: LayerRenderOptions | null]

/** What is read of a page is what the user sees of it: nothing on hidden layers. */
function shownPageCall<Rest extends unknown[], R>(method: OnPage<LastLayers<Rest>, R>) {
  const call = pageCall(method)
  // The layers come last: nothing before them can be left out.
  return (document: AnyDocument, pageIndex: number, ...rest: Required<Rest>): Promise<R> => {
    const documentId = isHandle(document) ? document.id : document.documentId
    return call(document, pageIndex, ...rest, getShownLayers(documentId)(getState()))
  }
}

/** How the user has turned the page comes on top of what the caller wants. */
function addRotations(ofPage: Rotation, wanted: Rotation): number | null {
  if (typeof ofPage !== 'number' && typeof wanted !== 'number') return null
  return ((ofPage ?? 0) + (wanted ?? 0) + 360) % 360
}

function turnedPageCall<Rest extends unknown[], R>(method: OnPage<[rotation?: Rotation, ...rest: Rest], R>) {
  const call = documentCall(method)
  return (document: AnyDocument, pageIndex: number, rotation?: Rotation, ...rest: Rest): Promise<R> =>
    withPage(document, pageIndex, (file, fileIndex, page) =>
      call(file, fileIndex, isHandle(document) ? addRotations(page?.rotation, rotation) : rotation, ...rest),
    )
}

// ---- opening, keeping and closing ----

const withDocumentIds =
  (id: string, documentId = id) =>
  (document: EngineDocumentRef): EngineDocumentRef => ({ ...document, id, documentId })

const createDocument = withMemoryRetry(pdfSdkClient.createDocument)

export async function createEmptyDocument(documentId?: string): Promise<EngineDocumentRef> {
  return withDocumentIds(newUuid(), documentId)(await createDocument())
}

/** The bytes are handed over to the worker: the buffer is empty afterwards. */
export async function openDocumentFromBuffer(buffer: ArrayBuffer): Promise<EngineDocumentRef> {
  const open = (bytes: ArrayBuffer) => pdfSdkClient.getDocumentFromData.withOptions([bytes], [bytes])
  let answer = await open(buffer)
  if ('isMemoryError' in answer && (await closeUnusedDocuments())) answer = await open(answer.buffer)
  if ('isMemoryError' in answer) throw new MemoryError('MEMORY_OOM', 'Out of memory')
  return answer.document
}

export async function openDocumentFromData(
  buffer: ArrayBuffer,
  id: string,
  documentId?: string,
): Promise<EngineDocumentRef> {
  return withDocumentIds(id, documentId)(await openDocumentFromBuffer(buffer))
}

export async function closeDocument(document: EngineDocumentRef): Promise<void> {
  assertNotDisposed(document)
  await pdfSdkClient.disposeDocument(document).catch((failure) => {
    // It went with the worker that had opened it.
    if (!NotFoundError.is(failure)) throw failure
  })
  document.disposed = true
}

const sdkGetDocumentBuffer = documentCall(pdfSdkClient.getDocumentBuffer)

/** To be handed out, unless it is to be stored: without that or being appended, the file has no signatures any more. */
export async function getDocumentPdfFile(
  document: EngineDocumentRef,
  purpose?: keyof typeof SAVE_FLAGS,
): Promise<Blob> {
  return new Blob([await sdkGetDocumentBuffer(document, purpose && SAVE_FLAGS[purpose])], { type: PDF_TYPE })
}

/** Writes the document, as it is now, to this device under its own id. */
export async function storeDocumentFile(document: EngineDocumentRef): Promise<void> {
  const { id, documentId } = document
  UnexpectedError.assert(id, 'Only a document with an id can be stored')
  const buffer = await sdkGetDocumentBuffer(document, SAVE_FLAGS.store)
  UnexpectedError.assertSentry(buffer.byteLength, 'No point saving empty array buffer.', { id, documentId })
  await putDocumentFile(id, PDF_TYPE, buffer, documentId)
}

/** Never fails. The user hears when this device was the only place for what could not be saved. */
export async function saveDocumentToStore(document: EngineDocumentRef): Promise<void> {
  try {
    await storeDocumentFile(document)
  } catch (error) {
    addBreadcrumb({ level: 'error', message: 'Error saving document to store', data: { document, error } })
    const record = getDocumentById(document.documentId)(getState())
    if (!record || record.isCloud) return
    tellUser(
      `The pages of "${record.title}" could not be saved on this device. Download it before you close this page.`,
    )
  }
}

const openWithIds =
  <Source>(method: (source: Source, id?: string) => Promise<EngineDocumentRef | null>) =>
  async (source: Source, id: string, documentId?: string): Promise<EngineDocumentRef | null> => {
    const document = await method(source, id)
    return document && withDocumentIds(id, documentId)(document)
  }

/** @public */
export const sdkCreateBlankDocument = openWithIds(withMemoryRetry(pdfSdkClient.createBlankDocument))
export const sdkGetDocumentFromFile = openWithIds(withMemoryRetry(pdfSdkClient.getDocumentFromFile))
/** Tells of its progress under the id. */
export const sdkGetDocumentFromUrl = openWithIds(withMemoryRetry(pdfSdkClient.getDocumentFromUrl))

/** Null when this device has no such file. */
export async function openStoredDocument(id: string, documentId?: string): Promise<EngineDocumentRef | null> {
  const file = await findStoredFile(id)
  return file && sdkGetDocumentFromFile(file, id, documentId)
}

export const saveDocumentFile = (id: string, file: Blob): Promise<unknown> => putDocumentFile(id, PDF_TYPE, file)

// ---- new files ----

export const sdkConvertImageToPdf = withMemoryRetry(pdfSdkClient.convertImageToPdf)
export const sdkCreateBlankDocumentFile = withMemoryRetry(pdfSdkClient.createBlankDocumentFile)
export const sdkCreateDocumentFromFlattening = withMemoryRetry(pdfSdkClient.createDocumentFromFlattening)
/** @public */
export const sdkCreateDocumentCompressed = withMemoryRetry(pdfSdkClient.createDocumentCompressed)
/** @public */
export const sdkCreateDocumentWithPageNumbers = withMemoryRetry(pdfSdkClient.createDocumentWithPageNumbers)
/** @public */
export const sdkCreateDocumentWithHeaderFooter = withMemoryRetry(pdfSdkClient.createDocumentWithHeaderFooter)
/** @public */
export const sdkCreateDocumentWithWatermark = withMemoryRetry(pdfSdkClient.createDocumentWithWatermark)

// ---- whole documents ----

export const sdkPrepareDocument = documentCall(pdfSdkClient.prepareDocument)
export const sdkApplyAnnotationsToPage = documentCall(pdfSdkClient.applyAnnotationsToPage)
export const sdkApplyBookmarksToDocument = documentCall(pdfSdkClient.applyBookmarksToDocument)
export const sdkSetPageViewport = documentCall(pdfSdkClient.setPageViewport)
export const sdkExportDocumentPage = documentCall(pdfSdkClient.exportDocumentPage)
export const sdkCopyDocumentProperties = documentCall(pdfSdkClient.copyDocumentProperties)
export const sdkPrepareDocumentForTemplate = handleCall(pdfSdkClient.prepareDocumentForTemplate)
export const sdkGetAllPagesDimensions = handleCall(pdfSdkClient.getAllPagesDimensions)
export const sdkGetAllPagesData = handleCall(pdfSdkClient.getAllPagesData)
export const sdkGetDocumentBookmarks = handleCall(pdfSdkClient.getDocumentBookmarks)
export const sdkGetDocumentLayers = handleCall(pdfSdkClient.getDocumentLayers)
export const sdkHasLayersContent = handleCall(pdfSdkClient.hasLayersContent)
export const sdkGetPageCount = handleCall(pdfSdkClient.getPageCount)
export const sdkGetSignatures = documentCall(pdfSdkClient.getSignatures)
export const sdkIsAsOpened = documentCall(pdfSdkClient.isAsOpened)
export const sdkHasPages = documentCall(pdfSdkClient.hasPages)

const applyLayers = documentCall(pdfSdkClient.applyLayersToDocument)

/** Writes the layers; answers with them as the file now knows them, for the markups that are to lie on them. */
export async function applyLayersToExport<Layers extends LayerRenderOptions>(
  document: EngineDocumentRef,
  layers: Layers,
  includeExcluded?: boolean,
): Promise<Layers> {
  const dict = { ...layers.dict }
  for (const [id, ocgId] of Object.entries(await applyLayers(document, layers, includeExcluded))) {
    const layer = dict[id]
    UnexpectedError.assert(layer, 'Layer not found', { id })
    dict[id] = { ...layer, ocgId }
  }
  return { ...layers, dict }
}

// ---- pages ----

const createDocumentFromPage = pageCall(pdfSdkClient.createDocumentFromPage)

export async function sdkCreateDocumentFromPage(
  document: AnyDocument,
  pageIndex: number,
  { documentId, resourceId = newUuid() }: { documentId?: string; resourceId?: string | null } = {},
): Promise<EngineDocumentRef> {
  return withDocumentIds(resourceId ?? newUuid(), documentId)(await createDocumentFromPage(document, pageIndex))
}

const snapshotPage = turnedPageCall(pdfSdkClient.snapshotPage)

export async function sdkSnapshotPage(...args: Parameters<typeof snapshotPage>): Promise<EngineDocumentRef> {
  return withDocumentIds(newUuid())(await snapshotPage(...args))
}

export const sdkDuplicateDocumentPage = pageCall(pdfSdkClient.duplicateDocumentPage)
export const sdkAddNewPage = documentCall(pdfSdkClient.addNewPage)
export const sdkGetPageDrawings = pageCall(pdfSdkClient.getPageDrawings)
export const sdkSnapToPagePoints = shownPageCall(pdfSdkClient.snapToPagePoints)
export const sdkFindPageCorners = shownPageCall(pdfSdkClient.findPageCorners)
export const sdkGetPageText = shownPageCall(pdfSdkClient.getPageText)
export const sdkSearchPage = shownPageCall(pdfSdkClient.searchPage)
/** A picture to keep; `sdkDrawPage` is faster for one to show at once. */
export const sdkRasterizePage = turnedPageCall(pdfSdkClient.rasterizePage)
export const sdkDrawPage = turnedPageCall(pdfSdkClient.drawPage)
export const sdkGetPageDimensions = turnedPageCall(pdfSdkClient.getPageDimensions)

export const sdkExchangePages = documentCall(pdfSdkClient.exchangePages)
export const sdkMovePage = documentCall(pdfSdkClient.movePage)
export const sdkDeletePage = documentCall(pdfSdkClient.deletePage)
export const sdkRotatePage = documentCall(pdfSdkClient.rotatePage)
export const sdkDuplicatePage = documentCall(pdfSdkClient.duplicatePage)

export const sdkGetPageAnnotations = pageCall(pdfSdkClient.getPageAnnotations)
