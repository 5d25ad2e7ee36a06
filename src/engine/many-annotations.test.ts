import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { drawCopiedPage } from './drawing'
import { loadNodeEngine } from './node-engine'
import { PdfiumCopy } from './pdfium-copy'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

it('shows a page before its thousands of annotations', () => {
  const count = 6000
  const numbers = Array.from({ length: count }, (_, index) => 1001 + index)
  const annotation = '<</Type/Annot/Subtype/Square/Rect[0 0 100 300]/Contents(A note)/AP<</N 1000 0 R>>>>'
  const file = samplePdf(
    [
      {
        content: '1 0 0 rg 0 0 200 300 re f',
        entries: `/Annots[${numbers.map((number) => `${number} 0 R`).join(' ')}]`,
      },
    ],
    {
      objects: {
        1000: ['/Type/XObject/Subtype/Form/BBox[0 0 100 300]', '0 0 1 rg 0 0 100 300 re f'],
        ...Object.fromEntries(numbers.map((number) => [number, annotation])),
      },
    },
  )
  const copy = PdfiumCopy.open(file)
  const region = { zoom: 0.1, rotation: 0, left: 0, top: 0, width: 20, height: 30 } as const
  const page = { objectNumber: copy.pageObjectNumber(0), hasRareLetters: false }
  const colors = (pixels: Uint8ClampedArray) => [5, 15].map((x) => [...pixels.subarray(x * 4, x * 4 + 3)])
  const parts: number[][][] = []
  const whole = colors(drawCopiedPage(copy, page, region, { patience: 60_000 }, (part) => parts.push(colors(part))))
  const [red, blue] = [
    [255, 0, 0],
    [0, 0, 255],
  ]
  expect(parts[0]).toEqual([red, red])
  expect(whole).toEqual([blue, red])
  copy.close()
})

it('shows a page without reading its annotations one by one', async () => {
  const objects = { 1000: '<</Type/Annot/Subtype/Square/Rect[0 0 9 9]>>' }
  const document = await EngineDocument.open(samplePdf([{ entries: '/Annots[1000 0 R]' }], { objects }))
  document.readPage(document.page(0), () => undefined)
  const read = [...document.objects.pdf.context.registry.getLoadedObjects()].map(([ref]) => ref.objectNumber)
  expect(read).not.toContain(1000)
})
