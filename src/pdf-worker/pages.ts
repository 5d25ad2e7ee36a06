/*
 * Reads and changes the pages of an open document: their order, number, rotation, crop, background
 * and annotations. An annotation without a name is called after the document's id, its page index
 * and its position, so exchanging, moving, duplicating or exporting pages starts by writing these
 * names into the file. Most changes happen in place on the given EngineDocument; where a page has
 * to stand alone, it is extracted into a copy. Annotations are read in portions, between which
 * other requests can run, and grouped once all portions are there.
 */
import { PreconditionError } from '@/core/errors'
import { newId } from '@/core/values/ids'
import { shallowEqualObjects } from '@/core/values/records'
import type { EngineDocument } from '@/engine/document'
import { drawBareAnnotations } from '@/engine/generated-appearances'
import type { PdfDictionary } from '@/engine/objects/values'
import { type EnginePage, hasAnnotationFlag } from '@/engine/page'
import { applyAnnotationsToEnginePage } from './annotations/applying'
import { readPdfAnnotation } from './annotations/reading'
import { canGiveRoom, withRoomForText } from './annotations/text-room'
import type {
  ApplyAnnotationsOptions,
  BlankPageOptions,
  DocumentReferenceAnnotation,
  EngineAnnotationInput,
  EngineDocumentRef,
  LayerRenderOptions,
  PageAnnotations,
  PageExportOptions,
  PageLook,
} from './contract'
import { getDocumentSize, holdDocument, saveDocumentToBuffer, toEngineDocument } from './documents'
import { drawPageTemplate, fillPageColor } from './draw-background'
import { removeLayersOfPage } from './file-layers'
import { annotationNames, nameUnnamedAnnotations, shownBounds } from './pdf-objects'

const DEFAULT_PAGE_SIZE = { width: 2385, height: 3370 }

export const getPageCount = (document: EngineDocument) => document.pageCount

export const getPageRotation = (document: EngineDocument, pageIndex: number) => document.page(pageIndex).rotation

/**
 * Adds to the present rotation, whereas exportDocumentPage sets it outright. A quarterTurns of -1
 * turns the page back by 90 degrees.
 */
export function rotatePage(document: EngineDocument, pageIndex: number, quarterTurns: number) {
  document.page(pageIndex).rotation += quarterTurns * 90
}

// What has no name in the file is called after its place there. Whoever changes the pages writes the names down before.

export function exchangePages(document: EngineDocument, from: number, to: number): boolean {
  // Derived names contain the page index. Without this step, unnamed annotations on both pages
  // would get other names after the exchange, and markups that refer to them would no longer find
  // them.
  prepareDocument(document)
  document.exchangePages(from, to)
  return true
}

/** Takes a page out of its place and puts it at the other one. */
export function movePage(document: EngineDocument, from: number, to: number): boolean {
  prepareDocument(document)
  document.movePage(from, to)
  return true
}

export function deletePage(document: EngineDocument, pageIndex: number) {
  // The pages behind the deleted one move up by one index, so the whole document needs its names
  // written down, not just this page.
  prepareDocument(document)
  document.removePage(pageIndex)
}

export function duplicatePage(document: EngineDocument, pageIndex: number): boolean {
  prepareDocument(document)
  document.insertPages(pageIndex + 1, [document.page(pageIndex)])
  return true
}

/** A blank page at the index, or a copy of the template's first page. */
export function addBlankPage(
  document: EngineDocument,
  index: number,
  { pageSize = DEFAULT_PAGE_SIZE, margin = 0, grid, color }: Omit<BlankPageOptions, 'templateDoc'>,
  template?: EngineDocument,
) {
  // A template wins over the other options: size, margin, grid and colour are ignored.
  if (template) {
    document.insertPages(index, [template.page(0)])
    return
  }
  const page = document.addPage(index, pageSize)
  if (grid) {
    // The y axis points upwards, so top is the larger number. With the default size and a margin
    // of 100, the box runs from 100 to 2285 across and from 100 to 3270 upwards.
    const box = { left: margin, top: pageSize.height - margin, right: pageSize.width - margin, bottom: margin }
    drawPageTemplate(page, grid, box)
  }
  if (color && color.toLowerCase() !== '#ffffff') fillPageColor(page, color)
}

export function addNewPage(document: EngineDocument, afterIndex: number, options: BlankPageOptions = {}) {
  // Resolved before the document is touched, so that a failure here leaves it unchanged.
  const template = options.templateDoc && toEngineDocument(options.templateDoc)
  prepareDocument(document)
  // An afterIndex of -1 puts the new page first.
  addBlankPage(document, afterIndex + 1, options, template)
}

/** Answers the index at which the copy stands: behind the given page of the target, or at its end. */
export function duplicateDocumentPage(
  document: EngineDocument,
  pageIndex: number,
  target: EngineDocument,
  targetIndex?: number,
): number {
  // In a target of 3 pages, a targetIndex of 0 gives 1, and a targetIndex of 5 gives min(6, 3) =
  // 3, which is the end.
  const index = typeof targetIndex === 'number' ? Math.min(targetIndex + 1, target.pageCount) : target.pageCount
  nameUnnamedAnnotations(document, pageIndex)
  target.insertPages(index, [document.page(pageIndex)])
  return index
}

export function filterDocumentPages(document: EngineDocument, keep: readonly number[]): number[] {
  const kept = new Set(keep)
  // Removal runs from the back, because taking out a page shifts the indices behind it. Keeping
  // [0, 2] of 4 pages removes 3, then 1, and returns [3, 1] in that order. Duplicates in the list
  // and indices beyond the last page have no effect.
  const removed = Array.from({ length: document.pageCount }, (_, index) => index)
    .filter((index) => !kept.has(index))
    .reverse()
  for (const index of removed) document.removePage(index)
  return removed
}

export async function createDocumentFromPage(document: EngineDocument, pageIndex: number): Promise<EngineDocumentRef> {
  // In the new document the page has index 0 and another document id may apply, so names derived
  // there would differ from those known here.
  nameUnnamedAnnotations(document, pageIndex)
  const copy = await document.extractPage(document.page(pageIndex))
  // The copy stays open, since the returned reference stands for it; prepareDocumentForTemplate
  // closes its own.
  return holdDocument(copy, getDocumentSize(copy))
}

/** What a file hides around its pages, such as a margin to be cut off, is nobody's crop. */
const isCropped = (page: EnginePage, { cropBox }: PageLook) =>
  cropBox !== undefined && !shallowEqualObjects(cropBox, page.cropBox)

export const hasPages = ({ pages }: EngineDocument, looks: readonly PageLook[]): boolean =>
  pages.length === looks.length &&
  pages.every((page, index) => {
    // What a look leaves open counts as matching: a missing rotation falls back to the page's own,
    // and without a cropBox the page is not regarded as cropped.
    const { rotation, ...look } = looks[index] ?? {}
    return (rotation ?? page.rotation) === page.rotation && !isCropped(page, look)
  })

export async function exportDocumentPage(
  target: EngineDocument,
  source: EngineDocument,
  pageIndex: number,
  rotation: number | null | undefined,
  { cropBox, extendedBackground, annotations, layers, includeReferenceAnnotations }: PageExportOptions = {},
): Promise<void> {
  nameUnnamedAnnotations(source, pageIndex)
  // From here on the work is done on the inserted page in the target. Apart from the names written
  // above, the source keeps its look.
  const [page] = target.insertPages(target.pageCount, [source.page(pageIndex)])
  if (!page) return
  if (layers) removeLayersOfPage(page, layers)
  if (cropBox && isCropped(page, { cropBox })) {
    // Both boxes get the same value, so that the page's full extent shrinks to the crop as well.
    page.mediaBox = cropBox
    page.cropBox = cropBox
  }
  const { standardTemplate, turns = 0, color } = extendedBackground ?? {}
  if (standardTemplate) drawPageTemplate(page, standardTemplate, undefined, turns)
  if (color) fillPageColor(page, color)
  // A rotation of 0 is applied too; null and undefined keep the one that came with the page.
  if (typeof rotation === 'number') page.rotation = rotation
  if (!annotations) return
  await applyAnnotationsToEnginePage(target.id, page, annotations, layers, {
    withGrouping: true,
    withFlattening: true,
    ...(includeReferenceAnnotations !== undefined && { includeReferenceAnnotations }),
  })
}

/** Gives every annotation of the file a name, by which markups can refer to it. */
export function prepareDocument(document: EngineDocument) {
  // Running it again is harmless: names that already stand in the file and are unique on their
  // page are kept.
  for (let index = 0; index < document.pageCount; index++) nameUnnamedAnnotations(document, index)
}

/** Makes all annotations part of the page's drawing, or all but some. */
export async function flattenPage(page: EnginePage, isKept = (_annotation: PdfDictionary) => false): Promise<void> {
  // Has to be finished before flattening, which works on the appearances that annotations have by
  // then.
  await drawBareAnnotations(page)
  page.flatten(page.annotations.filter((annotation) => !isKept(annotation)))
}

export async function prepareDocumentForTemplate(
  document: EngineDocument,
  pageIndex: number,
  { flattenAnnotations = false }: { flattenAnnotations?: boolean } = {},
): Promise<Blob> {
  // Flattening can't be undone, so it happens on an extracted copy and the open document keeps its
  // annotations.
  const copy = await document.extractPage(document.page(pageIndex))
  try {
    const page = copy.page(0)
    if (flattenAnnotations) await flattenPage(page)
    return new Blob([saveDocumentToBuffer(copy)], { type: 'application/pdf' })
  } finally {
    // The bytes are already in the Blob at this point, and the copy is closed even if flattening
    // or saving throws.
    copy.close()
  }
}

export const getPageAnnotationCount = (document: EngineDocument, pageIndex: number) =>
  document.page(pageIndex).annotations.length

/** Reads "D:20240506070809+02'00'" and its shorter forms; without a zone the time counts as UTC. */
function parsePdfDate(text: string | undefined): string | null {
  // Each part after the year may be missing, and text behind the match is ignored. "D:2024"
  // becomes 2024-01-01T00:00:00.000Z, and "D:20240506070809+02'00'" becomes
  // 2024-05-06T05:08:09.000Z.
  const match = /^(?:D:)?(\d{4})(\d\d)?(\d\d)?(\d\d)?(\d\d)?(\d\d)?(?:Z|([+-])(\d\d)'?(\d\d)?)?/.exec(text ?? '')
  if (!match) return null
  const [, year, month = '01', day = '01', hour = '00', minute = '00', second = '00', sign, zoneHour, zoneMinute] =
    match
  const zone = sign ? `${sign}${zoneHour}:${zoneMinute ?? '00'}` : 'Z'
  const time = new Date(`${year}-${month}-${day}T${hour}:${minute}:${second}${zone}`)
  // The pattern checks digits, not ranges: a month of 13 passes it, gives an invalid time and ends
  // as null here, where toISOString would throw.
  return Number.isNaN(time.getTime()) ? null : time.toISOString()
}

async function toReferenceRecord(
  document: EngineDocument,
  pageIndex: number,
  givesRoom: boolean,
  annotation: PdfDictionary,
  name: string,
  index: number,
): Promise<DocumentReferenceAnnotation> {
  const page = document.page(pageIndex)
  const read = await readPdfAnnotation(document, annotation, pageIndex)
  // An annotation that can't be read still gets a record with its name, bounds and flags, just
  // without the converted annotation.
  const converted = read && givesRoom ? withRoomForText(page, annotation, read) : read
  return {
    id: newId(),
    type: 'documentReference',
    referenceId: name,
    referenceBounds: shownBounds(page, annotation),
    revision: 1,
    zOrder: index,
    matrix: [1, 0, 0, 1, 0, 0],
    pageNumber: pageIndex + 1,
    content: annotation.text('Contents') ?? '',
    created: parsePdfDate(annotation.text('CreationDate') ?? annotation.text('M')),
    layerReferenceId: document.layers.findByDictionary(annotation.dictionary('OC'))?.id ?? null,
    isHidden: hasAnnotationFlag(annotation, 'hidden'),
    isLocked: hasAnnotationFlag(annotation, 'locked'),
    ...(converted?.subject && { subject: converted.subject }),
    ...(converted && { annotation: converted }),
  }
}

/** The members of a group name its head; all of them get one id. */
function withGroups(records: readonly DocumentReferenceAnnotation[]): DocumentReferenceAnnotation[] {
  // Maps the object number of a head to the new group id. If annotations 13 and 14 both name 12 as
  // their head, the map holds one entry for 12.
  const heads = new Map<number, string>()
  for (const { annotation } of records) {
    const head = annotation?.groupObjId
    if (head && !heads.has(head)) heads.set(head, newId())
  }
  return records.map((record) => {
    // A member is found by the head it names, the head itself by its own objId. The -1 stands for
    // records without either number and finds no group.
    const groupId = heads.get(record.annotation?.groupObjId ?? record.annotation?.objId ?? -1)
    return groupId ? { ...record, groupId } : record
  })
}

/** As many are read at once. */
const ANNOTATIONS_A_TURN = 1000

/** Does a piece of work when it is its turn: other requests may come in between. */
type TakeTurn = <T>(work: () => Promise<T>) => Promise<T>

export async function getPageAnnotations(
  document: EngineDocument,
  pageIndex: number,
  takeTurn: TakeTurn = (work) => work(),
): Promise<PageAnnotations> {
  // Taking the names here writes nothing into the file. They are settled for the whole page at
  // once, since uniqueness depends on all its annotations.
  const found = await takeTurn(async () => {
    const page = document.page(pageIndex)
    const names = annotationNames(document.id, page)
    return page.annotations.map((annotation, index) => [annotation, names[index] ?? '', index] as const)
  })
  const read: DocumentReferenceAnnotation[] = []
  // With 2500 annotations there are three turns, of 1000, 1000 and 500.
  for (let at = 0; at < found.length; at += ANNOTATIONS_A_TURN) {
    const some = found.slice(at, at + ANNOTATIONS_A_TURN)
    // Asked once per portion and outside the turn, so that waiting for the answer doesn't hold up
    // other requests.
    const givesRoom = await canGiveRoom(some.map(([annotation]) => annotation))
    const records = await takeTurn(() =>
      Promise.all(some.map((annotation) => toReferenceRecord(document, pageIndex, givesRoom, ...annotation))),
    )
    for (const record of records) read.push(record)
  }
  // Grouping waits for the last portion, as a head and its members may lie in different ones. The
  // keys are ids made anew at each call; referenceId is what stays the same.
  return Object.fromEntries(withGroups(read).map((record) => [record.id, record]))
}

export async function applyAnnotationsToPage(
  document: EngineDocument | undefined,
  pageIndex: number,
  annotations: readonly EngineAnnotationInput[],
  layers?: LayerRenderOptions | null,
  options?: ApplyAnnotationsOptions,
): Promise<number> {
  // As the function is async, the caller gets this as a rejected promise.
  if (!document) {
    throw new PreconditionError('UNEXPECTED_ERROR_DOCUMENT_UNDEFINED', 'No document to write markups into').withData({
      document,
      pageIndex,
    })
  }
  return applyAnnotationsToEnginePage(document.id, document.page(pageIndex), annotations, layers, options)
}
