import { zlibSync } from 'fflate'
import { joinBytes } from '@/core/values/bytes'
import { EngineDocument } from './document'
import { type DrawStyle, drawPageRegion } from './drawing'
import { Copier } from './objects/copying'
import type { PdfDictionary } from './objects/values'

export interface PictureFile {
  readonly bytes: Uint8Array<ArrayBuffer>
  readonly width: number
  readonly height: number
  readonly mimeType: 'image/jpeg' | 'image/png'
}

const checksums = Uint32Array.from({ length: 256 }, (_, byte) => {
  let sum = byte
  for (let bit = 0; bit < 8; bit++) sum = sum & 1 ? 0xedb88320 ^ (sum >>> 1) : sum >>> 1
  return sum
})

function pngChunk(type: string, data: Uint8Array): Uint8Array<ArrayBuffer> {
  const chunk = new Uint8Array(data.length + 12)
  const view = new DataView(chunk.buffer)
  view.setUint32(0, data.length)
  for (let i = 0; i < 4; i++) chunk[4 + i] = type.charCodeAt(i)
  chunk.set(data, 8)
  let sum = 0xffffffff
  for (let i = 4; i < data.length + 8; i++) sum = (checksums[(sum ^ (chunk[i] ?? 0)) & 255] ?? 0) ^ (sum >>> 8)
  view.setUint32(data.length + 8, ~sum >>> 0)
  return chunk
}

/** A PNG file of RGBA pixels, made without a canvas so that it works everywhere and changes no colour. */
export function encodePng(pixels: Uint8ClampedArray, width: number, height: number): Uint8Array<ArrayBuffer> {
  const rows = new Uint8Array((width * 4 + 1) * height)
  for (let y = 0; y < height; y++)
    rows.set(pixels.subarray(y * width * 4, (y + 1) * width * 4), y * (width * 4 + 1) + 1)
  const header = new Uint8Array(13)
  const view = new DataView(header.buffer)
  view.setUint32(0, width)
  view.setUint32(4, height)
  header.set([8, 6, 0, 0, 0], 8)
  const signature = Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a)
  const chunks = [
    signature,
    pngChunk('IHDR', header),
    pngChunk('IDAT', zlibSync(rows)),
    pngChunk('IEND', new Uint8Array()),
  ]
  return joinBytes(chunks)
}

/** Browsers show JPEG files in grey or RGB; others, and those with a mask of their own, must be drawn. */
export function isPlainJpeg(picture: PdfDictionary): boolean {
  const filters = picture.name('Filter') ?? (picture.list('Filter')?.length === 1 ? 'list' : '')
  if (filters !== 'DCTDecode' && filters !== 'list') return false
  // The list may name another one, such as JPEG 2000, whose files begin with the same byte.
  const [first, second] = picture.encodedData()
  if (first !== 0xff || second !== 0xd8) return false
  if (['SMask', 'Mask', 'Decode'].some((key) => picture.has(key))) return false
  const space = picture.name('ColorSpace') ?? ''
  const profile = picture.list('ColorSpace')?.[1] as PdfDictionary | undefined
  return space === 'DeviceRGB' || space === 'DeviceGray' || [1, 3].includes(profile?.number?.('N') ?? 0)
}

export interface PixelSize {
  readonly width: number
  readonly height: number
}

/** Draws a picture alone, which decodes every kind that PDF files may hold. Only a transparent one keeps its mask. */
export async function drawPicture<T>(
  document: EngineDocument,
  picture: PdfDictionary,
  size: PixelSize,
  style: Pick<DrawStyle, 'transparent'>,
  use: (pixels: Uint8ClampedArray<ArrayBuffer>) => T,
): Promise<T> {
  const sheet = await EngineDocument.create()
  try {
    const page = sheet.addPage(0, size)
    const copy = new Copier(document.objects, sheet.objects).copy(picture)
    if (!style.transparent) copy.remove('SMask')
    const key = page.addResource('XObject', copy)
    page.addContent(`${size.width} 0 0 ${size.height} 0 0 cm /${key} Do`)
    return drawPageRegion(page, { zoom: 1, rotation: 0, left: 0, top: 0, ...size }, style, use)
  } finally {
    sheet.close()
  }
}

/** Larger pictures are scaled down rather than fill the memory. */
const MAX_SIDE = 4096

/** A picture of a document as a file of its own: the stored one where that can be shown, else a PNG. */
export async function extractPicture(document: EngineDocument, picture: PdfDictionary): Promise<PictureFile | null> {
  const width = picture.number('Width') ?? 0
  const height = picture.number('Height') ?? 0
  if (width < 1 || height < 1) return null
  if (isPlainJpeg(picture)) return { bytes: picture.encodedData().slice(), width, height, mimeType: 'image/jpeg' }
  const zoom = Math.min(1, MAX_SIDE / Math.max(width, height))
  const size = { width: Math.ceil(width * zoom), height: Math.ceil(height * zoom) }
  const bytes = await drawPicture(document, picture, size, { transparent: true }, (pixels) =>
    encodePng(pixels, size.width, size.height),
  )
  return { bytes, ...size, mimeType: 'image/png' }
}
