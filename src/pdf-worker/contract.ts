// What the page and the PDF worker agree on: the service that the worker serves, the one that the page serves back,
// and the values that travel between them. Both sides import this file, so it holds types and plain constants only.

import type { MeasurementScale, PageDrawings } from '@/annotations/measurement/scales'
import type { UnitId } from '@/annotations/measurement/units'
import type { AnnotationRecord, ResourceReference } from '@/annotations/records'
import type { AnnotationType } from '@/annotations/vocabulary'
import type { QuarterTurns } from '@/core/geometry/angles'
import type { Matrix2D } from '@/core/geometry/matrices'
import type { Point } from '@/core/geometry/points'
import type { Quad } from '@/core/geometry/quads'
import type { EdgeRect, PageBox } from '@/core/geometry/rectangles'
import type { Segment } from '@/core/geometry/segments'
import type { DocumentKey } from '@/core/values/document-keys'
import type { SignatureState } from '@/engine/signatures'

/** Both directions of the worker's channel use this name. */
export const PDF_SERVICE_NAME = 'pdfsdk'
/** Between the worker and those that help it draw. */
export const PAINTER_SERVICE_NAME = 'painter'

/** Pixels a point of pictures at scale 1: 200 an inch. */
export const RASTER_ZOOM = 2.7777778

// ---- documents ----

/** Names a document that is open in the worker. */
export interface EngineDocumentRef {
  /** `ptr` is the document's number in the worker's table. */
  readonly doc: { readonly ptr: number }
  /** Length of the file it was opened from; 0 for documents made in the worker. */
  readonly sizeBytes: number
  /** Cut out of a page by `snapshotPage`. */
  readonly snapshot?: boolean
  /** The page's own id of the document; derived annotation names build on it. */
  readonly id?: string
  readonly documentId?: string
  /** Set by the page once it has closed the document. */
  disposed?: boolean
}

/** Bytes that did not fit into memory come back, so that the page can free something and try again. */
export type OpenDataResult =
  { readonly document: EngineDocumentRef } | { readonly isMemoryError: true; readonly buffer: ArrayBuffer }

/**
 * `append` keeps the file's bytes and adds what has changed, as signed files need it. `store` is for this device: what
 * nobody has changed stays the very file, and signatures that have ended stay until a copy is handed out, whose maker is
 * told then. Without either, the file is written anew, and without signatures.
 */
export const SAVE_FLAGS = { append: 2, store: 4 } as const

export interface FallbackFont {
  readonly name: string
  readonly url: string
}

export interface EngineVersions {
  /** Version of the library that draws. */
  readonly sdk: string
  /** Version of the library that reads and writes objects. */
  readonly objects: string
}

export interface EngineMemoryReport {
  readonly heapSizeBytes: number
  readonly documents: readonly { readonly ptr: number; readonly id?: string; readonly sizeBytes: number }[]
}

// ---- pages ----

/** How a page is seen at zoom 1: `matrix` maps PDF space to the view (y down, origin at its upper left corner). */
export interface PageGeometry {
  readonly width: number
  readonly height: number
  readonly matrix: Matrix2D
  readonly crop: PageBox
  /** Absent where the page's units are points. */
  readonly pointsPerUnit?: number
}

export interface PagesData {
  readonly dimensions: PageGeometry
  readonly calibrations: MeasurementScale | null
  readonly drawings: PageDrawings
}

export interface BlankPageOptions {
  readonly templateDoc?: EngineDocumentRef
  /** In points, unless it says how many a unit is. */
  readonly pageSize?: {
    readonly width: number
    readonly height: number
    readonly pointsPerUnit?: number | undefined
  }
  readonly margin?: number
  /** Name of a page background, or nothing. */
  readonly grid?: string | null
  readonly color?: string | null
}

export interface BlankDocumentOptions extends Omit<BlankPageOptions, 'templateDoc'> {
  readonly pagesCount?: number
  readonly templateDocument?: EngineDocumentRef
}

interface ExtendedBackground {
  readonly standardTemplate?: string | null
  readonly turns?: number
  readonly color?: string | null
}

/** How a page is to be seen, where that is known. */
export interface PageLook {
  readonly rotation?: number | null | undefined
  readonly cropBox?: PageBox | undefined
}

export interface PageExportOptions {
  readonly layers?: LayerRenderOptions | null
  readonly cropBox?: PageBox
  readonly annotations?: readonly EngineAnnotationInput[]
  readonly extendedBackground?: ExtendedBackground
  readonly includeReferenceAnnotations?: boolean
}

// ---- layers ----

/** How one layer is drawn or exported. The id "general" names what lies on no layer. */
export interface LayerRenderState {
  readonly isHidden?: boolean
  readonly isUnfocused?: boolean
  readonly isDeleted?: boolean
  readonly isContentDeleted?: boolean
  readonly isAnnotationsDeleted?: boolean
  readonly isExcludedFromExport?: boolean
  /** Absent where nothing is said: then the layer is printed as it is shown. */
  readonly isPrinted?: boolean
  /** Lasting id of the layer in the file. */
  readonly referenceId?: string | null
  /** The same id once an export has written the layer. */
  readonly ocgId?: string
  readonly name?: string
  readonly index?: number
  readonly parentId?: string | null
}

export interface LayerRenderOptions {
  readonly dict: Readonly<Record<string, LayerRenderState>>
  /** 0 to 1, for layers that are out of focus. */
  readonly focusOpacity?: number
}

export interface EngineLayer {
  readonly id: string
  readonly label: string
  readonly isPrivate: false
  readonly isStatic: false
  readonly index: number
  readonly referenceId?: string
  readonly visibleInExport?: false
  /** Absent where the file says nothing. */
  readonly visibleInPrint?: boolean
  /** The file opens with this layer switched off. */
  readonly isHidden?: true
  readonly parentId?: string
}

// ---- bookmarks ----

/** "all" is written as "full". */
export type BookmarkFitMode =
  'full' | 'all' | 'zoom' | 'width' | 'height' | 'rectangle' | 'box' | 'widthBox' | 'heightBox'

export interface BookmarkDestination {
  readonly fitMode: BookmarkFitMode
  readonly left?: number
  readonly top?: number
  readonly right?: number
  readonly bottom?: number
  readonly scale?: number
}

export interface EngineBookmark extends BookmarkDestination {
  readonly id: string
  readonly title: string
  readonly parent: string | null
  readonly index: number
  readonly pageNumber: number
}

export interface EngineBookmarkEntry extends BookmarkDestination {
  readonly id: string
  readonly title: string
  readonly pageIndex: number
}

/** The bookmarks of each parent in order; those of the top level stand under "null". */
export type EngineBookmarkInput = Readonly<Record<string, readonly EngineBookmarkEntry[]>>

// ---- markups ----

export type LinkTarget =
  | { readonly type: 'website'; readonly location: string }
  | { readonly type: 'page'; readonly pageIndex: number }
  | ({ readonly type: 'area'; readonly pageIndex: number } & EdgeRect)

/**
 * What the writer can't find out by itself, because it knows neither store nor users. Shapes are not among it: the
 * worker works them out with the same code as the screen.
 */
export interface EngineAnnotationMetadata {
  readonly userName: string
  /** The record's own `turns`: how the page lay when the markup was made. */
  readonly turns?: QuarterTurns
  readonly uriData?: LinkTarget
  readonly scale?: MeasurementScale
  readonly depthUnit?: UnitId
}

/** A markup in the form that the worker writes into a PDF. */
export interface EngineAnnotationInput extends Omit<AnnotationRecord, 'uri' | 'scaleId' | 'turns'> {
  /** Quarter turns of the markup's page as it lies now. */
  readonly turns: QuarterTurns
  /** Null for markups that only name an annotation of the file. */
  readonly metadata: EngineAnnotationMetadata | null
}

export type ReadLinkTarget =
  | { readonly type: 'website'; readonly url: string }
  | { readonly type: 'page' | 'area'; readonly pageNumber: number; readonly area: EdgeRect | null }

type ConvertedFields = Omit<
  AnnotationRecord,
  'id' | 'type' | 'turns' | 'matrix' | 'bounds' | 'content' | 'subject' | 'uri' | 'scale'
>

/** An annotation of the file in the words of the markup store. The page turns the last two fields into its own. */
export interface ConvertedAnnotation extends Partial<ConvertedFields> {
  readonly id: string
  readonly type: AnnotationType
  readonly turns: number
  readonly matrix: Matrix2D
  readonly bounds: EdgeRect
  readonly content: string
  readonly subject: string | null
  readonly author: string | null
  readonly pageNumber: number
  /** Tell which annotations of the page belong together. */
  readonly objId: number | null
  readonly groupObjId: number | null
  readonly scale?: MeasurementScale | null
  /** What the file gives a note, whose `fill` is the usual one of notes. */
  readonly noteLook?: Pick<AnnotationRecord, 'fill' | 'fillOpacity'>
  readonly uriData?: ReadLinkTarget
  /** A picture or the one page of a snapshot; null where it couldn't be taken out. */
  readonly resources?: readonly (Blob | null)[]
}

/** An annotation that the file holds, wrapped as a record of the markup store. */
export interface DocumentReferenceAnnotation {
  readonly id: string
  readonly type: 'documentReference'
  readonly referenceId: string
  readonly referenceBounds: EdgeRect
  readonly revision: 1
  readonly zOrder: number
  readonly matrix: Matrix2D
  readonly pageNumber: number
  readonly content: string
  readonly created: string | null
  readonly layerReferenceId: string | null
  readonly subject?: string
  readonly isHidden: boolean
  readonly isLocked: boolean
  /** Absent where the annotation's kind has no counterpart here. */
  readonly annotation?: ConvertedAnnotation
  readonly groupId?: string
}

export type PageAnnotations = Readonly<Record<string, DocumentReferenceAnnotation>>

export interface ApplyAnnotationsOptions {
  readonly includeReferenceAnnotations?: boolean
  readonly withGrouping?: boolean
  readonly withFlattening?: boolean
  readonly hideAnnotationsOfHiddenLayers?: boolean
  readonly hasLayerSupport?: boolean
}

// ---- drawing ----

type ClipCorners = readonly [Point, Point]

export interface PageClip {
  /** Opposite corners in PDF space. */
  readonly clipBox?: ClipCorners
  /** Opposite corners in the view at zoom 1. */
  readonly viewClipBox?: ClipCorners
}

export interface RasterizeOptions extends PageClip {
  /** Scale 1 draws 200 pixels an inch. Without it the page is fitted into `maxWidth` and `maxHeight`. */
  readonly scale?: number
  readonly maxWidth?: number
  readonly maxHeight?: number
  readonly annotations?: readonly EngineAnnotationInput[] | null
  /** Markups of the file that aren't among these are drawn as they are there. */
  readonly includeReferenceAnnotations?: boolean
  readonly layers?: LayerRenderOptions | null
  /** Keeps what was changed for the drawing in the document. */
  readonly noRevert?: boolean
  readonly strokeThicknessScale?: number
  readonly strokeIgnoreWeight?: boolean
  readonly noBackground?: boolean
  readonly contentColor?: string | null
  /** The name under which `onPagePart` is to show what stands so far, should the drawing take long. */
  readonly partsId?: string
}

// ---- text ----

/** The four edges of a quad: top, right, bottom, left. */
export type QuadSegments = readonly [Segment, Segment, Segment, Segment]

export interface PageTextCharacter extends Quad {
  readonly segments: QuadSegments
  readonly text: string
  readonly lineIndex: number
  /** Embedding level; odd levels run from right to left. */
  readonly level: number
}

export interface PageTextLine extends Quad {
  readonly segments: QuadSegments
  readonly text: string
  readonly startIndex: number
  readonly endIndex: number
  /** From 1 to 6, where the file calls the line a heading */
  readonly headingLevel?: number | undefined
}

export interface PageTextResult {
  readonly rects: readonly PageTextCharacter[]
  readonly lines: readonly PageTextLine[]
}

/**
 * The same in few pieces, for a record for each letter takes several times as long to hand over as the page takes to
 * read.
 */
export interface PackedPageText {
  readonly lines: readonly {
    /** From the line's own space, x along the writing and y up, into the page */
    readonly matrix: Matrix2D
    readonly bottom: number
    readonly top: number
    readonly text: string
    readonly headingLevel: number | undefined
    readonly letterCount: number
  }[]
  /** Of all lines, as their places are */
  readonly letters: readonly string[]
  /** Three numbers for each letter: where it begins and ends along its line, and its level */
  readonly places: Float64Array
}

export interface SearchOptions {
  readonly caseSensitive?: boolean
  readonly wholeWord?: boolean
}

export interface SearchHit {
  readonly ambient_str: string
  readonly quads: readonly Quad[]
}

// ---- new files ----

export type FontVariant = 'regular' | 'bold' | 'italic' | 'boldItalic'

/** Where people aim on the lines of a page's own drawing */
export interface DrawnCorner extends Point {
  /** At a bend, two lines end in each other; at a gap, one ends and goes on behind it. */
  readonly kind: 'bend' | 'corner' | 'gap' | 'middle'
  /** Of the shorter of the two lines that cross there; 0 where none do */
  readonly length: number
}

export interface DrawnCorners {
  readonly corners: readonly DrawnCorner[]
  /** All that pass there */
  readonly lines: readonly Segment<'page'>[]
}

export interface StampFont {
  readonly fontFamily: string
  readonly fontVariant: FontVariant
  readonly fontUrl?: string
  /** In points. */
  readonly fontSize: number
  readonly color?: string
}

export interface StampMargins {
  readonly marginTop: number
  readonly marginBottom: number
  readonly marginLeft: number
  readonly marginRight: number
}

export interface PageNumberParams extends StampFont, StampMargins {
  /** "all" or ranges such as "1-3, 5". */
  readonly pageRangeStr: string
  readonly position: string
  readonly numberStyle: string
  readonly prefix: string
  readonly startAt: number
  readonly batesStartNumber?: string
  readonly batesPrefix?: string
  readonly batesSuffix?: string
}

export interface HeaderFooterParams extends StampFont, StampMargins {
  readonly pageRangeStr: string
  readonly cells: readonly { readonly text: string; readonly position: string }[]
}

export interface WatermarkParams extends Partial<StampFont> {
  readonly pageRangeStr: string
  readonly text?: string
  /** Wins over `text`. */
  readonly imageFile?: File | null
  readonly underline?: boolean
  readonly opacity: number
  readonly position: string
  readonly rotation: 'none' | 'diagonal' | 'reverse-diagonal' | 'custom'
  readonly customRotation?: number
  readonly placement: 'above' | 'below'
  /** Width as a percentage of the page's visible width. */
  readonly scalePercent?: number | null
  readonly mosaic?: boolean
}

export interface TitledFile {
  readonly file: File
  readonly title: string
}

export interface FlatteningOptions extends TitledFile {
  /** What was filled in or written on the pages stays as it is, for whoever reads it. */
  readonly keepsTexts?: boolean
}

export interface CompressOptions extends TitledFile {
  readonly level: number
  /** A percentage; wins over the level's own. */
  readonly compressBy?: number
}

// ---- the services ----

type Ref = EngineDocumentRef

/**
 * Everything the worker does. Page indexes count from 0, rotations are degrees. Both sides take their form of it from
 * here: the page `RpcClient<PdfSdkService>`, the worker `Served<PdfSdkService>`.
 */
export interface PdfSdkService {
  loadFallbackFonts(fonts: readonly FallbackFont[]): boolean
  getVersions(): EngineVersions
  reportMemory(): EngineMemoryReport

  createDocument(): Ref
  getDocumentFromUrl(url: string, documentId?: string): Ref
  getDocumentFromData(bytes: ArrayBuffer): OpenDataResult
  getDocumentFromFile(file: Blob): Ref
  getDocumentBuffer(ref: Ref, saveFlags?: number): ArrayBuffer
  getDocumentSize(ref: Ref): number
  getSignatures(ref: Ref): SignatureState
  /** Whether it is still the very file that was opened. */
  isAsOpened(ref: Ref): boolean
  /** Whether the file has these pages and no others, as they are to be seen. */
  hasPages(ref: Ref, pages: readonly PageLook[]): boolean
  disposeDocument(ref: Ref): void

  getPageCount(ref: Ref): number
  getPageRotation(ref: Ref, pageIndex: number): number
  rotatePage(ref: Ref, pageIndex: number, quarterTurns: number): void
  exchangePages(ref: Ref, from: number, to: number): boolean
  /** Takes a page out of its place; the ones in between make room. */
  movePage(ref: Ref, from: number, to: number): boolean
  deletePage(ref: Ref, pageIndex: number): void
  duplicatePage(ref: Ref, pageIndex: number): boolean
  addNewPage(ref: Ref, afterIndex: number, options: BlankPageOptions): void
  /** Answers the index at which the copy stands in the target. */
  duplicateDocumentPage(ref: Ref, pageIndex: number, target: Ref, targetIndex?: number): number
  /** Answers the deleted indexes, highest first. */
  filterDocumentPages(ref: Ref, keep: readonly number[]): number[]
  createDocumentFromPage(ref: Ref, pageIndex: number): Ref
  exportDocumentPage(
    target: Ref,
    source: Ref,
    pageIndex: number,
    rotation: number | null | undefined,
    options: PageExportOptions,
  ): void
  /** Title, attached files, page labels, tags, protection: what the source says of itself. Its pages must have come. */
  copyDocumentProperties(target: Ref, source: Ref): void
  prepareDocument(ref: Ref): void
  prepareDocumentForTemplate(ref: Ref, pageIndex: number, options?: { flattenAnnotations?: boolean }): Blob
  getPageAnnotations(ref: Ref, pageIndex: number): PageAnnotations
  getPageAnnotationCount(ref: Ref, pageIndex: number): number
  /** Answers how many markups could not be written: the file lacks them. */
  applyAnnotationsToPage(
    ref: Ref,
    pageIndex: number,
    annotations: readonly EngineAnnotationInput[],
    layers?: LayerRenderOptions | null,
    options?: ApplyAnnotationsOptions,
  ): number
  /** Fetches what it takes to write texts, so that it is there without a connection, too. */
  prepareTexts(): void

  getPageDimensions(ref: Ref, pageIndex: number, rotation?: number | null): PageGeometry
  getAllPagesDimensions(ref: Ref): PageGeometry[]
  getAllPagesData(ref: Ref): PagesData[]
  getPageDrawings(ref: Ref, pageIndex: number): PageDrawings
  setPageViewport(ref: Ref, pageIndex: number, scale: MeasurementScale): void
  /** A picture to keep: "image/bmp", or "image/webp" without background. */
  rasterizePage(ref: Ref, pageIndex: number, rotation: number | null | undefined, options: RasterizeOptions): Blob
  /** A picture of the whole page as a file of that type, at 200 dots an inch */
  encodePage(ref: Ref, pageIndex: number, type: string): Blob
  /** A picture to show at once. */
  drawPage(ref: Ref, pageIndex: number, rotation: number | null | undefined, options: RasterizeOptions): ImageBitmap
  snapshotPage(ref: Ref, pageIndex: number, rotation: number | null | undefined, options: PageClip): Ref
  getPageText(ref: Ref, pageIndex: number, layers?: LayerRenderOptions | null): PackedPageText
  searchPage(
    ref: Ref,
    pageIndex: number,
    query: string,
    options?: SearchOptions,
    layers?: LayerRenderOptions | null,
  ): SearchHit[] | null
  snapToPagePoints(
    ref: Ref,
    pageIndex: number,
    points: readonly Point[],
    cacheKey: string,
    step: number | null | undefined,
    bounds: EdgeRect | null | undefined,
    maxDistance: number,
    layers?: LayerRenderOptions | null,
  ): Point[]
  findPageCorners(
    ref: Ref,
    pageIndex: number,
    points: readonly Point[],
    cacheKey: string,
    reach: number,
    layers?: LayerRenderOptions | null,
  ): DrawnCorners

  getDocumentBookmarks(ref: Ref): EngineBookmark[]
  applyBookmarksToDocument(ref: Ref, bookmarks: EngineBookmarkInput): void
  getDocumentLayers(ref: Ref): Record<string, EngineLayer> | null
  /** Answers the lasting id in the file for each layer id. */
  applyLayersToDocument(ref: Ref, layers: LayerRenderOptions, keepExcluded?: boolean): Record<string, string>
  hasLayersContent(ref: Ref, layerIds: readonly string[]): boolean

  convertImageToPdf(image: File, options?: { title?: string }): File
  createDocumentFromImageFile(image: File, options?: { title?: string }): File
  createBlankDocument(options?: BlankDocumentOptions): Ref
  createBlankDocumentFile(options: BlankDocumentOptions & { title: string }): File
  createDocumentFromMerge(input: { title: string; files: readonly File[] }): File
  createDocumentFromFlattening(input: FlatteningOptions): File
  createDocumentCompressed(input: CompressOptions): File
  createDocumentWithPageNumbers(input: TitledFile & { params: PageNumberParams }): File
  createDocumentWithHeaderFooter(input: TitledFile & { params: HeaderFooterParams }): File
  createDocumentWithWatermark(input: TitledFile & { params: WatermarkParams }): File
}

/** What the worker asks the page for. */
export interface PdfSdkHost {
  /** The new file of this name is made of a signed one, whose signature doesn't hold for it. */
  onSignatureEnd(title: string): void
  onDownloadProgress(progress: { documentId?: string; progress: number }): void
  onPagePart(partsId: string, part: ImageBitmap): void
  /** How much of a new file is made, from 0 to 1. Of a worker that makes one file at a time, it is clear which. */
  onFileProgress(part: number): void
  /** The document that the page keeps under this key, such as that of a snapshot. Release it afterwards. */
  getDocument(key: string, context: { resourceId: string | null; documentKey: DocumentKey }): EngineDocumentRef
  releaseDocument(key: string): void
  getImageFromResourceReference(reference: ResourceReference): { arrayBuffer: ArrayBuffer; mimeType: string }
}

/** A service as it is written: any method may take its time. */
export type Served<Service> = {
  readonly [Name in keyof Service]: Service[Name] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Result | Promise<Result>
    : never
}
