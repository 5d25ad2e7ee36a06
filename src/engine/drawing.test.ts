import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { drawPageRegion } from './drawing'
import { loadNodeEngine } from './node-engine'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

/** Colours of squares that are mixed with what lies beneath: nothing on the left, blue on the right. */
async function mix(mode: string, opacity: number) {
  const content = '0 0 1 rg 100 0 100 300 re f /G gs 1 0.6 0 rg 0 0 200 300 re f'
  const entries = `/Resources<</ExtGState<</G<</BM/${mode}/ca ${opacity}>>>>>>`
  const document = await EngineDocument.open(samplePdf([{ content, entries }]))
  const region = { zoom: 1, rotation: 0, left: 0, top: 0, width: 200, height: 300 } as const
  const colors = drawPageRegion(document.page(0), region, {}, (pixels) =>
    [50, 150].map((x) => [...pixels.subarray(x * 4, x * 4 + 4)]),
  )
  document.close()
  return colors
}

it('mixes colours with what the page draws, not with the white of the paper', async () => {
  const blue = [255, 153, 255, 255]
  expect(await mix('Difference', 1)).toEqual([[255, 153, 0, 255], blue])
  expect(await mix('Screen', 1)).toEqual([[255, 153, 0, 255], blue])
  // Half of it lets half of the paper through.
  const [[red = 0, green = 0, , alpha] = []] = await mix('Difference', 0.5)
  expect([red, alpha]).toEqual([255, 255])
  expect(Math.abs(green - 204)).toBeLessThan(3)
})
