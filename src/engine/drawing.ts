import { MemoryError } from '@/core/errors'
import { type MissingFonts, withFallbackFonts } from './fallback-fonts'
import { guardPdfium, type Pdfium } from './loader'
import type { EnginePage, PageRotation } from './page'
import type { OpenPage, PageSource, PdfiumCopy } from './pdfium-copy'
import { needsRareLetters } from './rare-letters'

/** Part of a page's view to draw, in pixels. */
export interface DrawRegion {
  /** Pixels a point. */
  readonly zoom: number
  /** Turns the view further than the page's own rotation. */
  readonly rotation: PageRotation
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
}

export interface DrawStyle {
  /** Without it the background is white. */
  readonly transparent?: boolean
  /** "#rrggbb" for every line and letter. */
  readonly contentColor?: string | null
  readonly strokeScale?: number
  /** Draws every line as thin as the screen allows. */
  readonly thinStrokes?: boolean
  readonly withoutAnnotations?: boolean
  /** How long it may take, in milliseconds, before it ends with a `PageTimeError`. */
  readonly patience?: number
}

const WITH_ANNOTATIONS = 1
const RED_FIRST = 16

const PATH = 2
const TEXT = 1
const FORM = 5

/** Calls back for every drawn thing of a page, also inside forms. */
function eachObject({ call }: Pdfium, page: number, visit: (object: number, kind: number) => void) {
  const walk = (count: number, get: (index: number) => number, depth: number) => {
    for (let index = 0; index < count; index++) {
      const object = get(index)
      if (!object) continue
      const kind = call.FPDFPageObj_GetType?.(object) ?? 0
      if (kind !== FORM) visit(object, kind)
      else if (depth < 20) {
        const inner = call.FPDFFormObj_CountObjects?.(object) ?? 0
        walk(inner, (place) => call.FPDFFormObj_GetObject?.(object, place) ?? 0, depth + 1)
      }
    }
  }
  walk(call.FPDFPage_CountObjects?.(page) ?? 0, (index) => call.FPDFPage_GetObject?.(page, index) ?? 0, 0)
}

/** Changes the parsed page only: nothing of it is written into the document. */
function restyle(page: OpenPage, pdfium: Pdfium, { contentColor, strokeScale, thinStrokes }: DrawStyle) {
  const { call } = pdfium
  const [red = 0, green = 0, blue = 0] = (contentColor?.match(/[0-9a-f]{2}/gi) ?? []).map((pair) =>
    Number.parseInt(pair, 16),
  )
  pdfium.withMemory(16, (memory) => {
    const alphaOf = (read: ((...args: number[]) => number) | undefined, object: number) =>
      read?.(object, memory, memory + 4, memory + 8, memory + 12) ? (pdfium.integers(memory, 4)[3] ?? 255) : 255
    eachObject(pdfium, page.handle, (object, kind) => {
      if (kind !== PATH && kind !== TEXT) return
      if (contentColor) {
        call.FPDFPageObj_SetFillColor?.(object, red, green, blue, alphaOf(call.FPDFPageObj_GetFillColor, object))
        call.FPDFPageObj_SetStrokeColor?.(object, red, green, blue, alphaOf(call.FPDFPageObj_GetStrokeColor, object))
      }
      if (kind !== PATH) return
      if (thinStrokes) call.FPDFPageObj_SetStrokeWidth?.(object, 0)
      else if (strokeScale && strokeScale !== 1 && call.FPDFPageObj_GetStrokeWidth?.(object, memory)) {
        call.FPDFPageObj_SetStrokeWidth?.(object, (pdfium.floats(memory, 1)[0] ?? 0) * strokeScale)
      }
    })
  })
}

function variantOf(style: DrawStyle) {
  const { contentColor, strokeScale = 1, thinStrokes = false } = style
  if (!contentColor && strokeScale === 1 && !thinStrokes) return undefined
  return {
    key: `${contentColor ?? ''} ${strokeScale} ${thinStrokes}`,
    prepare: (page: OpenPage, pdfium: Pdfium) => restyle(page, pdfium, style),
  }
}

/**
 * Also for opaque pages: without alpha, PDFium draws everything beneath a highlight or another blended thing once more
 * for each of them, and takes minutes for a hundred.
 */
const WITH_ALPHA = 4

const hasManyAnnotations = ({ handle }: Pick<OpenPage, 'handle'>, { api }: Pdfium) =>
  api.FPDFPage_GetAnnotCount(handle) > MANY_ANNOTATIONS

function putOnPaper(pixels: Uint8ClampedArray) {
  for (let at = 0; at < pixels.length; at += 4) {
    const alpha = pixels[at + 3] ?? 0
    if (alpha === 255) continue
    for (let part = at; part < at + 3; part++) pixels[part] = 255 + (((pixels[part] ?? 0) - 255) * alpha) / 255
    pixels[at + 3] = 255
  }
}

type UsePixels<T> = (pixels: Uint8ClampedArray<ArrayBuffer>) => T

/** Pages with more are shown first, and their annotations follow. */
const MANY_ANNOTATIONS = 5000

/** How often somebody who waits sees what stands so far. */
const PART_EVERY_MS = 1500

function drawOpenPage<T>(
  open: OpenPage,
  pdfium: Pdfium,
  region: DrawRegion,
  style: DrawStyle,
  use: UsePixels<T>,
  onPart?: UsePixels<void>,
): T {
  const { api } = pdfium
  const { width, height } = region
  const size = width * height * 4
  let buffer: number
  try {
    buffer = pdfium.allocate(size)
  } catch (error) {
    throw new MemoryError('MEMORY_OPERATION_OUT_OF_MEMORY', 'Failed to create raster image bitmap')
      .withData({ width, height })
      .withCause(error)
  }
  try {
    const bitmap = api.FPDFBitmap_CreateEx(width, height, WITH_ALPHA, buffer, width * 4)
    // Colours that a page mixes with its ground must not meet the white of the paper, which comes last.
    const isPaperLast = !style.transparent && api.FPDFPage_HasTransparency(open.handle)
    const drawWith = (own: DrawStyle) => {
      if (!own.withoutAnnotations) open.settleAnnotations()
      api.FPDFBitmap_FillRect(bitmap, 0, 0, width, height, style.transparent || isPaperLast ? 0 : 0xffffffff)
      drawInto(pdfium, open, bitmap, region, own)
    }
    const showPart = () => {
      const part = new Uint8ClampedArray(pdfium.bytes.buffer, buffer, size).slice()
      if (isPaperLast) putOnPaper(part)
      onPart?.(part)
    }
    const draw = () => {
      if (onPart && !style.withoutAnnotations && hasManyAnnotations(open, pdfium)) {
        drawWith({ ...style, withoutAnnotations: true })
        showPart()
      }
      drawWith(style)
    }
    pdfium.within(style.patience ?? 10_000, () => (onPart ? pdfium.watched(PART_EVERY_MS, showPart, draw) : draw()))
    api.FPDFBitmap_Destroy(bitmap)
    const pixels = new Uint8ClampedArray(pdfium.bytes.buffer, buffer, size)
    if (isPaperLast) putOnPaper(pixels)
    return use(pixels)
  } finally {
    pdfium.free(buffer)
  }
}

/**
 * Draws a region and lends its pixels: red, green, blue and alpha, colours not premultiplied. They lie in
 * PDFium's memory, so use or copy them before anything else is drawn.
 */
export const drawPageRegion = <T>(page: EnginePage, region: DrawRegion, style: DrawStyle, use: UsePixels<T>): T =>
  page.document.readPage(page, (open, pdfium) => drawOpenPage(open, pdfium, region, style, use), variantOf(style))

/** A page for another worker, which has no objects to find out from what fonts it wants. */
export interface PaintedPage extends PageSource {
  readonly hasRareLetters: boolean
}

/** Where another worker can read the page from, and of how many pieces it is made. */
export const readPageSource = (
  page: EnginePage,
): PaintedPage & {
  readonly objectCount: number
  readonly hasManyAnnotations: boolean
  readonly missingFonts: MissingFonts
} =>
  page.document.readPage(page, ({ handle, source, missingFonts }, pdfium) => ({
    ...source,
    missingFonts,
    objectCount: pdfium.api.FPDFPage_CountObjects(handle),
    hasManyAnnotations: hasManyAnnotations({ handle }, pdfium),
    // Only asked for when the page is really sent.
    get hasRareLetters() {
      return needsRareLetters(page)
    },
  }))

/** The same drawing in another worker, which has nothing but the file. */
export const drawCopiedPage = (
  copy: PdfiumCopy,
  { objectNumber, hasRareLetters }: Pick<PaintedPage, 'objectNumber' | 'hasRareLetters'>,
  region: DrawRegion,
  style: DrawStyle,
  onPart: UsePixels<void>,
): Uint8ClampedArray<ArrayBuffer> => {
  const draw = () =>
    guardPdfium((pdfium) => {
      const variant = variantOf(style)
      const open = copy.page(objectNumber, variant?.key, (fresh) => variant?.prepare(fresh, pdfium))
      return drawOpenPage(open, pdfium, region, style, (pixels) => pixels.slice(), onPart)
    })
  return withFallbackFonts({ needsRareLetters: () => hasRareLetters, missing: copy.missingFonts }, draw)
}

function drawInto(pdfium: Pdfium, open: OpenPage, bitmap: number, region: DrawRegion, style: DrawStyle) {
  const { api } = pdfium
  const { zoom, rotation, left, top, width, height } = region
  const viewWidth = api.FPDF_GetPageWidthF(open.handle) * zoom
  const viewHeight = api.FPDF_GetPageHeightF(open.handle) * zoom
  // From the upright view into the turned one, then to the region's corner.
  const matrix = {
    0: [zoom, 0, 0, zoom, 0, 0],
    90: [0, zoom, -zoom, 0, viewHeight, 0],
    180: [-zoom, 0, 0, -zoom, viewWidth, viewHeight],
    270: [0, -zoom, zoom, 0, 0, viewWidth],
  }[rotation]
  const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = matrix
  const flags = (style.withoutAnnotations ? 0 : WITH_ANNOTATIONS) | RED_FIRST
  pdfium.withMemory(40, (memory) => {
    pdfium.floats(memory, 6).set([a, b, c, d, e - left, f - top])
    pdfium.floats(memory + 24, 4).set([0, 0, width, height])
    api.FPDF_RenderPageBitmapWithMatrix(bitmap, open.handle, memory, memory + 24, flags)
  })
  if (!style.withoutAnnotations) {
    const isTurned = rotation % 180 !== 0
    const fullWidth = Math.round(isTurned ? viewHeight : viewWidth)
    const fullHeight = Math.round(isTurned ? viewWidth : viewHeight)
    const turns = rotation / 90
    api.FPDF_FFLDraw(open.form, bitmap, open.handle, -left, -top, fullWidth, fullHeight, turns, flags)
  }
}
