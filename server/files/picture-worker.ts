import { readFile } from 'node:fs/promises'
import { parentPort, workerData } from 'node:worker_threads'
import { crc32, deflateSync } from 'node:zlib'
import { EngineDocument } from '@/engine/document'
import { drawPageRegion } from '@/engine/drawing'
import { loadPdfEngine } from '@/engine/loader'
import type { PictureJob } from './page-pictures'

const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
const COLORS = 2

function chunk(type: string, data: Uint8Array): Buffer {
  const content = Buffer.concat([Buffer.from(type, 'latin1'), data])
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(data.byteLength)
  sum.writeUInt32BE(crc32(content))
  return Buffer.concat([length, content, sum])
}

/** Pages are opaque: three colours a pixel are enough. */
function encodePng(pixels: Uint8ClampedArray, width: number, height: number): Buffer {
  const rows = Buffer.alloc((width * 3 + 1) * height)
  let [from, to] = [0, 0]
  for (let y = 0; y < height; y++) {
    rows[to++] = 0
    for (let x = 0; x < width; x++, from += 4)
      for (let color = 0; color < 3; color++) rows[to++] = pixels[from + color] ?? 255
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  header.set([8, COLORS], 8)
  return Buffer.concat([
    SIGNATURE,
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

async function draw({ path, page, size }: PictureJob): Promise<Uint8Array> {
  const document = await EngineDocument.open(await readFile(path))
  try {
    const drawn = document.page(page - 1)
    const { width, height } = drawn.view()
    const zoom = size / Math.max(width, height)
    const [across, down] = [width, height].map((length) => Math.max(1, Math.round(length * zoom))) as [number, number]
    const region = { zoom, rotation: 0, left: 0, top: 0, width: across, height: down } as const
    return drawPageRegion(drawn, region, {}, (pixels) => encodePng(pixels, across, down))
  } finally {
    document.close()
  }
}

const engine = readFile((workerData as { engine: string }).engine).then(loadPdfEngine)

parentPort?.on('message', async (job: PictureJob) => {
  try {
    await engine
    const png = await draw(job)
    parentPort?.postMessage({ png })
  } catch (failure) {
    parentPort?.postMessage({ failure: String(failure) })
  }
})
