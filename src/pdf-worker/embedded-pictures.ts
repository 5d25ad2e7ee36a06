import { canvasToBlob, readPixels } from '@/core/images/canvas-pixels'
import { decodeImageFrames } from '@/core/images/decode'
import { jpegOrientation } from '@/core/images/exif'
import { readJpegSize } from '@/core/images/jpeg-size'
import type { ObjectStore } from '@/engine/objects/object-store'
import { name, type PdfDictionary } from '@/engine/objects/values'
import { embedPixels, pictureFields } from './pixel-pictures'
import { embedPng } from './png-pictures'

function embedJpeg(objects: ObjectStore, bytes: Uint8Array): PdfDictionary | undefined {
  const size = readJpegSize(bytes)
  if (!size || (size.components !== 1 && size.components !== 3)) return undefined
  const colorSpace = size.components === 1 ? 'DeviceGray' : 'DeviceRGB'
  return objects.addStream({ ...pictureFields(size.width, size.height, colorSpace), Filter: name('DCTDecode') }, bytes)
}

/**
 * Takes a file's data over as it is stored, if viewers of PDF files show it as browsers do. They know nothing of the
 * orientation that cameras note in photos.
 */
export const embedStoredPicture = (objects: ObjectStore, bytes: Uint8Array): PdfDictionary | undefined =>
  embedJpeg(objects, bytes) ?? embedPng(objects, bytes)

/** Photos, as JPEG and most WebP files are. */
const isLossy = (bytes: Uint8Array) =>
  (bytes[0] === 0xff && bytes[1] === 0xd8) || new TextDecoder().decode(bytes.subarray(8, 16)) === 'WEBPVP8 '

/**
 * Puts a picture into a document whose data PDF files can't hold as it is stored. What was lossy becomes a photo of the
 * best quality again: its pixels alone would take many times the space.
 */
export async function embedDecodedPicture(objects: ObjectStore, bitmap: ImageBitmap, bytes: Uint8Array) {
  const { width, height } = bitmap
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('No canvas to decode the picture')
  context.drawImage(bitmap, 0, 0)
  if (isLossy(bytes)) {
    const photo = await canvasToBlob(canvas, 'image/jpeg', 0.95)
    const embedded = embedJpeg(objects, new Uint8Array(await photo.arrayBuffer()))
    if (embedded) return embedded
  }
  return embedPixels(objects, readPixels(context))
}

/** Puts a picture of any kind that the application reads into a document, ready to be drawn one unit wide and high. */
export async function embedPicture(objects: ObjectStore, file: Blob): Promise<PdfDictionary> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  const isUpright = ((await jpegOrientation(file)) ?? 1) <= 1
  const stored = isUpright && embedStoredPicture(objects, bytes)
  if (stored) return stored
  const [bitmap] = await decodeImageFrames(file)
  if (!bitmap) throw new Error('The picture has no frame')
  try {
    return await embedDecodedPicture(objects, bitmap, bytes)
  } finally {
    bitmap.close()
  }
}
