import type { MeasurementScale } from '@/annotations/measurement/scales'
import { type AnnotationRecord, isOnlyInFile } from '@/annotations/records'
import { createDeferred } from '@/core/async/calls'
import { BadInputError, UnexpectedError } from '@/core/errors'
import { isImageMimeType, PDF_MIME_TYPE } from '@/core/files/file-types'
import { encodeImage } from '@/core/images/encode'
import { tellSuccess, tellUser } from '@/core/storage/tell-user'
import { getState } from '@/core/store/access'
import { pluralize } from '@/core/values/text'
import type {
  ApplyAnnotationsOptions,
  EngineBookmarkEntry,
  EngineBookmarkInput,
  EngineDocumentRef,
  LayerRenderOptions,
} from '@/pdf-worker/contract'
import type { UseResource } from '../opening/document-handle'
import { findStoredFile } from '../storage/browser-storage'
import { getDocumentById } from '../store/documents-slice'
import { findDestinationPage, parsePageHash } from '../store/page-links'
import type { PageRecord } from '../store/page-records'
import { getDocumentPages } from '../store/pages-slice'
import { getPendingDocumentFile } from '../worker/open-documents'
import {
  type AnyDocument,
  applyLayersToExport,
  closeDocument,
  createEmptyDocument,
  getDocumentPdfFile,
  isHandle,
  sdkApplyAnnotationsToPage,
  sdkApplyBookmarksToDocument,
  sdkCopyDocumentProperties,
  sdkExportDocumentPage,
  sdkGetDocumentFromFile,
  sdkGetPageCount,
  sdkGetSignatures,
  sdkHasPages,
  sdkIsAsOpened,
  sdkPrepareDocument,
  sdkRasterizePage,
  sdkSetPageViewport,
} from '../worker/pdf-worker-client'

/** By the page's index in the document; a list will do. */
type ByPage<T> = Readonly<Record<number, T | null | undefined>>

/** What the file itself has and the application can't show as markups, such as form fields, always comes along. */
type MarkupOptions = Omit<ApplyAnnotationsOptions, 'includeReferenceAnnotations'>

export interface ExportOptions extends MarkupOptions {
  /** The pages as they were when all else here was read: while the file is made, others may add and delete some. */
  readonly records?: readonly PageRecord[] | undefined
  /** The indexes of the pages to export, in this order; all pages by default. */
  readonly pages?: readonly number[]
  /** They come on top of the annotations that the files have, or say what has become of those. */
  readonly annotations?: ByPage<readonly AnnotationRecord[]>
  readonly layers?: LayerRenderOptions | null
  /** A function is asked when all files were met. */
  readonly bookmarks?: EngineBookmarkInput | null | (() => EngineBookmarkInput)
  /** Meets each file when its first page comes: later it may have to be opened again. */
  readonly onFile?: ((file: EngineDocumentRef) => Promise<unknown>) | undefined
  /** The scales that pages were given. */
  readonly calibrations?: ByPage<MeasurementScale>
  /** False leaves layers out that are not to be exported; else the file has them, switched off. */
  readonly hasLayerSupport?: boolean
  /** Called with each page that is done. */
  readonly onPage?: (() => void) | undefined
  /** Once aborted, it fails with the signal's reason. */
  readonly signal?: AbortSignal | undefined
  /** Called when a file was signed and its signature doesn't hold for the new one. */
  readonly onSignatureEnd?: (() => void) | undefined
}

// ---- pages ----

/** Nothing where there are no records: then the file alone tells of its pages. */
async function readPages(document: AnyDocument): Promise<readonly PageRecord[] | undefined> {
  if (!isHandle(document)) return undefined
  // The file of a document that was never opened has yet to tell of its pages.
  await document.initPromise
  return getDocumentPages(document.id)(getState())
}

interface PageLoop {
  readonly records?: readonly PageRecord[] | undefined
  readonly pages?: readonly number[] | undefined
  readonly signal?: AbortSignal | undefined
  /** Without it, a page that fails ends the loop. */
  readonly onFailure?: (pageIndex: number, failure: unknown) => void
}

/**
 * Keeps the file of each page open until the last of its pages was used: where pages of many files alternate, opening
 * one again and again would take longer than all else.
 */
function holdFiles(document: AnyDocument, indexes: readonly number[], records: readonly PageRecord[] = []) {
  const referenceOf = (index: number) => records[index]?.resourceReference
  const lastUses = new Map(indexes.map((index, position) => [referenceOf(index)?.id, position]))
  const held = new Map<string, () => void>()
  return {
    begin(index: number) {
      const reference = referenceOf(index)
      if (!isHandle(document) || !reference || held.has(reference.id)) return
      const { promise, resolve } = createDeferred()
      held.set(reference.id, resolve)
      // Whoever uses the page hears of a failure.
      document.withResourceKey(reference.id, () => promise, reference).catch(() => undefined)
    },
    end(index: number, position: number) {
      const { id = '' } = referenceOf(index) ?? {}
      if (lastUses.get(id) === position) held.get(id)?.()
    },
    endAll() {
      for (const release of held.values()) release()
    },
  }
}

const countFilePages = async (document: AnyDocument): Promise<number> =>
  isHandle(document) ? 0 : sdkGetPageCount(document)

/** By its record, wherever the page stands by now */
function withFileOf(document: AnyDocument, index: number, page: PageRecord | undefined, use: UseResource<unknown>) {
  if (!isHandle(document)) return use(document, index, index, page)
  const reference = page?.resourceReference
  const fileIndex = reference ? reference.pageNumber - 1 : index
  return document.withResourceKey(
    reference?.id ?? document.id,
    async (file) => use(file, fileIndex, index, page),
    reference,
  )
}

/** Calls the function for one page after the other, each with the file that holds it. */
export async function forEachPageResource(
  document: AnyDocument,
  use: UseResource<unknown>,
  { pages, signal, onFailure, ...known }: PageLoop = {},
): Promise<void> {
  const records = known.records ?? (await readPages(document))
  const indexes = pages ?? [...Array(records?.length ?? (await countFilePages(document))).keys()]
  const files = holdFiles(document, indexes, records)
  try {
    for (const [position, index] of indexes.entries()) {
      if (signal?.aborted) return
      files.begin(index)
      try {
        await withFileOf(document, index, records?.[index], use)
      } catch (failure) {
        if (!onFailure) throw failure
        onFailure(index, failure)
      }
      files.end(index, position)
    }
  } finally {
    files.endAll()
  }
}

/** Adds a page to the target as the user sees it, but for its markups. */
function exportPage(
  target: EngineDocumentRef,
  file: EngineDocumentRef,
  fileIndex: number,
  page: PageRecord | undefined,
  layers?: LayerRenderOptions | null,
): Promise<void> {
  const { rotation, dimensions, extendedBackground } = page ?? {}
  const cropBox = dimensions?.crop
  return sdkExportDocumentPage(target, file, fileIndex, rotation, { layers, cropBox, extendedBackground })
}

async function setScale(
  target: EngineDocumentRef,
  pageIndex: number,
  scale: MeasurementScale | null | undefined,
): Promise<void> {
  if (scale?.factor) await sdkSetPageViewport(target, pageIndex, scale)
}

const createTarget = (document: AnyDocument): Promise<EngineDocumentRef> =>
  createEmptyDocument(isHandle(document) ? document.id : document.documentId)

/** Runs the function on a document and closes that, however it went. */
export const disposeAfter =
  <R>(use: (document: EngineDocumentRef) => R | Promise<R>) =>
  async (document: EngineDocumentRef): Promise<R> => {
    try {
      return await use(document)
    } finally {
      await closeDocument(document)
    }
  }

// ---- one new document ----

/**
 * Markups that the user hid stay behind. Those of the file came along with the page, so they are taken off it again; what
 * the file itself hides stays there, hidden.
 */
const withoutHidden = (records: readonly AnnotationRecord[]): AnnotationRecord[] =>
  records.flatMap((record) => {
    if (!record.isHidden || record.type === 'documentDereference' || isOnlyInFile(record)) return record
    return record.type === 'documentReference' ? { ...record, type: 'documentDereference' } : []
  })

const LINKED_PAGE = /^#page(Id)?-[\w/-]+?(?=-area-|$)/

/** A link to a page leads to where that stands in the export, or nowhere when it is missing there. */
const withLinksInto =
  (positions: ReadonlyMap<number, number>, documentId: string, records: readonly PageRecord[] | undefined) =>
  (record: AnnotationRecord): AnnotationRecord => {
    const destination = parsePageHash(record.uri ?? '')
    if (!destination) return record
    const page = findDestinationPage(destination, { documentId })
    const index = records?.findIndex(({ id }) => id === page?.id) ?? page?.index ?? -1
    const position = positions.get(index)
    const uri = position === undefined ? undefined : record.uri?.replace(LINKED_PAGE, `#page-${position + 1}`)
    return { ...record, uri }
  }

/** The bookmarks of the pages that were exported; those below a missing one take its place. */
function bookmarksOfPages(bookmarks: EngineBookmarkInput, positions: ReadonlyMap<number, number>): EngineBookmarkInput {
  const kept: Record<string, EngineBookmarkEntry[]> = {}
  const visit = (parent: string, newParent: string) => {
    for (const bookmark of bookmarks[parent] ?? []) {
      const pageIndex = positions.get(bookmark.pageIndex)
      if (pageIndex === undefined) visit(bookmark.id, newParent)
      else {
        kept[newParent] = [...(kept[newParent] ?? []), { ...bookmark, pageIndex }]
        visit(bookmark.id, bookmark.id)
      }
    }
  }
  visit('null', 'null')
  return kept
}

const MOST_NAMED_PAGES = 5

/** The file is made all the same: one damaged markup must not keep the user from all others. */
function tellMissingMarkups(id: string | undefined, counts: ReadonlyMap<number, number>): void {
  const about = `markups missing in a file of ${id}`
  if (counts.size === 0) {
    tellSuccess(about)
    return
  }
  const { title = 'the document' } = getDocumentById(id)(getState()) ?? {}
  const count = [...counts.values()].reduce((sum, onPage) => sum + onPage)
  const named = [...counts.keys()].slice(0, MOST_NAMED_PAGES).map((index) => index + 1)
  const pages = `${pluralize('page', counts.size)} ${named.join(', ')}${counts.size > named.length ? ' …' : ''}`
  tellUser(
    `${count} ${pluralize('markup', count)} on ${pages} of "${title}" could not be written into the file. The document still has ${count === 1 ? 'it' : 'them'}: try again when you are online.`,
    about,
  )
}

async function fillTarget(
  target: EngineDocumentRef,
  document: AnyDocument,
  {
    records,
    pages,
    layers,
    annotations,
    calibrations,
    bookmarks,
    hasLayerSupport = true,
    onPage,
    onFile,
    signal,
    onSignatureEnd,
    ...options
  }: ExportOptions,
): Promise<void> {
  // First: pages leave behind what lies on layers that are to be missing.
  const fileLayers = layers && (await applyLayersToExport(target, layers, hasLayerSupport))
  /** Where each page of the document stands in the target. */
  const positions = new Map<number, number>()
  const met = new Set<string | undefined>()
  let hasOwnPages = false
  let wasSigned = false
  await forEachPageResource(
    document,
    async (file, fileIndex, index, page) => {
      await exportPage(target, file, fileIndex, page, fileLayers)
      if (!met.has(file.id)) {
        await onFile?.(file)
        wasSigned ||= onSignatureEnd !== undefined && (await sdkGetSignatures(file)) !== 'none'
      }
      met.add(file.id)
      positions.set(index, positions.size)
      hasOwnPages ||= file.id === document.id
      onPage?.()
    },
    { records, pages, signal },
  )
  signal?.throwIfAborted()
  UnexpectedError.assert(positions.size, 'No pages found', { documentId: document.id })
  // Whoever takes pages out of a document doesn't want to hand on the files that are attached to it.
  if (!pages && hasOwnPages) await withOwnFile(document, (file) => sdkCopyDocumentProperties(target, file))

  const kept = { records, annotations, calibrations, bookmarks }
  await writeKept(target, positions, kept, fileLayers, { ...options, hasLayerSupport })
  if (wasSigned) onSignatureEnd?.()
}

/** Writes what the application keeps beside the pages. */
async function writeKept(
  target: EngineDocumentRef,
  positions: ReadonlyMap<number, number>,
  { records, annotations, calibrations, bookmarks }: ExportOptions,
  fileLayers: LayerRenderOptions | null | undefined,
  options: MarkupOptions,
): Promise<void> {
  const markupOptions = { ...options, includeReferenceAnnotations: true }
  /** By the page's index */
  const missing = new Map<number, number>()
  // Only now, for markups may lead to any page.
  for (const [index, position] of positions) {
    const markups = annotations?.[index]
    if (markups?.length) {
      const exported = withoutHidden(markups).map(withLinksInto(positions, target.documentId ?? '', records))
      const count = await sdkApplyAnnotationsToPage(target, position, exported, fileLayers, markupOptions)
      if (count > 0) missing.set(index, count)
    }
    await setScale(target, position, calibrations?.[index])
  }
  const entries = typeof bookmarks === 'function' ? bookmarks() : bookmarks
  if (entries) await sdkApplyBookmarksToDocument(target, bookmarksOfPages(entries, positions))
  tellMissingMarkups(target.documentId, missing)
}

/** A new document with the pages as the user sees them. Whoever gets it closes it. */
export async function exportDocumentWithAnnotations(
  document: AnyDocument,
  options: ExportOptions = {},
): Promise<EngineDocumentRef> {
  const target = await createTarget(document)
  try {
    await fillTarget(target, document, options)
    return target
  } catch (failure) {
    await closeDocument(target)
    throw failure
  }
}

// ---- the file as it came ----

/** The file whose first pages are those of the document, in their order. Whether it has more, the worker knows. */
function findOnlyFile(id: string, records: readonly PageRecord[]): string | undefined {
  const fileOf = ({ resourceReference }: PageRecord) => resourceReference?.id ?? id
  const [first] = records
  const isWhole = records.every(
    (page, index) =>
      first && fileOf(page) === fileOf(first) && (page.resourceReference?.pageNumber ?? index + 1) === index + 1,
  )
  return first && isWhole && !records.some(({ extendedBackground }) => extendedBackground) ? fileOf(first) : undefined
}

/** Opens the file as it is stored: the one that is open may hold more than that, such as pages that are gone by now. */
async function withStoredFile<R>(
  fileId: string,
  documentId: string | undefined,
  use: (file: EngineDocumentRef) => Promise<R>,
): Promise<R | undefined> {
  const stored = getPendingDocumentFile(fileId) ?? (await findStoredFile(fileId))
  const copy = stored && (await sdkGetDocumentFromFile(stored, fileId, documentId))
  return copy ? disposeAfter(use)(copy) : undefined
}

/**
 * An unchanged document is handed out as the very file that it was. Where that is signed, markups are written behind it:
 * the signature stays valid for what was signed. Nothing where more has changed.
 */
async function exportFileAsItCame(document: AnyDocument, options: ExportOptions): Promise<Blob | undefined> {
  const { records, pages, annotations, layers, withGrouping, hasLayerSupport = true, withFlattening } = options
  if (!isHandle(document) || !records || pages || !hasLayerSupport || withFlattening) return undefined
  const fileId = findOnlyFile(document.id, records)
  const marked = records.flatMap((_, index) => {
    const markups = withoutHidden(annotations?.[index] ?? [])
    return markups.every(isOnlyInFile) ? [] : [[index, markups] as const]
  })
  // What was removed would still lie in a file that others are written behind.
  const isAnyRemoved = marked.some(([, markups]) => markups.some(({ type }) => type === 'documentDereference'))
  if (!fileId || isAnyRemoved) return undefined
  const signatures = await document.withResourceKey(fileId, sdkGetSignatures, records[0]?.resourceReference)
  if (marked.length && signatures === 'none') return undefined
  return withStoredFile(fileId, document.id, async (file) => {
    const looks = records.map(({ rotation, dimensions }) => ({ rotation, cropBox: dimensions?.crop }))
    if (!(await sdkHasPages(file, looks))) return undefined
    const signatures = await sdkGetSignatures(file)
    if (signatures === 'ended' || (signatures === 'strict' && marked.length)) return undefined
    const fileLayers = layers && (await applyLayersToExport(file, layers, hasLayerSupport))
    const positions = new Map(records.map((_, index) => [index, index]))
    const kept = { ...options, annotations: Object.fromEntries(marked) }
    await writeKept(file, positions, kept, fileLayers, { withGrouping, hasLayerSupport })
    const isKept = signatures === 'lasting' || (await sdkIsAsOpened(file))
    return isKept ? getDocumentPdfFile(file, 'append') : undefined
  })
}

/** A PDF, or a picture of the first page. */
export async function exportDocumentAs(
  document: AnyDocument,
  mimeType: string,
  options: ExportOptions = {},
): Promise<Blob> {
  if (mimeType === PDF_MIME_TYPE) {
    const kept = await exportFileAsItCame(document, options).catch((failure) => {
      // Such as memory that has no room for the file once more: page by page, it may have.
      console.warn('A file is written anew, for it could not be kept', failure)
      return undefined
    })
    return (
      kept ?? disposeAfter((file) => getDocumentPdfFile(file))(await exportDocumentWithAnnotations(document, options))
    )
  }
  if (!isImageMimeType(mimeType)) {
    throw new BadInputError('BAD_INPUT_FILE_TYPE', 'Unsupported mimeType conversions').withData({ mimeType })
  }
  const picturedOptions = { pages: [0], ...options, hasLayerSupport: false, onSignatureEnd: undefined }
  const pictured = await exportDocumentWithAnnotations(document, picturedOptions)
  const raster = await disposeAfter((file) => sdkRasterizePage(file, 0, null, { scale: 1 }))(pictured)
  return raster.type === mimeType ? raster : encodeImage(raster, mimeType)
}

// ---- the document's own file ----

const withOwnFile = <R>(document: AnyDocument, use: (file: EngineDocumentRef) => Promise<R>): Promise<R> =>
  isHandle(document) ? document.withResourceKey(document.id, use) : use(document)

/** Signed files keep what they were, and get the names behind, unless that would break a signature: all derive the same. */
async function getPreparedSignedFile({ id = '', documentId }: EngineDocumentRef): Promise<Blob | undefined> {
  return withStoredFile(id, documentId, async (file) => {
    const signatures = await sdkGetSignatures(file)
    if (signatures === 'ended') return undefined
    if (signatures === 'lasting') await sdkPrepareDocument(file)
    return getDocumentPdfFile(file, 'append')
  })
}

/** The same with a name for every annotation, by which the markups of a document refer to those of its file. */
export const getPreparedDocumentFile = (document: AnyDocument, name: string): Promise<File> =>
  withOwnFile(document, async (file) => {
    const isSigned = (await sdkGetSignatures(file)) !== 'none'
    const signed = isSigned ? await getPreparedSignedFile(file) : undefined
    await sdkPrepareDocument(file)
    return new File([signed ?? (await getDocumentPdfFile(file, 'store'))], name, { type: PDF_MIME_TYPE })
  })
