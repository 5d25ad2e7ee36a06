import { once } from '../async/calls'
import { BadInputError, errorCauseChain, PreconditionError, UnexpectedError } from '../errors'

const SIDE = 4
const DRAWN = [60, 120, 180, 255]
/** A milder protection changes a few points by so little that nobody sees it. */
const UNSEEN = 8

function readsWhatWasDrawn(): boolean {
  const context = new OffscreenCanvas(SIDE, SIDE).getContext('2d', { willReadFrequently: true })
  if (!context) return false
  context.fillStyle = `rgb(${DRAWN.slice(0, 3)})`
  context.fillRect(0, 0, SIDE, SIDE)
  const { data } = context.getImageData(0, 0, SIDE, SIDE)
  return data.every((value, index) => Math.abs(value - (DRAWN[index % 4] ?? 0)) <= UNSEEN)
}

/** Firefox can be set to give pages noise in place of what they have drawn, so that nobody is recognised by it. */
export const isCanvasReadable = once(readsWhatWasDrawn) as () => boolean

const UNREADABLE = 'CANVAS_UNREADABLE'

/** Noise would be kept as somebody's picture, or written into a PDF. */
function assertReadable(): void {
  if (isCanvasReadable()) return
  throw new PreconditionError(
    UNREADABLE,
    'This needs another browser, or a Firefox without its setting "privacy.resistFingerprinting": that hides pictures from pages.',
  )
}

/** What to tell the user if a failure comes of that, also in a worker */
export const unreadableCanvasReason = (failure: unknown): string | undefined =>
  [...errorCauseChain(failure)].find((cause) => Reflect.get(cause, 'uniqueCode') === UNREADABLE)?.message

/** All that stands on a canvas */
export function readPixels(context: OffscreenCanvasRenderingContext2D): ImageData {
  assertReadable()
  return context.getImageData(0, 0, context.canvas.width, context.canvas.height)
}

function assertNotEmpty({ width, height }: { width: number; height: number }) {
  if (width > 0 && height > 0) return
  throw new BadInputError('BAD_INPUT_CANVAS_DIMENSIONS', 'Canvas dimensions must be greater than 0').withData({
    width,
    height,
  })
}

/** A canvas element, of which workers know nothing */
interface CanvasElement {
  readonly width: number
  readonly height: number
  toBlob(use: (blob: Blob | null) => void, type: string, quality?: number): void
}

/** A canvas as a file. A browser that can't write the type answers with a PNG. */
export async function canvasToBlob(
  canvas: CanvasElement | OffscreenCanvas,
  type: string,
  quality?: number,
): Promise<Blob> {
  assertNotEmpty(canvas)
  assertReadable()
  if (canvas instanceof OffscreenCanvas)
    return canvas.convertToBlob({ type, ...(quality !== undefined && { quality }) })
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, quality))
  if (!blob) throw new UnexpectedError('Failed to create image blob')
  return blob
}
