/*
 * Builds a two-page PDF, changes and saves it five times in two modes, and has pdf.js render each
 * result, not the engine that wrote it. The bytes of one save are the input of the next round, so
 * damage done by one save carries into the later checks. The checks compare colors at fixed points
 * and the titles of the outline.
 */
import { beforeAll, expect, it } from 'vitest'
import { ContentBuilder } from './content-builder'
import { writeOutline } from './destinations'
import { EngineDocument } from './document'
import { loadPdfEngine } from './loader'
import { name } from './objects/values'
import { showElsewhere } from './other-viewer'
import { samplePdf } from './sample-pdf'

beforeAll(() => loadPdfEngine())

/**
 * Red covers x from 0 to 20, blue 50 to 70 and the green stamp 100 to 120; nothing is drawn at
 * 160.
 */
const POINTS: [number, number][] = [
  [10, 290],
  [60, 290],
  [110, 290],
  [160, 290],
]

/** What another viewer shows of each page, at a few points. */
async function shownElsewhere(bytes: Uint8Array<ArrayBuffer>) {
  const { pages, outline } = await showElsewhere(new Blob([bytes]))
  return { pages: pages.map((page) => POINTS.map(([x, y]) => page.colorAt(x, y))), outline }
}

it('writes files that another viewer shows the same, however often they are changed and saved', async () => {
  // The content ends with a doubled scale that it doesn't restore. If that reached the blue square
  // added later, the square would span x from 100 to 140 and the point at 60 would stay white.
  let bytes = samplePdf([{ content: '1 0 0 rg 0 0 20 20 re f 2 0 0 2 0 0 cm' }, {}])
  const [red, green, blue, white] = ['#ff0000', '#00ff00', '#0000ff', '#ffffff']
  // Each way of saving on top of each other one.
  for (const mode of ['append', 'full', 'append', 'append', 'full'] as const) {
    const file = await EngineDocument.open(bytes)
    const page = file.page(0)
    if (mode === 'full') {
      const appearance = new ContentBuilder(file.objects)
        .path(
          [
            { type: 'M', x: 0, y: 0 },
            { type: 'L', x: 20, y: 0 },
            { type: 'L', x: 20, y: 20 },
            { type: 'L', x: 0, y: 20 },
            { type: 'Z' },
          ],
          { fill: green ?? '' },
        )
        .toForm({ left: 0, top: 0, right: 20, bottom: 20 })
      page.annotations = [
        file.objects.add({
          Type: name('Annot'),
          Subtype: name('Stamp'),
          Rect: [100, 0, 120, 20],
          F: 4,
          AP: { N: appearance },
        }),
      ]
    } else page.addContent('0 0 1 rg 50 0 20 20 re f')
    writeOutline(file, [{ title: `Saved: ${mode}`, target: { pageIndex: 1, fit: 'Fit', values: [] }, children: [] }])
    bytes = file.save(mode)
    file.close()
    const shown = await shownElsewhere(bytes)
    expect(shown.outline).toEqual([`Saved: ${mode}`])
    // Green has to wait until after the loop: the first round appends, so there is no stamp yet.
    expect(shown.pages[0]?.slice(0, 2)).toEqual([red, blue])
    expect(shown.pages[1]).toEqual([white, white, white, white])
  }
  expect((await shownElsewhere(bytes)).pages[0]).toEqual([red, blue, green, white])
})
