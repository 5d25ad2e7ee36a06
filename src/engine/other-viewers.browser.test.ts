import * as pdfjs from 'pdfjs-dist'
import pdfjsWorkerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url'
import { beforeAll, expect, it } from 'vitest'
import { ContentBuilder } from './content-builder'
import { writeOutline } from './destinations'
import { EngineDocument } from './document'
import { loadPdfEngine } from './loader'
import { name } from './objects/values'
import { samplePdf } from './sample-pdf'

pdfjs.GlobalWorkerOptions.workerSrc = pdfjsWorkerUrl
beforeAll(() => loadPdfEngine())

const POINTS: [number, number][] = [
  [10, 290],
  [60, 290],
  [110, 290],
  [160, 290],
]

/** What another viewer shows of each page, at a few points. */
async function shownElsewhere(bytes: Uint8Array) {
  const file = await pdfjs.getDocument({ data: bytes.slice(), verbosity: 0 }).promise
  const pages: string[][] = []
  for (let number = 1; number <= file.numPages; number++) {
    const page = await file.getPage(number)
    const viewport = page.getViewport({ scale: 1 })
    const canvas = document.createElement('canvas')
    canvas.width = viewport.width
    canvas.height = viewport.height
    await page.render({ canvas, viewport }).promise
    const context = canvas.getContext('2d')
    pages.push(
      POINTS.map(([x, y]) => {
        const [r = 0, g = 0, b = 0] = context?.getImageData(x, y, 1, 1).data ?? []
        return `#${[r, g, b].map((part) => part.toString(16).padStart(2, '0')).join('')}`
      }),
    )
  }
  const outline = ((await file.getOutline()) ?? []).map(({ title }) => title)
  await file.destroy()
  return { pages, outline }
}

it('writes files that another viewer shows the same, however often they are changed and saved', async () => {
  let bytes: Uint8Array = samplePdf([{ content: '1 0 0 rg 0 0 20 20 re f 2 0 0 2 0 0 cm' }, {}])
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
        .toForm(20, 20)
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
    expect(shown.pages[0]?.slice(0, 2)).toEqual([red, blue])
    expect(shown.pages[1]).toEqual([white, white, white, white])
  }
  expect((await shownElsewhere(bytes)).pages[0]).toEqual([red, blue, green, white])
})
