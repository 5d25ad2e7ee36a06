// Pictures that lie in a drawing itself: the logo of a title block, or a scan. Programs keep them as objects of another one.

import { read } from 'cfb'
import type { Pixels } from '@/pdf-worker/pixel-pictures'

/** Before the object's own files, drawings keep its corners. */
const HEADER = [0xd0, 0xcf, 0x11, 0xe0]

/** More are damage, or more than any paper shows. */
const MOST_PIXELS = 40e6

/** A BMP file without compression, which is how all such objects keep their pictures */
function readBitmap(file: Buffer): Pixels | undefined {
  const [start, size, width, rows] = [10, 14, 18, 22].map((at) => file.readInt32LE(at)) as [
    number,
    number,
    number,
    number,
  ]
  const height = Math.abs(rows)
  const [bits, compression] = [file.readUInt16LE(28), file.readUInt32LE(30)]
  const isPlain = bits !== 16 && (compression === 0 || (compression === 3 && bits === 32))
  if (!isPlain || !(width > 0 && height > 0 && width * height < MOST_PIXELS)) return undefined
  const palette = 14 + size
  const rowLength = Math.ceil((width * bits) / 32) * 4
  const data = new Uint8ClampedArray(width * height * 4).fill(255)
  for (let y = 0, to = 0; y < height; y++) {
    // Mostly, the lowest row comes first.
    const row = start + (rows < 0 ? y : height - 1 - y) * rowLength
    for (let x = 0; x < width; x++, to += 4) {
      const bit = x * bits
      const at = row + (bit >> 3)
      const color = bits > 8 ? at : palette + 4 * (((file[at] ?? 0) >> (8 - bits - (bit & 7))) & (2 ** bits - 1))
      data[to] = file[color + 2] ?? 255
      data[to + 1] = file[color + 1] ?? 255
      data[to + 2] = file[color] ?? 255
    }
  }
  return { data, width, height }
}

function findPicture(bytes: Uint8Array): Pixels | undefined {
  const object = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)
  const start = object.indexOf(Buffer.from(HEADER))
  if (start < 0) return undefined
  for (const { content } of read(object.subarray(start), { type: 'buffer' }).FileIndex) {
    const file = Buffer.from(content ?? [])
    // Some are told their length first.
    const at = file.subarray(0, 6).indexOf('BM')
    if (at === 0 || at === 4) return readBitmap(file.subarray(at))
  }
  return undefined
}

/** Nothing for tables and texts of other programs, and for what is damaged */
export function readEmbeddedPicture(bytes: Uint8Array): Pixels | undefined {
  try {
    return findPicture(bytes)
  } catch {
    return undefined
  }
}
