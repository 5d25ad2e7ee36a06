import { CancelledError } from '../errors'
import { canvasToBlob, readPixels } from './canvas-pixels'

interface Drawn {
  readonly canvas: OffscreenCanvas
  readonly ctx: OffscreenCanvasRenderingContext2D
}

/** Also in workers */
async function drawBlob(blob: Blob): Promise<Drawn> {
  const image = await createImageBitmap(blob)
  const canvas = new OffscreenCanvas(image.width, image.height)
  const ctx = canvas.getContext('2d')
  if (!ctx) throw new Error('Failed to get canvas context')
  ctx.drawImage(image, 0, 0)
  image.close()
  return { canvas, ctx }
}

/** What stands in a TIFF file before its pixels: a list of entries, each with its number, kind, count and value. */
function writeTiffHeader(width: number, height: number, packedSize: number): ArrayBuffer {
  const [short, long, fraction] = [3, 4, 5]
  const end = 14 + 14 * 12
  const entries = [
    [256, long, 1, width],
    [257, long, 1, height],
    [258, short, 4, end], // Bits of each colour
    [259, short, 1, 8], // Packed by Deflate
    [262, short, 1, 2], // Red, green and blue
    [273, long, 1, end + 16],
    [277, short, 1, 4],
    [278, long, 1, height],
    [279, long, 1, packedSize],
    [282, fraction, 1, end + 8], // Pixels to the inch, across and down
    [283, fraction, 1, end + 8],
    [296, short, 1, 2],
    [317, short, 1, 2], // Each pixel as the difference from the one before it
    [338, short, 1, 2], // The fourth colour is the opacity.
  ] as const
  const header = new DataView(new ArrayBuffer(end + 16))
  header.setUint32(0, 0x49492a00)
  header.setUint32(4, 8, true)
  header.setUint16(8, entries.length, true)
  for (const [index, [tag, kind, count, value]] of entries.entries()) {
    header.setUint16(10 + index * 12, tag, true)
    header.setUint16(12 + index * 12, kind, true)
    header.setUint32(14 + index * 12, count, true)
    header.setUint32(18 + index * 12, value, true)
  }
  for (let color = 0; color < 4; color++) header.setUint16(end + color * 2, 8, true)
  header.setUint32(end + 8, 72, true)
  header.setUint32(end + 12, 1, true)
  return header.buffer
}

/** Packed as nearly all programs can read it. Differences between neighbours make photos much smaller. */
async function encodeTiff(blob: Blob, type: string): Promise<Blob> {
  const { data, width, height } = readPixels((await drawBlob(blob)).ctx)
  for (let row = 0; row < data.length; row += width * 4) {
    for (let at = row + width * 4 - 1; at >= row + 4; at--) data[at] = ((data[at] ?? 0) - (data[at - 4] ?? 0)) & 255
  }
  const packed = await new Response(new Blob([data]).stream().pipeThrough(new CompressionStream('deflate'))).blob()
  return new Blob([writeTiffHeader(width, height, packed.size), packed], { type })
}

/** Choosing the colours takes long enough to be felt: it runs in a worker of its own. */
async function encodeGif(blob: Blob, type: string): Promise<Blob> {
  const { data, width, height } = readPixels((await drawBlob(blob)).ctx)
  const worker = new Worker(new URL('./gif-worker.ts', import.meta.url), { type: 'module', name: 'gif' })
  try {
    const bytes = await new Promise<Uint8Array<ArrayBuffer>>((resolve, reject) => {
      worker.addEventListener('message', (event) => resolve(event.data))
      worker.addEventListener('error', ({ message }) =>
        reject(new CancelledError('CANCELLED_GIF_ENCODING', 'GIF encoding aborted').withData({ message })),
      )
      worker.postMessage({ data, width, height }, [data.buffer])
    })
    return new Blob([bytes], { type })
  } finally {
    worker.terminate()
  }
}

const BMP_HEADER_SIZE = 54

/** 24 bits a pixel, bottom row first, each row filled up to four bytes. No browser writes this format. */
async function encodeBmp(blob: Blob, type: string): Promise<Blob> {
  const source = await drawBlob(blob)
  // The format has no transparency: what lets the paper through is white.
  source.ctx.globalCompositeOperation = 'destination-over'
  source.ctx.fillStyle = '#fff'
  source.ctx.fillRect(0, 0, source.canvas.width, source.canvas.height)
  const { data, width, height } = readPixels(source.ctx)
  const rowSize = Math.ceil((width * 3) / 4) * 4
  const bytes = new Uint8Array(BMP_HEADER_SIZE + rowSize * height)
  const header = new DataView(bytes.buffer)
  header.setUint16(0, 0x424d)
  header.setUint32(2, bytes.length, true)
  header.setUint32(10, BMP_HEADER_SIZE, true)
  header.setUint32(14, 40, true)
  header.setInt32(18, width, true)
  header.setInt32(22, height, true)
  header.setUint16(26, 1, true)
  header.setUint16(28, 24, true)
  header.setUint32(34, rowSize * height, true)
  for (let y = 0; y < height; y++) {
    let to = BMP_HEADER_SIZE + (height - 1 - y) * rowSize
    for (let from = y * width * 4; from < (y + 1) * width * 4; from += 4) {
      bytes[to++] = data[from + 2] ?? 0
      bytes[to++] = data[from + 1] ?? 0
      bytes[to++] = data[from] ?? 0
    }
  }
  return new Blob([bytes], { type })
}

async function encodeViaCanvas(blob: Blob, type: string): Promise<Blob> {
  return canvasToBlob((await drawBlob(blob)).canvas, type)
}

export function encodeImage(blob: Blob, type: string): Promise<Blob> {
  switch (type.toLowerCase()) {
    case 'image/tiff':
    case 'image/tif':
      return encodeTiff(blob, type)
    case 'image/gif':
      return encodeGif(blob, type)
    case 'image/bmp':
      return encodeBmp(blob, type)
    default:
      return encodeViaCanvas(blob, type)
  }
}
