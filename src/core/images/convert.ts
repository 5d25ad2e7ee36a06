import { BadInputError } from '../errors'
import { utf8ToBase64 } from '../values/base64'
import { canvasToBlob } from './canvas-pixels'
import { decodeGifFrames, decodeTiff } from './decode'
import { type LoadImageOptions, loadImage } from './load'

export type DecodedImage = HTMLImageElement | ImageBitmap

export async function imageToBlob(image: DecodedImage, type: string): Promise<Blob> {
  const canvas = new OffscreenCanvas(image.width, image.height)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('Failed to get canvas context')
  context.imageSmoothingEnabled = false
  context.drawImage(image, 0, 0)
  return canvasToBlob(canvas, type)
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
