import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { loadNodeEngine } from './node-engine'
import { readPageCharacters } from './page-characters'
import { eachPageSegment } from './page-paths'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

const round = ({ x, y }: { x: number; y: number }) => [Math.round(x), Math.round(y)]

it('finds letters where they stand, turned and slanted ones too', async () => {
  const turned = (degrees: number, x: number, y: number, text: string) => {
    const angle = (degrees * Math.PI) / 180
    const [cos, sin] = [Math.cos(angle).toFixed(6), Math.sin(angle).toFixed(6)]
    return `BT /F1 20 Tf ${cos} ${sin} -${sin} ${cos} ${x} ${y} Tm (${text}) Tj ET`
  }
  const document = await EngineDocument.open(
    samplePdf([
      { content: [turned(0, 20, 50, 'HI'), turned(90, 100, 100, 'V'), turned(30, 120, 200, 'M')].join('\n') },
    ]),
  )
  const characters = readPageCharacters(document.page(0))
  expect(
    characters
      .map(({ text }) => text)
      .join('')
      .replace(/\s+/g, ' '),
  ).toBe('HI V M')
  const quadOf = (letter: string) => {
    const quad = characters.find(({ text }) => text === letter)?.quad
    if (!quad) throw new Error(`No ${letter}`)
    return quad
  }
  expect(round(quadOf('H').bottomLeft)[0]).toBe(20)
  expect(round(quadOf('H').bottomRight)[0]).toBe(round(quadOf('I').bottomLeft)[0])
  // Written upwards: its baseline runs up the page, its top points left.
  const up = quadOf('V')
  expect(up.bottomRight.y).toBeGreaterThan(up.bottomLeft.y + 5)
  expect(up.topLeft.x).toBeLessThan(up.bottomLeft.x - 5)
  const slanted = quadOf('M')
  const angle = Math.atan2(slanted.bottomRight.y - slanted.bottomLeft.y, slanted.bottomRight.x - slanted.bottomLeft.x)
  expect((angle * 180) / Math.PI).toBeCloseTo(30, 1)
})

it('finds letters that are drawn as one where their form is placed', async () => {
  const content = 'BT /F1 40 Tf 40 80 Td /Span<</ActualText(ffi)>>BDC (x) Tj EMC ET'
  const document = await EngineDocument.open(
    samplePdf([{ content: '.5 0 0 .5 100 50 cm /F Do', entries: '/Resources<</XObject<</F 1000 0 R>>>>' }], {
      objects: {
        1000: ['/Type/XObject/Subtype/Form/BBox[0 0 400 400]/Resources<</Font<</F1 1001 0 R>>>>', content],
        1001: '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
      },
    }),
  )
  const characters = readPageCharacters(document.page(0))
  expect(characters.map(({ text }) => text).join('')).toBe('ffi')
  const [first, , last] = characters.map(({ quad }) => quad)
  expect(first && round(first.bottomLeft)).toEqual([120, 90])
  expect(last && round(last.bottomRight)).toEqual([130, 90])
})

it('hands out the lines of a page, through forms and matrices', async () => {
  const document = await EngineDocument.open(
    samplePdf([{ content: '2 0 0 2 10 0 cm 0 0 10 20 re S /F Do', entries: '/Resources<</XObject<</F 1000 0 R>>>>' }], {
      objects: { 1000: ['/Type/XObject/Subtype/Form/BBox[0 0 99 99]/Matrix[1 0 0 1 5 5]', '0 0 m 1 1 2 2 30 0 c S'] },
    }),
  )
  const segments: number[][] = []
  eachPageSegment(document.page(0), (x1, y1, x2, y2) => segments.push([x1, y1, x2, y2]))
  expect(segments).toContainEqual([10, 0, 30, 0])
  expect(segments).toContainEqual([10, 40, 10, 0])
  expect(segments).toContainEqual([20, 10, 80, 10])
  expect(segments).toHaveLength(5)
})
