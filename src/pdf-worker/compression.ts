import { zlibSync } from 'fflate'
import { canvasToBlob } from '@/core/images/canvas-pixels'
import type { EngineDocument } from '@/engine/document'
import { Name, name, type PdfDictionary } from '@/engine/objects/values'
import { drawPicture, type PixelSize } from '@/engine/pictures'
import { findPlacedPictures, type PlacedSize } from '@/engine/placed-pictures'
import { reportProgress } from './request-scope'

const MAX_DPI = 192
/** Smaller ones are icons: nothing to win, and they would blur. */
const MIN_BYTES = 4096
/** What a picture must shrink to, or the loss isn't worth it. */
const WORTHWHILE = 0.9

const sizeOf = (picture: PdfDictionary): PixelSize => ({
  width: picture.number('Width') ?? 0,
  height: picture.number('Height') ?? 0,
})

/** Black and white scans are packed as well as can be; masks by colour need exact colours. */
function canShrink(picture: PdfDictionary): boolean {
  const filters = [picture.get('Filter'), ...(picture.list('Filter') ?? [])]
  const isFax = filters.some((filter) => filter instanceof Name && /^(JBIG2|CCITTFax)Decode$/.test(filter.value))
  return (
    !isFax &&
    picture.boolean('ImageMask') !== true &&
    picture.number('BitsPerComponent') !== 1 &&
    !picture.has('Mask') &&
    !picture.dictionary('SMask')?.has('Matte') &&
    picture.encodedData().length >= MIN_BYTES &&
    sizeOf(picture).width > 0 &&
    sizeOf(picture).height > 0
  )
}

/** As many pixels as can be told apart where the picture is shown largest, never more than it has. */
function usefulSize(picture: PdfDictionary, placed: PlacedSize): PixelSize {
  const { width, height } = sizeOf(picture)
  const zoom = Math.min(1, (MAX_DPI / 72) * Math.max(placed.width / width, placed.height / height))
  return { width: Math.max(1, Math.round(width * zoom)), height: Math.max(1, Math.round(height * zoom)) }
}

const toImageData = (document: EngineDocument, picture: PdfDictionary, size: PixelSize): Promise<ImageData> =>
  drawPicture(document, picture, size, {}, (pixels) => new ImageData(pixels.slice(), size.width, size.height))

async function encodeJpeg(pixels: ImageData, quality: number): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(pixels.width, pixels.height)
  canvas.getContext('2d')?.putImageData(pixels, 0, 0)
  return new Uint8Array(await (await canvasToBlob(canvas, 'image/jpeg', quality)).arrayBuffer())
}

function replaceData(picture: PdfDictionary, data: Uint8Array, filter: string, colorSpace: string, size: PixelSize) {
  if (data.length > picture.encodedData().length * WORTHWHILE) return
  picture.setData(data, filter)
  for (const key of ['DecodeParms', 'Decode', 'Alternates']) picture.remove(key)
  picture.assign({ Width: size.width, Height: size.height, ColorSpace: name(colorSpace), BitsPerComponent: 8 })
}

async function shrinkPicture(document: EngineDocument, picture: PdfDictionary, placed: PlacedSize, quality: number) {
  const mask = picture.dictionary('SMask')
  if (canShrink(picture)) {
    const size = usefulSize(picture, placed)
    const data = await encodeJpeg(await toImageData(document, picture, size), quality)
    replaceData(picture, data, 'DCTDecode', 'DeviceRGB', size)
  }
  if (mask && canShrink(mask)) {
    const size = usefulSize(mask, placed)
    const { data } = await toImageData(document, mask, size)
    const opacity = Uint8Array.from({ length: data.length / 4 }, (_, pixel) => data[pixel * 4] ?? 0)
    replaceData(mask, zlibSync(opacity), 'FlateDecode', 'DeviceGray', size)
  }
}

/**
 * Stores pictures with fewer pixels and lower quality where that makes them smaller; the percentage says how much of
 * their quality may go. Everything else shrinks by being saved anew.
 */
export async function compressPictures(document: EngineDocument, percentage: number): Promise<void> {
  const quality = 1 - 0.6 * Math.min(1, Math.max(0, percentage / 100))
  const pictures = [...findPlacedPictures(document.pages)]
  for (const [index, [picture, placed]] of pictures.entries()) {
    reportProgress(index / pictures.length)
    await shrinkPicture(document, picture, placed, quality)
  }
}
