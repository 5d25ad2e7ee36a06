import { MemoryError } from '@/core/errors'
import { invertMatrix, transformPoint } from '@/core/geometry/matrices'
import { type EdgeRect, rectFromPoints, rectHeight, rectWidth, transformRect } from '@/core/geometry/rectangles'
import { canvasToBlob, isCanvasReadable } from '@/core/images/canvas-pixels'
import { newId } from '@/core/values/ids'
import { separateBaseLayer } from '@/engine/base-layer'
import { cutOut } from '@/engine/cutting-out'
import type { EngineDocument } from '@/engine/document'
import type { DrawRegion, DrawStyle } from '@/engine/drawing'
import type { PdfDictionary } from '@/engine/objects/values'
import { type EnginePage, hasAnnotationFlag, normalizeRotation, type PageRotation } from '@/engine/page'
import { encodePng } from '@/engine/pictures'
import { applyAnnotationsToEnginePage } from './annotations/applying'
import { getPageDrawings, readPageMeasurementScale, withoutWords } from './annotations/drawing-scales'
import {
  type EngineAnnotationInput,
  type EngineDocumentRef,
  type LayerRenderOptions,
  type PageClip,
  type PageGeometry,
  type PagesData,
  RASTER_ZOOM,
  type RasterizeOptions,
} from './contract'
import { holdDocument } from './documents'
import { drawRegion } from './heavy-pages'
import { isLayerShown } from './layers'
import { annotationNames, pageGeometry } from './pdf-objects'
import { pdfHost } from './request-scope'

type Rotation = number | null | undefined

/** How far a view must be turned beyond the page's own rotation to show the requested one. */
const extraRotation = (page: EnginePage, rotation: Rotation) =>
  normalizeRotation(typeof rotation === 'number' ? rotation - page.rotation : 0)

export const getPageDimensions = (document: EngineDocument, pageIndex: number, rotation?: Rotation): PageGeometry => {
  const page = document.page(pageIndex)
  return pageGeometry(page, extraRotation(page, rotation))
}

export const getAllPagesDimensions = (document: EngineDocument): PageGeometry[] =>
  document.pages.map((page) => pageGeometry(page))

export const getAllPagesData = (document: EngineDocument): PagesData[] =>
  document.pages.map((page, index) => ({
    dimensions: pageGeometry(page),
    calibrations: readPageMeasurementScale(document, index, withoutWords),
    drawings: getPageDrawings(document, index, withoutWords),
  }))

/** The part of the view at zoom 1 that the clip's corners enclose, or all of it. */
function clippedView(page: EnginePage, turn: PageRotation, clip: PageClip): EdgeRect {
  const { width, height, matrix } = page.view(turn)
  const [first, second] = clip.clipBox?.map((corner) => transformPoint(corner, matrix)) ??
    clip.viewClipBox ?? [
      { x: 0, y: 0 },
      { x: width, y: height },
    ]
  return first && second ? rectFromPoints(first, second) : { left: 0, top: 0, right: width, bottom: height }
}

function pageRegion(page: EnginePage, rotation: Rotation, clip: PageClip, zoom: number): DrawRegion {
  const turn = extraRotation(page, rotation)
  const view = clippedView(page, turn, clip)
  return {
    zoom,
    rotation: turn,
    left: view.left * zoom,
    top: view.top * zoom,
    width: Math.max(1, Math.trunc(rectWidth(view) * zoom)),
    height: Math.max(1, Math.trunc(rectHeight(view) * zoom)),
  }
}

function fittingScale(page: EnginePage, { maxWidth = Infinity, maxHeight = Infinity }: RasterizeOptions): number {
  const { width, height } = page.view()
  const scale = Math.min(maxWidth / width, maxHeight / height)
  return Number.isFinite(scale) ? scale : 1
}

// ---- what is drawn ----

/** The page as it is to be drawn. With faded layers it is mixed from two drawings, without and with them. */
interface Scene {
  readonly page: EnginePage
  readonly withoutFaded?: EnginePage
  readonly opacity: number
  readonly withoutAnnotations?: boolean
}

/** Nothing has been moved, hidden, added or removed: the file's own annotations can be drawn as they are. */
function isAsInFile(document: EngineDocument, page: EnginePage, records: readonly EngineAnnotationInput[]): boolean {
  const { annotations } = page
  const names = annotationNames(document.id, page)
  return (
    annotations.length === records.length &&
    records.every((record, index) => {
      const annotation = annotations[index]
      return (
        annotation !== undefined &&
        record.type === 'documentReference' &&
        record.referenceId === names[index] &&
        !record.isFlattened &&
        !record.matrix[4] &&
        !record.matrix[5] &&
        (record.isHidden === true) === hasAnnotationFlag(annotation, 'hidden')
      )
    })
  )
}

/** Sets the layers of a page's copy. The second pass also hides what is to be faded. */
function applyLayerVisibility(document: EngineDocument, layers: LayerRenderOptions, hideFaded: boolean) {
  const { general } = layers.dict
  const states = new Map(Object.values(layers.dict).map((state) => [state.referenceId, state]))
  for (const group of document.layers.groups) {
    const state = group.id ? states.get(group.id) : undefined
    const visible = isLayerShown(state, general) && !(hideFaded && state?.isUnfocused)
    if (state || !visible) group.isVisible = visible
  }
  if (general?.isHidden || (hideFaded && general?.isUnfocused)) {
    for (const page of document.pages) {
      separateBaseLayer(page).isVisible = false
    }
  }
  // The drawing ignores layers of annotations.
  const hidden = new Set(document.layers.groups.filter((group) => !group.isVisible).map((group) => group.dictionary))
  for (const page of document.pages) {
    const annotations = page.annotations
    const shown = annotations.filter((annotation) => {
      const layer = annotation.dictionary('OC')
      return !layer || !hidden.has(layer)
    })
    if (shown.length < annotations.length) page.annotations = shown
  }
}

/** Whether the page must be drawn otherwise than the file itself has it. */
function needsTreatment({ layers }: EngineDocument, page: EnginePage, { dict }: LayerRenderOptions): boolean {
  const states = Object.values(dict)
  if (states.some((state) => state.isUnfocused || state.isDeleted || state.isContentDeleted)) return true
  const groups = new Map(layers.groups.map(({ id, dictionary }) => [id, dictionary]))
  const { switchedOff } = layers
  const hidden = new Set<PdfDictionary>()
  for (const { isHidden = false, referenceId } of states) {
    const group = referenceId ? groups.get(referenceId) : undefined
    if (isHidden !== (group !== undefined && switchedOff.has(group))) return true
    if (group && isHidden) hidden.add(group)
  }
  // The drawing ignores layers of annotations.
  return hidden.size > 0 && page.annotations.some((annotation) => hidden.has(annotation.dictionary('OC') ?? annotation))
}

interface Prepared {
  readonly key: string
  readonly scene: Scene
}

/** The page in view is drawn several times in a row, small, large and in part. */
const MAX_PREPARED = 3
const prepared = new WeakMap<EngineDocument, Prepared[]>()

const closeScene = ({ page, withoutFaded }: Scene) => {
  page.document.close()
  withoutFaded?.document.close()
}

/** To be called when the document is closed. */
export function dropPreparedScenes(document: EngineDocument) {
  for (const { scene } of prepared.get(document) ?? []) closeScene(scene)
  prepared.delete(document)
}

async function prepareScene(document: EngineDocument, page: EnginePage, options: RasterizeOptions): Promise<Scene> {
  const layers = options.layers && needsTreatment(document, page, options.layers) ? options.layers : null
  const isBaseHidden = layers?.dict.general?.isHidden === true
  const records = options.annotations ?? (isBaseHidden ? [] : null)
  const isPlain = !records || isAsInFile(document, page, records)
  // Without the page's own layer, nothing is drawn but what is listed.
  const includeReferenceAnnotations = options.includeReferenceAnnotations === true && !isBaseHidden
  if (!layers && isPlain) return { page, opacity: 1 }
  if (!layers && records?.length === 0) return { page, opacity: 1, withoutAnnotations: true }

  const { objectNumber } = page.dictionary
  const key = JSON.stringify([objectNumber, document.objects.revision, records, includeReferenceAnnotations, layers])
  const known = prepared.get(document) ?? []
  const found = known.find((entry) => entry.key === key)
  if (found) return found.scene

  const copy = await document.extractPage(page)
  try {
    const annotationOptions = {
      hideAnnotationsOfHiddenLayers: true,
      withFlattening: false,
      includeReferenceAnnotations,
    }
    // Names derived from the page's place must be those of the original.
    const names = annotationNames(document.id, page)
    for (const [index, annotation] of copy.page(0).annotations.entries()) annotation.set('NM', names[index])
    if (!isPlain) await applyAnnotationsToEnginePage(document.id, copy.page(0), records, layers, annotationOptions)
    let withoutFaded: EnginePage | undefined
    if (layers && Object.values(layers.dict).some((state) => state.isUnfocused)) {
      const twin = await copy.clone()
      applyLayerVisibility(twin, layers, true)
      withoutFaded = twin.page(0)
    }
    if (layers) applyLayerVisibility(copy, layers, false)
    const scene: Scene = {
      page: copy.page(0),
      opacity: layers?.focusOpacity ?? 1,
      ...(withoutFaded && { withoutFaded }),
    }
    const kept = [{ key, scene }, ...known]
    for (const dropped of kept.splice(MAX_PREPARED)) closeScene(dropped.scene)
    prepared.set(document, kept)
    return scene
  } catch (error) {
    copy.close()
    throw error
  }
}

/** As `drawRegion` answers: the result may still be on its way. */
async function drawScene<T>(
  scene: Scene,
  region: DrawRegion,
  style: DrawStyle,
  use: (pixels: Uint8ClampedArray<ArrayBuffer>) => T,
  onPart?: (pixels: Uint8ClampedArray<ArrayBuffer>) => void,
): Promise<{ readonly result: T | Promise<T> }> {
  const { page, withoutFaded, opacity, withoutAnnotations = false } = scene
  const own = { ...style, withoutAnnotations }
  if (!withoutFaded || opacity === 1) return drawRegion(page, region, own, use, onPart)
  const { result } = await drawRegion(withoutFaded, region, own, (pixels) => pixels.slice())
  const without = await result
  return drawRegion(page, region, own, (pixels) => {
    if (style.transparent) mixTransparent(without, pixels, opacity)
    else for (let i = 0; i < pixels.length; i++) pixels[i] = mix(without[i], pixels[i], opacity)
    return use(pixels)
  })
}

const mix = (a = 0, b = 0, opacity: number) => a + (b - a) * opacity

/** Colours count as much as they cover. */
function mixTransparent(without: Uint8ClampedArray, pixels: Uint8ClampedArray, opacity: number) {
  for (let i = 0; i < pixels.length; i += 4) {
    const a = (without[i + 3] ?? 0) * (1 - opacity)
    const b = (pixels[i + 3] ?? 0) * opacity
    const alpha = a + b
    if (!alpha) continue
    for (let part = i; part < i + 3; part++) {
      pixels[part] = ((without[part] ?? 0) * a + (pixels[part] ?? 0) * b) / alpha
    }
    pixels[i + 3] = alpha
  }
}

async function prepareDrawing(
  document: EngineDocument,
  pageIndex: number,
  rotation: Rotation,
  options: RasterizeOptions,
): Promise<{ scene: Scene; region: DrawRegion; style: DrawStyle }> {
  const page = document.page(pageIndex)
  const zoom = (options.scale || fittingScale(page, options)) * RASTER_ZOOM
  const region = pageRegion(page, rotation, options, zoom)
  const style: DrawStyle = {
    transparent: options.noBackground === true,
    contentColor: options.contentColor ?? null,
    strokeScale: options.strokeThicknessScale || 1,
    thinStrokes: options.strokeIgnoreWeight === true,
  }
  if (options.noRevert) {
    const { annotations, layers } = options
    await applyAnnotationsToEnginePage(document.id, page, annotations, layers, { hideAnnotationsOfHiddenLayers: true })
    return { scene: await prepareScene(document, page, { layers: layers ?? null }), region, style }
  }
  return { scene: await prepareScene(document, page, options), region, style }
}

// ---- pictures ----

/** The header of a BMP file whose rows run from top to bottom. */
export function writeBmp(width: number, height: number, bitsPerPixel = 32): Uint8Array<ArrayBuffer> {
  const header = new Uint8Array(54)
  const view = new DataView(header.buffer)
  const size = Math.floor((bitsPerPixel * width + 31) / 32) * 4 * height
  header.set([0x42, 0x4d])
  view.setUint32(2, size + 54, true)
  view.setUint32(10, 54, true)
  view.setUint32(14, 40, true)
  view.setUint32(18, width, true)
  view.setInt32(22, -height, true)
  view.setUint16(26, 1, true)
  view.setUint16(28, bitsPerPixel, true)
  view.setUint32(34, size, true)
  view.setUint32(38, 2835, true)
  view.setUint32(42, 2835, true)
  return header
}

/** Three bytes a pixel, blue first, each row filled up to a multiple of four. */
function toBmpRows(pixels: Uint8ClampedArray, width: number, height: number): Uint8Array<ArrayBuffer> {
  const rowLength = Math.ceil((width * 3) / 4) * 4
  const rows = new Uint8Array(rowLength * height)
  for (let y = 0, from = 0; y < height; y++) {
    for (let to = y * rowLength; to < y * rowLength + width * 3; to += 3, from += 4) {
      rows[to] = pixels[from + 2] ?? 0
      rows[to + 1] = pixels[from + 1] ?? 0
      rows[to + 2] = pixels[from] ?? 0
    }
  }
  return rows
}

function partSender({ partsId }: RasterizeOptions, { width, height }: DrawRegion) {
  if (!partsId) return undefined
  return async (pixels: Uint8ClampedArray<ArrayBuffer>) => {
    const part = await createImageBitmap(new ImageData(pixels, width, height))
    // Nobody may be waiting any more.
    pdfHost.onPagePart.withOptions([partsId, part], [part]).catch(() => undefined)
  }
}

export async function rasterizePage(
  document: EngineDocument,
  pageIndex: number,
  rotation: Rotation,
  options: RasterizeOptions,
): Promise<Blob> {
  const { scene, region, style } = await prepareDrawing(document, pageIndex, rotation, options)
  const { width, height } = region
  const onPart = partSender(options, region)
  if (!style.transparent) {
    const { result } = await drawScene(scene, region, style, (pixels) => toBmpRows(pixels, width, height), onPart)
    return new Blob([writeBmp(width, height, 24), await result], { type: 'image/bmp' })
  }
  if (!isCanvasReadable()) {
    const { result } = await drawScene(scene, region, style, (pixels) => encodePng(pixels, width, height), onPart)
    return new Blob([await result], { type: 'image/png' })
  }
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')
  if (!context) throw rasterError(width, height)
  const draw = (pixels: Uint8ClampedArray<ArrayBuffer>) =>
    context.putImageData(new ImageData(pixels, width, height), 0, 0)
  await (await drawScene(scene, region, style, draw, onPart)).result
  return canvasToBlob(canvas, 'image/webp')
}

/** Several times faster to show than a file. The bitmap is to be closed by whoever gets it. */
export async function drawPage(
  document: EngineDocument,
  pageIndex: number,
  rotation: Rotation,
  options: RasterizeOptions,
): Promise<{ readonly result: Promise<ImageBitmap> }> {
  const { scene, region, style } = await prepareDrawing(document, pageIndex, rotation, options)
  // Without transparency, there is nothing to multiply: the pixels are only copied, as soon as the bitmap is asked for.
  const asTheyAre = { premultiplyAlpha: 'none', colorSpaceConversion: 'none' } as const
  const toBitmap = (pixels: Uint8ClampedArray<ArrayBuffer>) =>
    createImageBitmap(new ImageData(pixels, region.width, region.height), style.transparent ? {} : asTheyAre)
  const { result } = await drawScene(scene, region, style, toBitmap, partSender(options, region))
  return { result: Promise.resolve(result) }
}

const rasterError = (width: number, height: number) =>
  new MemoryError('MEMORY_OPERATION_OUT_OF_MEMORY', 'Failed to create raster image bitmap').withData({ width, height })

/** A region of a page as a document of its own, exactly as large as the region. */
export async function snapshotPage(
  document: EngineDocument,
  pageIndex: number,
  rotation: Rotation,
  clip: PageClip,
): Promise<EngineDocumentRef> {
  const page = document.page(pageIndex)
  const turn = extraRotation(page, rotation)
  const toPage = invertMatrix(page.view(turn).matrix)
  const { left, top: bottom, right, bottom: top } = transformRect(clippedView(page, turn, clip), toPage)
  const snapshot = await cutOut(page, { left, top, right, bottom })
  snapshot.page(0).rotation = page.rotation + turn
  snapshot.layers.giveIds(newId())
  return { ...holdDocument(snapshot), snapshot: true }
}
