import { beforeAll, describe, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { drawPageRegion } from './drawing'
import { loadNodeEngine } from './node-engine'
import type { EnginePage } from './page'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

/** The colour at a point of the page's view. */
const colourAt = (page: EnginePage, x: number, y: number, rotation: 0 | 90 | 180 | 270 = 0) =>
  drawPageRegion(
    page,
    { zoom: 1, rotation, left: x, top: y, width: 1, height: 1 },
    {},
    ([r = 0, g = 0, b = 0]) => `#${[r, g, b].map((c) => c.toString(16).padStart(2, '0')).join('')}`,
  )

const square = (colour: string, x: number, y: number) => `${colour} rg ${x} ${y} 20 20 re f`

describe('a document', () => {
  it('draws and reopens after its objects change', async () => {
    const document = await EngineDocument.open(samplePdf([{ content: square('1 0 0', 10, 10) }, {}]))
    expect(document.pageCount).toBe(2)
    expect(colourAt(document.page(0), 20, 280)).toBe('#ff0000')
    document.page(0).addContent(square('0 0 1', 100, 100))
    expect(colourAt(document.page(0), 110, 190)).toBe('#0000ff')
    for (const mode of ['full', 'append'] as const) {
      const again = await EngineDocument.open(document.save(mode))
      expect(colourAt(again.page(0), 20, 280)).toBe('#ff0000')
      expect(colourAt(again.page(0), 110, 190)).toBe('#0000ff')
      again.close()
    }
    document.close()
  })
})
