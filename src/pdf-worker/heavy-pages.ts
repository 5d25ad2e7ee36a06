import { LimitReachedError } from '@/core/errors'
import {
  type DrawRegion,
  type DrawStyle,
  drawCopiedPage,
  drawPageRegion,
  type PaintedPage,
  readPageSource,
} from '@/engine/drawing'
import { PageTimeError } from '@/engine/errors'
import { loadPdfEngine } from '@/engine/loader'
import type { EnginePage } from '@/engine/page'
import { PdfiumCopy } from '@/engine/pdfium-copy'
import { idlePainters, nextPainter, type Painter, paint } from './painters'

/** Below this, a page is drawn alone before others have even read it. */
const MANY_OBJECTS = 8000
/** Each painter gets a copy of the file. */
const MAX_FILE_BYTES = 48 * 1024 * 1024
/** Other requests wait as long. */
const HERE = { patience: 3000 }

type Pixels = Uint8ClampedArray<ArrayBuffer>

/** What came of a page that took long: to draw as much of it again isn't tried here, or not at all. */
interface SlowPage {
  readonly size: number
  readonly failure?: LimitReachedError
}

const slowPages = new WeakMap<EnginePage, SlowPage>()

/**
 * Draws a region of a page and lends its pixels. The result may still be on its way when the document is free for other
 * requests: what takes long is drawn by other workers. Until then, copies of what stands so far may come.
 */
export async function drawRegion<T>(
  page: EnginePage,
  region: DrawRegion,
  style: DrawStyle,
  use: (pixels: Pixels) => T,
  onPart: (pixels: Pixels) => void = () => undefined,
): Promise<{ readonly result: T | Promise<T> }> {
  const size = region.width * region.height
  const rememberFailure = (failure: unknown): never => {
    if (failure instanceof LimitReachedError) slowPages.set(page, { size, failure })
    throw failure
  }
  const slow = slowPages.get(page)
  const isSlow = slow !== undefined && size >= slow.size
  if (isSlow && slow.failure) throw slow.failure

  const source = readPageSource(page)
  const drawThere = () => drawElsewhere(source, region, style, onPart).catch(rememberFailure)
  const areManyDrawn = source.hasManyAnnotations && !style.withoutAnnotations
  if (isSlow || areManyDrawn) return { result: drawThere().then(use) }
  const { missingFonts } = source
  const deliver = (pixels: Pixels) => (missingFonts.areAny ? waitForFonts(pixels.slice()) : use(pixels))
  async function waitForFonts(drawn: Pixels): Promise<T> {
    onPart(drawn)
    return use((await missingFonts.fetch()) ? await drawAgain() : drawn)
  }
  /** By now the document may be changed or closed, but not what the page was read from. */
  async function drawAgain(): Promise<Pixels> {
    await loadPdfEngine()
    const copy = PdfiumCopy.open(...source.parts)
    try {
      return drawCopiedPage(copy, source, region, { ...style, ...HERE }, onPart)
    } catch (failure) {
      if (!(failure instanceof PageTimeError)) throw failure
    } finally {
      copy.close()
    }
    return drawThere()
  }
  const painters = isWorthSharing(source) ? idlePainters() : []
  if (painters.length) {
    const picture = await drawTogether(page, source, region, style, painters, onPart)
    return { result: picture.pixels.then(deliver, rememberFailure) }
  }
  try {
    return { result: drawPageRegion(page, region, { ...style, ...HERE }, deliver) }
  } catch (failure) {
    if (!(failure instanceof PageTimeError)) return rememberFailure(failure)
    slowPages.set(page, { size })
    // The engine has ended with the drawing, and others need it.
    await loadPdfEngine()
    return { result: drawThere().then(use) }
  }
}

const drawElsewhere = async (...what: [PaintedPage, DrawRegion, DrawStyle, (part: Pixels) => void]): Promise<Pixels> =>
  paint(await nextPainter(), ...what)

const isWorthSharing = ({ objectCount, parts }: ReturnType<typeof readPageSource>) =>
  objectCount >= MANY_OBJECTS && parts.reduce((sum, part) => sum + part.length, 0) <= MAX_FILE_BYTES

/** Plans are made of a hundred thousand lines: several workers draw a strip each. */
async function drawTogether(
  page: EnginePage,
  source: PaintedPage,
  region: DrawRegion,
  style: DrawStyle,
  painters: readonly Painter[],
  onPart: (pixels: Pixels) => void,
): Promise<{ readonly pixels: Promise<Pixels> }> {
  const { width, height, top } = region
  const picture: Pixels = new Uint8ClampedArray(width * height * 4)
  const rows = Math.ceil(height / (painters.length + 1))
  const stripAt = (first: number) => ({ ...region, top: top + first, height: Math.min(rows, height - first) })
  const put = (first: number) => (pixels: Pixels) => picture.set(pixels, first * width * 4)
  const showPart = (first: number) => (pixels: Pixels) => {
    put(first)(pixels)
    onPart(picture.slice())
  }

  async function drawHere(first: number) {
    try {
      drawPageRegion(page, stripAt(first), { ...style, ...HERE }, put(first))
    } catch (failure) {
      if (!(failure instanceof PageTimeError)) throw failure
      put(first)(await drawElsewhere(source, stripAt(first), style, showPart(first)))
    }
  }

  const strips = painters.map(async (painter, index) => {
    const first = (index + 1) * rows
    if (first >= height) return
    try {
      put(first)(await paint(painter, source, stripAt(first), style, showPart(first)))
    } catch (failure) {
      if (failure instanceof LimitReachedError) throw failure
      console.warn('A strip of a page is drawn without help', failure)
      await drawHere(first)
    }
  })
  // Requests leave only while this worker isn't busy itself.
  await Promise.all(painters.map(({ client }) => client.load()))
  strips.push(drawHere(0))
  return { pixels: Promise.all(strips).then(() => picture) }
}
