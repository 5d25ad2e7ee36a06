import { zlibSync } from 'fflate'
import { canvasToBlob, readPixels } from '@/core/images/canvas-pixels'
import { decodeImageFrames } from '@/core/images/decode'
import { jpegOrientation } from '@/core/images/exif'
import { readJpegSize } from '@/core/images/jpeg-size'
import type { ObjectStore } from '@/engine/objects/object-store'
import { name, type PdfDictionary, type PdfFields } from '@/engine/objects/values'
import { embedPng } from './png-pictures'

const pictureFields = (width: number, height: number, colorSpace: string): PdfFields => ({
  Type: name('XObject'),
  Subtype: name('Image'),
  Width: width,
  Height: height,
  ColorSpace: name(colorSpace),
  BitsPerComponent: 8,
})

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

/** The pixels of one channel or of three, packed as tightly as they allow: scans are mostly black and white. */
function packPixels({ data, width, height }: ImageData): { bits: number; colorSpace: string; pixels: Uint8Array } {
  let isGrey = true
  let isTwoTone = true
  for (let i = 0; isGrey && i < data.length; i += 4) {
    const red = data[i] ?? 0
    isGrey = red === data[i + 1] && red === data[i + 2]
    isTwoTone &&= red === 0 || red === 255
  }
  if (!isGrey) {
    const pixels = new Uint8Array(width * height * 3)
    for (let from = 0, to = 0; from < data.length; from += 4) {
      pixels[to++] = data[from] ?? 0
      pixels[to++] = data[from + 1] ?? 0
      pixels[to++] = data[from + 2] ?? 0
    }
    return { bits: 8, colorSpace: 'DeviceRGB', pixels }
  }
  if (!isTwoTone) {
    const pixels = Uint8Array.from({ length: width * height }, (_, pixel) => data[pixel * 4] ?? 0)
    return { bits: 8, colorSpace: 'DeviceGray', pixels }
  }
  const rowLength = Math.ceil(width / 8)
  const pixels = new Uint8Array(rowLength * height)
  for (let pixel = 0; pixel < width * height; pixel++) {
    const x = pixel % width
    const byte = Math.floor(pixel / width) * rowLength + (x >> 3)
    if (data[pixel * 4]) pixels[byte] = (pixels[byte] ?? 0) | (128 >> (x & 7))
  }
  return { bits: 1, colorSpace: 'DeviceGray', pixels }
}

/** Colours and opacity lie in two pictures in a PDF file. */
export function embedPixels(objects: ObjectStore, image: ImageData): PdfDictionary {
  const { data, width, height } = image
  const add = (pixels: Uint8Array, colorSpace: string, more: PdfFields = {}) =>
    objects.addStream(
      { ...pictureFields(width, height, colorSpace), Filter: name('FlateDecode'), ...more },
      zlibSync(pixels),
    )
  const opacity = new Uint8Array(width * height)
  for (let pixel = 0; pixel < opacity.length; pixel++) opacity[pixel] = data[pixel * 4 + 3] ?? 0
  const mask = opacity.every((alpha) => alpha === 255) ? undefined : add(opacity, 'DeviceGray')
  const { bits, colorSpace, pixels } = packPixels(image)
  return add(pixels, colorSpace, { BitsPerComponent: bits, ...(mask && { SMask: mask }) })
}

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
