import { keyedSingleFlight } from '@/core/async/calls'
import { isMemoryError, NotFoundError, UnexpectedError } from '@/core/errors'
import { EngineDocument } from '@/engine/document'
import { sinkFieldGrounds } from '@/engine/field-grounds'
import { restartPdfEngine } from '@/engine/loader'
import { opensWithPages } from '@/engine/pdfium-copy'
import { endSignatures } from '@/engine/signatures'
import { type EngineDocumentRef, type OpenDataResult, SAVE_FLAGS } from './contract'
import { pdfHost } from './request-scope'

interface OpenDocument {
  readonly document: EngineDocument
  readonly sizeBytes: number
}

const table = new Map<number, OpenDocument>()
/** Numbers that an earlier worker gave out must not name documents of this one. */
let nextNumber = Date.now()

export class DocumentFetchError extends Error {
  override readonly name = 'DocumentFetchError'

  constructor() {
    super('failed to fetch document')
  }
}

/** Puts a document into the table, from where the page can name it. */
export function holdDocument(document: EngineDocument, sizeBytes = 0): EngineDocumentRef {
  const ptr = nextNumber++
  table.set(ptr, { document, sizeBytes })
  return { doc: { ptr }, sizeBytes }
}

export function toEngineDocument(ref: EngineDocumentRef): EngineDocument {
  const ptr = ref?.doc?.ptr
  const open = table.get(ptr)
  if (!open) throw new NotFoundError('NOT_FOUND_ENGINE_DOCUMENT', 'The document is not open').withData({ ptr })
  if (ref.id) open.document.id = ref.id
  return open.document
}

export const listDocuments = () =>
  [...table].map(([ptr, { document, sizeBytes }]) => ({ ptr, sizeBytes, ...(document.id && { id: document.id }) }))

export async function openEngineDocument(bytes: ArrayBuffer): Promise<EngineDocument> {
  const document = await EngineDocument.open(new Uint8Array(bytes))
  // Files with the same layers, as many programs write them, are rarely as long as each other.
  document.layers.giveIds(`${bytes.byteLength}`)
  document.settleOpening()
  return document
}

const openAndHold = async (bytes: ArrayBuffer): Promise<EngineDocumentRef> =>
  holdDocument(await openEngineDocument(bytes), bytes.byteLength)

export const createDocument = async () => holdDocument(await EngineDocument.create())

/** Bytes that memory has no room for travel back, so that the page can close something and send them again. */
export async function getDocumentFromData(bytes: ArrayBuffer): Promise<[OpenDataResult, { transfer: Transferable[] }]> {
  try {
    return [{ document: await openAndHold(bytes) }, { transfer: [] }]
  } catch (error) {
    if (!isMemoryError(error)) throw error
    return [{ isMemoryError: true, buffer: bytes }, { transfer: [bytes] }]
  }
}

export async function readFileBytes(file: Blob): Promise<ArrayBuffer> {
  try {
    return await file.arrayBuffer()
  } catch (error) {
    throw new UnexpectedError('File read error').withCause(error)
  }
}

export const getDocumentFromFile = async (file: Blob) => openAndHold(await readFileBytes(file))

/** Nothing when the server refuses. Reports each change of what `toProgress` makes of the part received, 0 to 1. */
export async function downloadDocument(
  url: string,
  onProgress: (progress: number) => void,
  toProgress: (fraction: number) => number,
): Promise<ArrayBuffer | undefined> {
  const response = await fetch(url)
  if (!response.ok) return undefined
  const expected = Number(response.headers.get('Content-Length') ?? 0)
  const chunks: Uint8Array<ArrayBuffer>[] = []
  let received = 0
  let previous = 0
  const reader = response.body?.getReader()
  for (let step = await reader?.read(); step && !step.done; step = await reader?.read()) {
    chunks.push(step.value)
    received += step.value.length
    const progress = toProgress(expected ? Math.min(1, received / expected) : 1)
    if (progress !== previous) onProgress(progress)
    previous = progress
  }
  return new Blob(chunks).arrayBuffer()
}

/** In steps of two: a page that redraws for every percent gains nothing. */
const toEvenPercentage = (fraction: number) => Math.round(fraction * 50) * 2

const sharedDownload = keyedSingleFlight<string, ArrayBuffer>()

export async function getDocumentFromUrl(url: string, documentId?: string): Promise<EngineDocumentRef> {
  // Callers share the download, but each gets a document of its own, which it may close.
  const bytes = await sharedDownload(documentId ?? url, async () => {
    const report = (progress: number) => {
      pdfHost.onDownloadProgress({ ...(documentId && { documentId }), progress }).catch(() => undefined)
    }
    const downloaded = await downloadDocument(url, report, toEvenPercentage)
    if (!downloaded) throw new DocumentFetchError()
    return downloaded
  })
  return openAndHold(bytes)
}

/** The file as it stands now. What others couldn't open is never handed out as a good file. */
export function saveDocumentToBuffer(document: EngineDocument, saveFlags = 0): ArrayBuffer {
  if (!saveFlags) {
    endSignatures(document)
    for (const page of document.pages) sinkFieldGrounds(page)
  } else if (document.unchangedFile) return document.unchangedFile.slice().buffer
  const modes = saveFlags === SAVE_FLAGS.append ? (['append', 'full'] as const) : (['full', 'append'] as const)
  for (const mode of modes) {
    if (mode === 'append' && document.hasLostPages) continue
    const bytes = document.save(mode)
    if (opensWithPages(bytes, document.pageCount)) return bytes.buffer
    console.error('A written file does not open', mode, document.id)
  }
  throw new UnexpectedError('The written file does not open').withData({ pdfDocId: document.id })
}

export const getDocumentSize = (document: EngineDocument) => saveDocumentToBuffer(document, SAVE_FLAGS.store).byteLength

/** The finished file of a generator. The document is closed in every case. */
export function toPdfFile(document: EngineDocument, title: string): File {
  try {
    return new File([saveDocumentToBuffer(document)], title, { type: 'application/pdf' })
  } finally {
    document.close()
  }
}

/** PDFium keeps what memory it once had: worth a fresh start when it is much and nobody needs it. */
const MUCH_MEMORY = 256 * 1024 * 1024

export async function disposeDocument(ref: EngineDocumentRef, heapSize: number): Promise<void> {
  toEngineDocument(ref).close()
  table.delete(ref.doc.ptr)
  if (table.size === 0 && heapSize > MUCH_MEMORY) await restartPdfEngine()
}
