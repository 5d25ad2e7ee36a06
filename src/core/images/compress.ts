import { clamp } from '../values/numbers'
import { canvasToBlob, isCanvasReadable } from './canvas-pixels'
import { drawImageAt, fitCanvas, fitWithin, loadImageFromBlob } from './load'

/** They know no quality: only fewer pixels make them smaller. */
const LOSSLESS_IMAGE_TYPES: readonly string[] = ['image/png', 'image/apng', 'image/gif', 'image/bmp']

/** Beyond 1, images would be enlarged past their own size, and encoders ignore such a quality. */
const MIN_FACTOR = 0.01

/**
 * Looks for the factor whose result comes closest below the limit. Sizes grow roughly with the factor, so each step goes
 * part of the way to where the size would fit if they did so exactly.
 */
export async function searchCompression(
  maxBytes: number,
  minSteps: number,
  maxSteps: number,
  transform: (factor: number) => Promise<Blob>,
): Promise<Blob> {
  let factor = 0.5
  let best: Blob | undefined
  let fitted = false
  for (let i = 0; i < maxSteps && !(i >= minSteps && fitted); i++) {
    const result = await transform(factor)
    const fits = result.size <= maxBytes
    if (!best || (fitted ? fits && result.size > best.size : result.size < best.size)) best = result
    fitted = fits
    const step = (factor * maxBytes) / Math.max(result.size, 1) - factor
    factor = clamp(factor + step * (fits ? 0.5 : 0.5 + (0.5 * i) / maxSteps), MIN_FACTOR, 1)
  }
  if (!best) throw new Error('Failed to transform image to under maxBytes. This should never happen.')
  if (best.size > maxBytes) {
    const [size, limit] = [best.size / 1024, maxBytes / 1024]
    console.warn(
      `compression: Failed to compress image (${size}kB) to under maxBytes (${limit}kB). Returning best result.`,
    )
  }
  return best
}

export interface CompressionOptions {
  maxBytes: number
  minSteps?: number
  maxSteps?: number
  type?: string
  maxDimension?: number
}

/** A file below the limit comes back as it is. */
export async function compressImage<F extends Blob>(
  file: F,
  { maxBytes, minSteps = 7, maxSteps = 12, type = file.type, maxDimension = 4096 }: CompressionOptions,
): Promise<F | Blob> {
  if (file.size < maxBytes) return file
  const image = await loadImageFromBlob(file)
  const size = fitWithin(image, maxDimension)
  if (LOSSLESS_IMAGE_TYPES.includes(type)) {
    return searchCompression(maxBytes, minSteps, maxSteps, (factor) => {
      const width = Math.max(1, Math.floor(size.width * factor))
      const height = Math.max(1, Math.floor(size.height * factor))
      return canvasToBlob(drawImageAt(image, { width, height }), type, 1)
    })
  }
  const canvas = drawImageAt(image, size)
  return searchCompression(maxBytes, minSteps, maxSteps, (quality) => canvasToBlob(canvas, type, quality))
}

/** Writes a photo anew at this quality, from 0 to 1, if that is possible and makes it smaller. */
export async function recompressPhoto(file: Blob, quality: number): Promise<Blob> {
  if (LOSSLESS_IMAGE_TYPES.includes(file.type) || !isCanvasReadable()) return file
  const image = await loadImageFromBlob(file)
  const smaller = await canvasToBlob(drawImageAt(image, fitCanvas(image)), file.type, quality)
  return smaller.size < file.size ? smaller : file
}
