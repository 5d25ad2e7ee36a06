import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { drawPageRegion } from './drawing'
import { sinkFieldGrounds } from './field-grounds'
import { loadNodeEngine } from './node-engine'
import { name } from './objects/values'
import type { EnginePage } from './page'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

const colorAt = (page: EnginePage, x: number, y: number) =>
  drawPageRegion(page, { zoom: 1, rotation: 0, left: x, top: 300 - y, width: 1, height: 1 }, {}, ([r, g, b]) =>
    r && g && b ? 'white' : [r && 'red', g && 'green', b && 'blue'].filter(Boolean).join(),
  )

const look = (drawing: string) => ['/Subtype/Form/BBox[0 0 100 50]', drawing] as const
const field = (bottom: number, entries: string) =>
  `<</Subtype/Widget/T(${bottom})/DA(/F1 9 Tf)/Rect[10 ${bottom} 110 ${bottom + 50}]/MK<</BG[1 0 0]>>${entries}>>`
const MARKUP = '<</Subtype/Stamp/Rect[10 10 60 35]/AP<</N 1100 0 R>>>>'
const RED = '1 0 0 rg 0 0 100 50 re f'
const VALUE = '0 1 0 rg 60 30 10 10 re f'

/** Annotations that are drawn in this order. A blue markup covers a quarter of the field at the bottom. */
const openForm = (annotations: readonly string[], drawing = `${RED} ${VALUE}`) => {
  const numbers = annotations.map((_, index) => 1000 + index)
  const objects = Object.fromEntries(annotations.map((annotation, index) => [1000 + index, annotation]))
  const list = numbers.map((number) => `${number} 0 R`).join(' ')
  return EngineDocument.open(
    samplePdf([{ entries: `/Annots[${list}]` }], {
      catalog: `/AcroForm<</Fields[${list}]>>`,
      objects: { ...objects, 1100: look('0 0 1 rg 0 0 100 50 re f'), 1101: look(drawing) },
    }),
  )
}
const TEXT_FIELD = field(10, '/FT/Tx/V(x)/AP<</N 1101 0 R>>')

/** Where the markup lies, where nothing does, and where the field has its value */
const seen = (page: EnginePage) => [colorAt(page, 20, 20), colorAt(page, 100, 20), colorAt(page, 75, 45)]

it.each([
  ['a filled area', `${RED} ${VALUE}`],
  ['an area with its border', `q 1 0 0 rg 1 0 0 RG 0 0 100 50 re B Q ${VALUE}`],
  ['an area within another one', `0 1 0 rg 0 0 100 50 re f 1 0 0 rg 2 2 96 46 re f ${VALUE}`],
  ['an area that belongs to its text', `/Tx BMC q ${RED} Q q ${VALUE} Q EMC`],
  ['an area that is clipped first', `0 0 99 49 re W n ${RED} ${VALUE}`],
])('a ground that is %s hides nothing, nor does it where all fields are drawn last', async (_, drawing) => {
  const page = (await openForm([TEXT_FIELD, MARKUP], drawing)).page(0)
  expect(seen(page)).toEqual(['blue', 'red', 'green'])
  for (const _ of ['for its markups', 'for its file']) sinkFieldGrounds(page)
  page.annotations = page.annotations.toReversed()
  expect(seen(page)).toEqual(['blue', 'red', 'green'])
})

it.each([
  ['a mark that nearly fills its box', '0 1 0 rg 0 0 100 50 re f 1 0 0 rg 2 2 96 46 re f 0 1 0 rg 2 24 96 24 re f'],
  [
    'a value on a ground with round corners',
    `0 1 0 rg 5 0 m 95 0 l 100 50 l 0 50 l h f 1 0 0 rg 1 1 98 48 re f ${VALUE}`,
  ],
])('the ground of a field is all that it loses, and at once: %s', async (_, drawing) => {
  const page = (await openForm([TEXT_FIELD, MARKUP], drawing)).page(0)
  sinkFieldGrounds(page)
  page.annotations = []
  expect(seen(page)).toEqual(['red', 'red', 'red'])
})

it('a field that lies over a markup goes on hiding it', async () => {
  const page = (await openForm([MARKUP, TEXT_FIELD])).page(0)
  sinkFieldGrounds(page)
  expect(seen(page)).toEqual(['red', 'red', 'green'])
})

it('a field that viewers draw themselves keeps its colour, and hides nothing', async () => {
  const page = (await openForm([field(10, '/FT/Tx'), MARKUP])).page(0)
  sinkFieldGrounds(page)
  page.annotations = page.annotations.toReversed()
  expect(seen(page)).toEqual(['blue', 'red', 'red'])
})

it('a field that waits for a signature stays unseen', async () => {
  const page = (await openForm([field(10, '/FT/Sig'), MARKUP])).page(0)
  sinkFieldGrounds(page)
  expect(seen(page)).toEqual(['blue', 'white', 'white'])
})

it('a box that is ticked later hides nothing, and others with the same look keep theirs', async () => {
  const states = '/FT/Btn/AS/Off/AP<</N<</Off 1101 0 R/Yes 1101 0 R>>>>'
  const page = (await openForm([field(10, states), field(100, states), MARKUP])).page(0)
  sinkFieldGrounds(page)
  page.annotations = page.annotations.toReversed()
  const [, other, written] = page.annotations
  written?.assign({ AS: name('Yes'), V: name('Yes') })
  expect(seen(page)).toEqual(['blue', 'red', 'green'])
  expect(colorAt(page, 100, 110)).toBe('red')
  expect(other?.dictionary('MK')?.list('BG')).toEqual([1, 0, 0])
})
