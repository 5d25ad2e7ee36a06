import { beforeAll, expect, test } from 'vitest'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import { RASTER_ZOOM } from './contract'
import { drawPageTemplate, fillPageColor } from './draw-background'
import { rasterizePage } from './rasterising'

beforeAll(loadNodeEngine)

/** The colour of a point of the page, at one pixel a point. */
async function pixelReader(document: EngineDocument) {
  const view = new DataView(await (await rasterizePage(document, 0, null, { scale: 1 / RASTER_ZOOM })).arrayBuffer())
  const rowLength = Math.ceil((view.getUint32(18, true) * 3) / 4) * 4
  return (x: number, y: number) => [2, 1, 0].map((part) => view.getUint8(54 + y * rowLength + x * 3 + part))
}

const isRed = ([red = 0, green = 0, blue = 0]: number[]) => red > 200 && green < 200 && blue < 200

test.each([
  // The margin of notebook paper lies 90.7 points from its left edge, wherever that edge is turned to.
  [0, [90, 290], [90, 10]],
  [1, [10, 90], [190, 90]],
  [2, [109, 290], [109, 10]],
] as const)('a notebook page turned %d times has its margin line', async (turns, start, end) => {
  const document = await EngineDocument.open(samplePdf([{ content: '' }]))
  drawPageTemplate(document.page(0), 'Notebook', undefined, turns)
  fillPageColor(document.page(0), '#ffffcc')
  const pixel = await pixelReader(document)
  expect([start, end].map(([x, y]) => isRed(pixel(x, y)))).toEqual([true, true])
  expect(pixel(3, 3)).toEqual([255, 255, 204])
})
