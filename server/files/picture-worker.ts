import { readFileSync } from 'node:fs'
import { EngineDocument } from '@/engine/document'
import { drawPageRegion } from '@/engine/drawing'
import { normalizeRotation } from '@/engine/page'
import type { PictureJob } from './page-pictures'
import { answerJobs } from './pdf-jobs'
import { encodePng } from './png'

async function draw({ path, page, rotation: wanted, size }: PictureJob): Promise<Uint8Array> {
  // Nobody else waits for this thread, and reading in one go takes half as long.
  const document = await EngineDocument.open(readFileSync(path))
  try {
    const drawn = document.page(page - 1)
    const rotation = normalizeRotation((wanted ?? drawn.rotation) - drawn.rotation)
    const { width, height } = drawn.view(rotation)
    const zoom = size / Math.max(width, height)
    const [across, down] = [width, height].map((length) => Math.max(1, Math.round(length * zoom))) as [number, number]
    const region = { zoom, rotation, left: 0, top: 0, width: across, height: down } as const
    return drawPageRegion(drawn, region, {}, (pixels) => encodePng(pixels, across, down))
  } finally {
    document.close()
  }
}

answerJobs(draw)
