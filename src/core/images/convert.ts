import { BadInputError, UnexpectedError } from '../errors'
import { utf8ToBase64 } from '../values/base64'
import { decodeGifFrames, decodeTiff } from './decode'
import { type LoadImageOptions, loadImage } from './load'

export type DecodedImage = HTMLImageElement | ImageBitmap

export interface PageCanvas {
  canvas: HTMLCanvasElement
  ctx: CanvasRenderingContext2D
}

export function imageToCanvas(image: DecodedImage): PageCanvas {
  const canvas = document.createElement('canvas')
  canvas.width = image.width
  canvas.height = image.height
  const ctx = canvas.getContext('2d')
  if (!ctx) throw new Error('Failed to get canvas context')
  ctx.drawImage(image, 0, 0)
  return { canvas, ctx }
}

function assertNotEmpty({ width, height }: { width: number; height: number }) {
  if (width > 0 && height > 0) return
  throw new BadInputError('BAD_INPUT_CANVAS_DIMENSIONS', 'Canvas dimensions must be greater than 0').withData({
    width,
    height,
  })
}

/** A browser that can't write the type answers with a PNG. */
export async function canvasToBlob(canvas: HTMLCanvasElement, type: string, quality?: number): Promise<Blob> {
  assertNotEmpty(canvas)
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, quality))
  if (!blob) throw new UnexpectedError('Failed to create image blob')
  return blob
}

export async function imageToBlob(image: DecodedImage, type: string): Promise<Blob> {
  assertNotEmpty(image)
  if (typeof OffscreenCanvas === 'function') {
    const canvas = new OffscreenCanvas(image.width, image.height)
    const context = canvas.getContext('2d')
    if (!context) throw new Error('Failed to get canvas context')
    context.imageSmoothingEnabled = false
    context.drawImage(image, 0, 0)
    return canvas.convertToBlob({ type })
  }
  if (typeof document === 'undefined') throw new UnexpectedError('No canvas implementation available to convert image')
  return canvasToBlob(imageToCanvas(image).canvas, type)
}

const urlToImageBlob = async (url: string, type: string, options?: LoadImageOptions) =>
  imageToBlob(await loadImage(url, options), type)

const svgToImage = (svg: string, type: string) =>
  urlToImageBlob(`data:image/svg+xml;charset=utf-8;base64,${utf8ToBase64(svg)}`, type)

/** Turns what PDF files can't hold into a PNG; every other file stays as it is. */
export async function normalizeImageFile(file: Blob): Promise<Blob> {
  switch (file.type.toLowerCase()) {
    case 'image/svg+xml':
      return svgToImage(await file.text(), 'image/png')
    case 'image/tiff':
    case 'image/tif':
      return imageToBlob(await decodeTiff(file), 'image/png')
    case 'image/gif': {
      const [frame] = await decodeGifFrames(file, { endIndex: 1 })
      if (!frame) throw new BadInputError('BAD_INPUT_GIF', 'Failed to decode GIF file - no frames')
      return imageToBlob(frame, 'image/png')
    }
    default:
      return file
  }
}
