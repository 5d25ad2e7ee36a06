import { isWebKit } from '../platform/platform'

export interface ImageSize {
  readonly width: number
  readonly height: number
}

export interface LoadImageOptions {
  /** Scales images down that no canvas could hold. */
  downscaleLargeImages?: boolean
  maxDimension?: number
}

export function loadImageElement(url: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image()
    image.addEventListener('load', () => resolve(image))
    image.addEventListener('error', reject)
    image.src = url
  })
}

async function withObjectUrl<Result>(blob: Blob, use: (url: string) => Promise<Result>): Promise<Result> {
  const url = URL.createObjectURL(blob)
  try {
    return await use(url)
  } finally {
    URL.revokeObjectURL(url)
  }
}

export const loadImageFromBlob = (blob: Blob) => withObjectUrl(blob, loadImageElement)

export async function decodeImageUrl(url: string): Promise<HTMLImageElement> {
  const image = new Image()
  image.src = url
  await image.decode()
  return image
}

/** Whole pixels, never larger than before. */
export function fitWithin({ width, height }: ImageSize, max: number): { width: number; height: number } {
  const scale = max / Math.max(width, height)
  return scale < 1 ? { width: Math.floor(width * scale), height: Math.floor(height * scale) } : { width, height }
}

/** A canvas beyond the browser's limit stays empty without a word, so a pixel has to be drawn and read back. */
function isCanvasUsable({ width, height }: ImageSize) {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  try {
    const context = canvas.getContext('2d', { willReadFrequently: true })
    context?.fillRect(width - 1, height - 1, 1, 1)
    return context?.getImageData(width - 1, height - 1, 1, 1).data[3] === 255
  } catch {
    return false
  } finally {
    canvas.width = 0
    canvas.height = 0
  }
}

/** Every browser has room for it. */
const SAFE_CANVAS_DIMENSION = 4096

/** As large as the image, or as a canvas can be. Only large images are tried out, for that takes as long as drawing them. */
export function fitCanvas(image: ImageSize, maxDimension = Number.POSITIVE_INFINITY): ImageSize {
  const isSafe = ({ width, height }: ImageSize) => Math.max(width, height) <= SAFE_CANVAS_DIMENSION
  const sizes = [16384, 11180, 8192, 5792].map((side) => fitWithin(image, Math.min(side, maxDimension)))
  return sizes.find((size) => isSafe(size) || isCanvasUsable(size)) ?? fitWithin(image, SAFE_CANVAS_DIMENSION)
}

/** The image at a size of its own choice, on a canvas. */
export function drawImageAt(image: CanvasImageSource, { width, height }: ImageSize): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')
  if (!context) throw new Error('Failed to get canvas context')
  context.imageSmoothingQuality = 'high'
  context.drawImage(image, 0, 0, width, height)
  return canvas
}

/**
 * One that lives on when the other is closed. WebKit's own copies are empty now and then, for its graphics card is still at
 * work on them: this one is made in memory.
 */
export async function copyBitmap(bitmap: ImageBitmap): Promise<ImageBitmap> {
  if (!isWebKit()) return createImageBitmap(bitmap)
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  canvas.getContext('2d', { willReadFrequently: true })?.drawImage(bitmap, 0, 0)
  return canvas.transferToImageBitmap()
}

export async function loadImage(
  url: string,
  { downscaleLargeImages = false, maxDimension }: LoadImageOptions = {},
): Promise<HTMLImageElement> {
  const image = await loadImageElement(url)
  try {
    await image.decode()
  } catch (error) {
    if (!(error instanceof Error && error.name === 'EncodingError')) throw error
    console.warn('image.decode() failed, continuing without decode:', error)
  }
  if (!downscaleLargeImages) return image
  const size = fitCanvas(image, maxDimension)
  return size.width < image.width ? loadImageElement(drawImageAt(image, size).toDataURL()) : image
}
