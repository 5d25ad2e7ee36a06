/*
 * Turns canvas pixels into image objects of a PDF file. embedPixels splits off the opacity as a
 * mask, lets packPixels choose the smallest of three layouts for the colours, and adds both as
 * compressed streams. The mask is added first, because the picture's dictionary refers to it.
 */
import { zlibSync } from 'fflate'
import type { ObjectStore } from '@/engine/objects/object-store'
import { name, type PdfDictionary, type PdfFields } from '@/engine/objects/values'

/** Four bytes each, as canvases give them */
export type Pixels = Pick<ImageData, 'data' | 'width' | 'height'>

export const pictureFields = (width: number, height: number, colorSpace: string): PdfFields => ({
  Type: name('XObject'),
  Subtype: name('Image'),
  Width: width,
  Height: height,
  ColorSpace: name(colorSpace),
  BitsPerComponent: 8,
})

/** The pixels of one channel or of three, packed as tightly as they allow: scans are mostly black and white. */
function packPixels({ data, width, height }: Pixels): { bits: number; colorSpace: string; pixels: Uint8Array } {
  // Opacity plays no part here. Looking at red alone is enough for the two tones, since the loop
  // ends at the first pixel whose channels differ.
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
  // Each row starts on a new byte, the leftmost pixel in the highest bit. At a width of 10 a row
  // takes 2 bytes, and the pixel at x = 9 in the second row sets bit 64 of byte 3.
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
export function embedPixels(objects: ObjectStore, image: Pixels): PdfDictionary {
  const { data, width, height } = image
  const add = (pixels: Uint8Array, colorSpace: string, more: PdfFields = {}) =>
    objects.addStream(
      { ...pictureFields(width, height, colorSpace), Filter: name('FlateDecode'), ...more },
      zlibSync(pixels),
    )
  const opacity = new Uint8Array(width * height)
  for (let pixel = 0; pixel < opacity.length; pixel++) opacity[pixel] = data[pixel * 4 + 3] ?? 0
  // A fully opaque picture goes without a mask.
  const mask = opacity.every((alpha) => alpha === 255) ? undefined : add(opacity, 'DeviceGray')
  const { bits, colorSpace, pixels } = packPixels(image)
  // The bits given here replace the 8 from pictureFields, because add spreads these fields last.
  return add(pixels, colorSpace, { BitsPerComponent: bits, ...(mask && { SMask: mask }) })
}
