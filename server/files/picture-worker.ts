import { readFile } from 'node:fs/promises'
import { parentPort, workerData } from 'node:worker_threads'
import { EngineDocument } from '@/engine/document'
import { drawPageRegion } from '@/engine/drawing'
import { loadPdfEngine } from '@/engine/loader'
import type { PictureJob } from './page-pictures'
import { encodePng } from './png'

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
    parentPort?.postMessage({ result: await draw(job) })
  } catch (failure) {
    parentPort?.postMessage({ failure: String(failure) })
  }
})
