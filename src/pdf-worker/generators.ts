import { BadInputError, MemoryError } from '@/core/errors'
import { composeMatrices, IDENTITY_MATRIX, type Matrix2D, scaleMatrix } from '@/core/geometry/matrices'
import { decodeImageFrames, decodeTiffPages, MAX_IMAGE_DIMENSION } from '@/core/images/decode'
import { jpegOrientation } from '@/core/images/exif'
import { ContentBuilder } from '@/engine/content-builder'
import type { OutlineItem } from '@/engine/destinations'
import { readOutline, writeOutline } from '@/engine/destinations'
import { EngineDocument } from '@/engine/document'
import type { ObjectStore } from '@/engine/objects/object-store'
import type { PdfDictionary } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import { isSigned } from '@/engine/signatures'
import { isStroke, writtenTextOf } from '@/engine/written-texts'
import { compressPictures } from './compression'
import type {
  BlankDocumentOptions,
  CompressOptions,
  EngineDocumentRef,
  FlatteningOptions,
  TitledFile,
} from './contract'
import { holdDocument, openEngineDocument, readFileBytes, toEngineDocument, toPdfFile } from './documents'
import { embedDecodedPicture, embedStoredPicture } from './embedded-pictures'
import { addBlankPage, flattenPage } from './pages'
import { pdfHost, reportProgress } from './request-scope'

const openFile = async (file: Blob) => openEngineDocument(await readFileBytes(file))

/** Closes the document if the work on it fails; else that is up to whoever gets it. */
async function buildDocument(open: Promise<EngineDocument>, work: (document: EngineDocument) => unknown) {
  const document = await open
  try {
    await work(document)
    return document
  } catch (error) {
    document.close()
    throw error
  }
}

/** A new file made by working on a copy of the given one, if it is wanted once it is there. */
export async function reworkFile(
  { file, title }: TitledFile,
  work: (document: EngineDocument) => unknown,
  isWanted = (_result: File) => true,
): Promise<File> {
  let wasSigned = false
  const reworked = await buildDocument(openFile(file), (document) => {
    wasSigned = isSigned(document)
    return work(document)
  })
  const result = toPdfFile(reworked, title)
  if (!isWanted(result)) return new File([file], title, { type: 'application/pdf' })
  if (wasSigned) pdfHost.onSignatureEnd(title).catch(() => undefined)
  return result
}

// ---- blank documents ----

const makeBlankDocument = ({ pagesCount = 1, templateDocument, ...page }: BlankDocumentOptions) =>
  buildDocument(EngineDocument.create(), (document) => {
    if (pagesCount < 1) return
    addBlankPage(document, 0, page, templateDocument && toEngineDocument(templateDocument))
    // All pages share the drawing of the first.
    const first = document.page(0)
    document.insertPages(
      1,
      Array.from({ length: pagesCount - 1 }, () => first),
    )
  })

/** Stays open for the page, which closes it. */
export const createBlankDocument = async (options: BlankDocumentOptions = {}): Promise<EngineDocumentRef> =>
  holdDocument(await makeBlankDocument(options))

export const createBlankDocumentFile = async (options: BlankDocumentOptions & { title: string }): Promise<File> =>
  toPdfFile(await makeBlankDocument(options), options.title)

// ---- from pictures ----

/** How a photo must be turned to be seen as it was taken, by the number that cameras write. One unit wide and high. */
const ORIENTATIONS: readonly Matrix2D[] = [
  IDENTITY_MATRIX,
  IDENTITY_MATRIX,
  [-1, 0, 0, 1, 1, 0],
  [-1, 0, 0, -1, 1, 1],
  [1, 0, 0, -1, 0, 1],
  [0, -1, -1, 0, 1, 1],
  [0, -1, 1, 0, 0, 1],
  [0, 1, 1, 0, 0, 0],
  [0, 1, -1, 0, 1, 0],
]

const malformed = (fileName: string, cause: unknown) =>
  new BadInputError('BAD_INPUT_MALFORMED_IMAGE', 'Malformed image.').withData({ fileName }).withCause(cause)

const MALFORMED = /Invalid GIF 87a\/89a header/

async function* decodePages(file: File): AsyncGenerator<ImageBitmap> {
  try {
    if (/^image\/tiff?$/i.test(file.type)) yield* decodeTiffPages(file)
    else yield* await decodeImageFrames(file)
  } catch (error) {
    throw error instanceof Error && MALFORMED.test(error.message) ? malformed(file.name, error) : error
  }
}

function addPicturePage(
  document: EngineDocument,
  { width, height }: { width: number; height: number },
  picture: PdfDictionary,
  turn: Matrix2D,
) {
  const drawing = new ContentBuilder(document.objects)
  drawing.picture(picture, composeMatrices(turn, scaleMatrix(width, height)))
  drawing.drawOn(document.addPage(document.pageCount, { width, height }))
}

function assertSize({ name: fileName }: File, { width, height }: ImageBitmap) {
  if (Math.max(width, height) <= MAX_IMAGE_DIMENSION) return
  throw new BadInputError('BAD_INPUT_IMAGE_RESOLUTION', 'Image dimensions are too large to process.').withData({
    fileName,
    width,
    height,
    maxDimension: MAX_IMAGE_DIMENSION,
  })
}

/** The decoded picture in a form for PDF files. The browser refuses what its memory has no room for. */
async function embedDecoded(objects: ObjectStore, bitmap: ImageBitmap, bytes: Uint8Array): Promise<PdfDictionary> {
  const { width, height } = bitmap
  try {
    return await embedDecodedPicture(objects, bitmap, bytes)
  } catch (error) {
    if (!(error instanceof RangeError)) throw error
    throw new MemoryError('MEMORY_OPERATION_OUT_OF_MEMORY', 'The image needs more memory than there is')
      .withData({ width, height })
      .withCause(error)
  }
}

/** One page for each picture of the file, a point for each pixel. */
export async function imagesToPdf(file: File, { title = file.name }: { title?: string } = {}): Promise<File> {
  const bytes = new Uint8Array(await readFileBytes(file))
  const orientation = (await jpegOrientation(file)) ?? 1
  const made = await buildDocument(EngineDocument.create(), async (document) => {
    for await (const bitmap of decodePages(file)) {
      try {
        assertSize(file, bitmap)
        // What PDF files can hold as it is stored loses nothing and stays small, but lies as the camera lay.
        const stored = embedStoredPicture(document.objects, bytes)
        const turn = (stored && ORIENTATIONS[orientation]) ?? IDENTITY_MATRIX
        addPicturePage(document, bitmap, stored ?? (await embedDecoded(document.objects, bitmap, bytes)), turn)
      } finally {
        bitmap.close()
      }
    }
    if (!document.pageCount) throw malformed(file.name, new Error('The file holds no picture'))
  })
  return toPdfFile(made, title)
}

// ---- from other files ----

const movedBy = (pages: number, items: readonly OutlineItem[]): OutlineItem[] =>
  items.map(({ title, target, children }) => ({
    title,
    ...(target && { target: { ...target, pageIndex: target.pageIndex + pages } }),
    children: movedBy(pages, children),
  }))

/** All pages in the order of the files, with their bookmarks. */
export async function createDocumentFromMerge(input: { title: string; files: readonly File[] }): Promise<File> {
  const merged = await buildDocument(EngineDocument.create(), async (target) => {
    const outline: OutlineItem[] = []
    for (const file of input.files) {
      const source = await openFile(file)
      try {
        outline.push(...movedBy(target.pageCount, readOutline(source)))
        target.insertPages(target.pageCount, source.pages)
      } finally {
        source.close()
      }
    }
    writeOutline(target, outline)
  })
  return toPdfFile(merged, input.title)
}

const PRINTED = 4

/** What links look like is part of the drawing by now; they still lead where they did. */
function keepLinks(page: EnginePage, links: readonly PdfDictionary[]): void {
  for (const link of links) {
    for (const look of ['AP', 'BS', 'C']) link.remove(look)
    link.set('Border', [0, 0, 0])
    // Archive copies are made without what isn't printed.
    link.set('F', (link.number('F') ?? 0) | PRINTED)
  }
  page.annotations = [...links, ...page.annotations]
}

const isWritten = (annotation: PdfDictionary) => writtenTextOf(annotation) !== '' || isStroke(annotation)

/** Makes every annotation part of its page's drawing, or all but what was written by hand or keys. */
export const createDocumentFromFlattening = ({ keepsTexts = false, ...input }: FlatteningOptions): Promise<File> =>
  reworkFile(input, async (document) => {
    const linked = document.pages.map((page) => ({
      page,
      links: page.annotations.filter((annotation) => annotation.name('Subtype') === 'Link'),
    }))
    for (const [index, { page }] of linked.entries()) {
      reportProgress(index / document.pageCount)
      await flattenPage(page, keepsTexts ? isWritten : undefined)
    }
    // Only now, for pages may have links in common.
    for (const { page, links } of linked) keepLinks(page, links)
    document.objects.catalog.remove('AcroForm')
  })

const DEFAULT_COMPRESSION: Readonly<Record<number, number>> = { 1: 25, 2: 50 }

/** Never larger than the file was: if nothing can be won, it comes back as it is. */
export async function createDocumentCompressed({ level, compressBy, ...input }: CompressOptions): Promise<File> {
  const percentage = compressBy ?? DEFAULT_COMPRESSION[level] ?? 75
  return reworkFile(
    input,
    (document) => compressPictures(document, percentage),
    (result) => result.size < input.file.size,
  )
}
