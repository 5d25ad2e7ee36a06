import { beforeAll, expect, it, vi } from 'vitest'
import { rectHeight, rectWidth, transformRect } from '@/core/geometry/rectangles'
import { EngineDocument } from '@/engine/document'
import { loadPdfEngine } from '@/engine/loader'
import { samplePdf } from '@/engine/sample-pdf'
import { getPageAnnotations } from '../pages'

beforeAll(() => loadPdfEngine())

// The first one, for fonts are fetched once.
it('fetches no large font for a single sign, and lets no drawing of the page wait for one', async () => {
  const fetched = vi.spyOn(globalThis, 'fetch')
  const entries = '/Annots[<</Subtype/FreeText/Rect[0 0 99 20]/Contents<feff65e52713>/DA(0 g /Helv 14 Tf)>>]'
  const document = await EngineDocument.open(samplePdf([{ entries }]))
  const fetchedInTurn: number[] = []
  await getPageAnnotations(document, 0, async (work) => {
    const before = fetched.mock.calls.length
    const result = await work()
    fetchedInTurn.push(fetched.mock.calls.length - before)
    return result
  })
  expect(fetchedInTurn).toEqual([0, 0])
  expect(fetched.mock.calls.filter(([url]) => /JP|KR|Hans/.test(String(url)))).toEqual([])
})

const LONG = 'Please check the illumination of all little windows until Friday.'

it.each([
  ['with two lines, which are three in our letters', LONG, [204, 36], [204, 47.04]],
  ['with more room than it needs', LONG, [204, 80], [204, 80]],
  ['with one line, which stays whole', 'Measure some more beams', [175, 17], [185, 17]],
  ['with one line that ends at the right', 'Measure some more beams', [175, 17], [185, 17], 2],
])('a text box of another program %s', async (_, words, [width = 0, height = 0], size, alignment = 0) => {
  const entries = `/Annots[<</Subtype/FreeText/Rect[20 100 ${20 + width} ${100 + height}]/Contents(${words})
/DA(0 g /Helv 14 Tf)/BS<</W 0>>/Q ${alignment}>>]`
  const document = await EngineDocument.open(samplePdf([{ entries }], { inherited: '/MediaBox[0 0 400 300]' }))
  const [record] = Object.values(await getPageAnnotations(document, 0))
  const { bounds, matrix } = record?.annotation ?? {}
  const box = bounds && matrix && transformRect(bounds, matrix)
  expect(box).toMatchObject({
    ...(alignment ? { right: expect.closeTo(20 + width) } : { left: 20 }),
    bottom: 100 + height,
  })
  expect(box && [rectWidth(box), rectHeight(box)]).toEqual(size.map((length) => expect.closeTo(length, 0)))
})

it('a text box of another program that ends at the right stays in its place when its drawing is turned and larger', async () => {
  const entries = `/Annots[<</Subtype/FreeText/Rect[100 50 117 225]/Contents(Beams)/DA(0 g /Helv 14 Tf)/BS<</W 0>>/Q 2
/AP<</N 1000 0 R>>>>]`
  const objects = { 1000: ['/Subtype/Form/BBox[0 0 350 34]/Matrix[0 1 -1 0 0 0]', ''] } as const
  const document = await EngineDocument.open(samplePdf([{ entries }], { objects }))
  const [record] = Object.values(await getPageAnnotations(document, 0))
  const { bounds, matrix } = record?.annotation ?? {}
  const [left, bottom, right, top] = [100, 50, 117, 225].map((side) => expect.closeTo(side, 0))
  expect(bounds && matrix && transformRect(bounds, matrix)).toEqual({ left, top: bottom, right, bottom: top })
})
