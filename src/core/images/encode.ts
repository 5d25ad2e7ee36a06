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

async function encodeTiff(blob: Blob, type: string): Promise<Blob> {
  const [{ default: codec }, canvas] = await Promise.all([import('utif2'), drawBlob(blob)])
  const { data, width, height } = readPixels(canvas.ctx)
  return new Blob([codec.encodeImage(new Uint8Array(data.buffer), width, height)], { type })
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
