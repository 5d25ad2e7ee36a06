import { unzlibSync, zlibSync } from 'fflate'
import { joinBytes } from '@/core/values/bytes'
import type { ObjectStore } from '@/engine/objects/object-store'
import { name, type PdfDictionary, type PdfFields, type PdfInput } from '@/engine/objects/values'

interface PngFile {
  readonly width: number
  readonly height: number
  readonly bits: number
  /** 0 grey, 2 colours, 3 palette, 4 grey with opacity, 6 colours with opacity. */
  readonly kind: number
  readonly palette: Uint8Array
  /** Packed rows of pixels, each behind the number of its filter. */
  readonly data: Uint8Array
}

const SIGNATURE = [0x89, 0x50, 0x4e, 0x47]
/** What a PDF file can't take over as it is: transparent colours, colour profiles, animations. */
const SPECIAL = ['tRNS', 'iCCP', 'acTL']

function readPng(bytes: Uint8Array): PngFile | undefined {
  if (SIGNATURE.some((byte, index) => bytes[index] !== byte)) return undefined
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  const parts: Uint8Array[] = []
  let palette = new Uint8Array()
  for (let at = 8; at + 8 <= bytes.length; ) {
    const length = view.getUint32(at)
    const type = String.fromCharCode(...bytes.subarray(at + 4, at + 8))
    const data = bytes.subarray(at + 8, at + 8 + length)
    if (SPECIAL.includes(type)) return undefined
    if (type === 'IDAT') parts.push(data)
    if (type === 'PLTE') palette = data.slice()
    at += length + 12
  }
  const [bits = 0, kind = 0, , , interlaced] = bytes.subarray(24, 29)
  if (interlaced || !parts.length) return undefined
  return { width: view.getUint32(16), height: view.getUint32(20), bits, kind, palette, data: joinBytes(parts) }
}

const pictureFields = ({ width, height, bits }: PngFile, colors: number, colorSpace: PdfInput): PdfFields => ({
  Type: name('XObject'),
  Subtype: name('Image'),
  Width: width,
  Height: height,
  ColorSpace: colorSpace,
  BitsPerComponent: bits,
  Filter: name('FlateDecode'),
  DecodeParms: { Predictor: 15, Colors: colors, BitsPerComponent: bits, Columns: width },
})

/** Filters work on one channel at a time, so that the rows can be parted without undoing them. */
function partOpacity({ width, height, bits, kind, data }: PngFile): { colors: Uint8Array; opacity: Uint8Array } {
  const bytes = bits / 8
  const colorBytes = (kind === 6 ? 3 : 1) * bytes
  const rows = unzlibSync(data)
  const colors = new Uint8Array((width * colorBytes + 1) * height)
  const opacity = new Uint8Array((width * bytes + 1) * height)
  let [from, toColor, toOpacity] = [0, 0, 0]
  for (let y = 0; y < height; y++) {
    const filter = rows[from++] ?? 0
    colors[toColor++] = filter
    opacity[toOpacity++] = filter
    for (let x = 0; x < width; x++) {
      for (let i = 0; i < colorBytes; i++) colors[toColor++] = rows[from++] ?? 0
      for (let i = 0; i < bytes; i++) opacity[toOpacity++] = rows[from++] ?? 0
    }
  }
  return { colors, opacity }
}

/** Puts a PNG file's pixels into a document as they are packed; nothing for the few that need decoding. */
export function embedPng(objects: ObjectStore, bytes: Uint8Array): PdfDictionary | undefined {
  const png = readPng(bytes)
  if (!png) return undefined
  const { kind, palette, data } = png
  if (kind === 3) {
    const colorSpace = [name('Indexed'), name('DeviceRGB'), palette.length / 3 - 1, palette]
    return objects.addStream(pictureFields(png, 1, colorSpace), data)
  }
  const colorSpace = name(kind === 2 || kind === 6 ? 'DeviceRGB' : 'DeviceGray')
  const count = kind === 2 || kind === 6 ? 3 : 1
  if (kind < 4) return objects.addStream(pictureFields(png, count, colorSpace), data)
  const { colors, opacity } = partOpacity(png)
  const mask = objects.addStream(pictureFields(png, 1, name('DeviceGray')), zlibSync(opacity))
  return objects.addStream({ ...pictureFields(png, count, colorSpace), SMask: mask }, zlibSync(colors))
}
