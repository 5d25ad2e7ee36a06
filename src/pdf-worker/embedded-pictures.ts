import { zlibSync } from 'fflate'
import { decodeImageFrames } from '@/core/images/decode'
import { jpegOrientation } from '@/core/images/exif'
import type { ObjectStore } from '@/engine/objects/object-store'
import { name, type PdfDictionary, type PdfFields } from '@/engine/objects/values'

interface JpegSize {
  readonly width: number
  readonly height: number
  readonly components: number
}

/** From the header of its first frame. */
function readJpegSize(bytes: Uint8Array): JpegSize | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (bytes.length < 4 || view.getUint16(0) !== 0xffd8) return undefined
  for (let offset = 2; offset + 10 < bytes.length; ) {
    const marker = view.getUint16(offset)
    if (marker >> 8 !== 0xff) return undefined
    const isFrame = marker >= 0xffc0 && marker <= 0xffcf && ![0xffc4, 0xffc8, 0xffcc].includes(marker)
    if (isFrame) {
      return {
        height: view.getUint16(offset + 5),
        width: view.getUint16(offset + 7),
        components: bytes[offset + 9] ?? 0,
      }
    }
    offset += marker === 0xffff ? 1 : 2 + view.getUint16(offset + 2)
  }
  return undefined
}

const pictureFields = (width: number, height: number, colorSpace: string): PdfFields => ({
  Type: name('XObject'),
  Subtype: name('Image'),
  Width: width,
  Height: height,
  ColorSpace: name(colorSpace),
  BitsPerComponent: 8,
})

/** A photo stays as it is stored, if viewers of PDF files show it as browsers do. */
async function embedJpeg(objects: ObjectStore, file: Blob, bytes: Uint8Array): Promise<PdfDictionary | undefined> {
  const size = readJpegSize(bytes)
  if (!size || (size.components !== 1 && size.components !== 3)) return undefined
  if (((await jpegOrientation(file)) ?? 1) > 1) return undefined
  const colorSpace = size.components === 1 ? 'DeviceGray' : 'DeviceRGB'
  return objects.addStream({ ...pictureFields(size.width, size.height, colorSpace), Filter: name('DCTDecode') }, bytes)
}

/** Colours and opacity lie in two pictures in a PDF file. */
function embedPixels(objects: ObjectStore, { data, width, height }: ImageData): PdfDictionary {
  const colours = new Uint8Array(width * height * 3)
  const opacity = new Uint8Array(width * height)
  let isOpaque = true
  for (let pixel = 0; pixel < opacity.length; pixel++) {
    colours[pixel * 3] = data[pixel * 4] ?? 0
    colours[pixel * 3 + 1] = data[pixel * 4 + 1] ?? 0
    colours[pixel * 3 + 2] = data[pixel * 4 + 2] ?? 0
    const alpha = data[pixel * 4 + 3] ?? 0
    opacity[pixel] = alpha
    isOpaque &&= alpha === 255
  }
  const add = (colorSpace: string, bytes: Uint8Array, more: PdfFields = {}) =>
    objects.addStream(
      { ...pictureFields(width, height, colorSpace), Filter: name('FlateDecode'), ...more },
      zlibSync(bytes),
    )
  return add('DeviceRGB', colours, isOpaque ? {} : { SMask: add('DeviceGray', opacity) })
}

/** Puts a picture of any kind that the application reads into a document, ready to be drawn one unit wide and high. */
export async function embedPicture(objects: ObjectStore, file: Blob): Promise<PdfDictionary> {
  const jpeg = await embedJpeg(objects, file, new Uint8Array(await file.arrayBuffer()))
  if (jpeg) return jpeg
  const [bitmap] = await decodeImageFrames(file)
  if (!bitmap) throw new Error('The picture has no frame')
  try {
    const { width, height } = bitmap
    const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })
    if (!context) throw new Error('No canvas to decode the picture')
    context.drawImage(bitmap, 0, 0)
    return embedPixels(objects, context.getImageData(0, 0, width, height))
  } finally {
    bitmap.close()
  }
}
