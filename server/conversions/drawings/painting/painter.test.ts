import { beforeAll, expect, it } from 'vitest'
import { loadNodeEngine } from '@/engine/node-engine'
import type { EnginePage } from '@/engine/page'
import { readPageCharacters } from '@/engine/page-characters'
import { filling, type Place, paragraphs, polyline, SampleDrawing, type SampleLayer, text } from '../sample-drawing'
import { colorAt, frame, plot, square } from '../sample-pages'
import {
  bringToFront,
  broad,
  changeWindow,
  cover,
  dashed,
  ellipse,
  hangingOn,
  hatching,
  inColumns,
  inserted,
  leader,
  mirrored,
  ofInsert,
  spline,
  textUpTo,
  unsorted,
} from '../sample-things'

beforeAll(loadNodeEngine)

type Entities = Parameters<SampleDrawing['add']>[0]

const plotPage = async (drawing: SampleDrawing): Promise<EnginePage> => (await plot(drawing)).page(0)

const plotThings = (things: Entities, on?: SampleLayer) => plotPage(new SampleDrawing().add(frame()).add(things, on))

it.each<[string, Entities, { readonly black: Place; readonly white: Place }]>([
  ['what covers others', [filling(square(50, 50, 100)), cover([50, 50], 50)], { black: [120, 120], white: [75, 75] }],
  [
    'blocks about their own point',
    [inserted([filling(square(5, 5, 10))], [100, 100], { base: [5, 5], turn: Math.PI })],
    { black: [92, 92], white: [88, 88] },
  ],
  [
    'parts that are seen from behind',
    [mirrored(polyline(square(-150, 50, 50), { breadth: 4 }))],
    { black: [150, 75], white: [50, 75] },
  ],
  [
    'lines with gaps',
    [dashed(polyline(square(50, 50, 100), { breadth: 4 }), 20)],
    { black: [60, 50], white: [80, 50] },
  ],
  ['areas with a pattern', [broad(hatching([50, 50], 100, 20, 10))], { black: [65, 100], white: [75, 100] }],
  [
    'areas of which nobody tells the outer border',
    [unsorted(filling(square(50, 50, 100)))],
    { black: [100, 100], white: [160, 100] },
  ],
  [
    'curves that are steered by points',
    [broad(spline([50, 50], [50, 150], [150, 150], [150, 50]))],
    { black: [100, 125], white: [100, 150] },
  ],
  ['ellipses', [broad(ellipse([100, 100], 60, 30))], { black: [100, 130], white: [100, 160] }],
  [
    'the arrows of leaders',
    [
      leader(
        [
          [50, 50],
          [150, 50],
        ],
        30,
      ),
    ],
    { black: [75, 52], white: [90, 52] },
  ],
])('draws %s', async (_, entities, { black, white }) => {
  const page = await plotThings(entities)
  expect([black, white].map((place) => colorAt(page, place))).toEqual(['000000', 'ffffff'])
})

it('draws things in the order that somebody has chosen', async () => {
  const white = cover([50, 50], 50)
  const drawing = new SampleDrawing().add([...frame(), white, filling(square(50, 50, 100))])
  bringToFront(white)
  const page = await plotPage(drawing)
  expect([colorAt(page, [120, 120]), colorAt(page, [75, 75])]).toEqual(['000000', 'ffffff'])
})

it('shows the model through a window turned as there, with the layers that are seen there', async () => {
  const title = text('Plan', [20, 15])
  const drawing = new SampleDrawing()
    .add([filling(square(10, -5, 10))])
    .add([filling(square(-20, -5, 10))], { name: 'Furniture' })
    .layOut({ entities: [title], centre: [0, 0], scale: 1 })
  changeWindow(title, { turn: Math.PI / 2, hidden: 'Furniture' })
  const page = await plotPage(drawing)
  expect([colorAt(page, [148, 120]), colorAt(page, [148, 90])]).toEqual(['000000', 'ffffff'])
})

it('lets an insert decide on what its block leaves open: the layer, and a colour', async () => {
  const things = [filling(square(0, 0, 10)), ofInsert(filling(square(20, 0, 10)))]
  const page = await plotThings([inserted(things, [50, 50], { color: 5 })], { name: 'Walls', color: 1 })
  expect([colorAt(page, [55, 55]), colorAt(page, [75, 55])]).toEqual(['ff0000', '0000ff'])
})

it.each([
  ['as long as they were', textUpTo('NN', [100, 100], [115, 100]), [100, 100], [108, 100]],
  ['in columns', inColumns(paragraphs('N\\PN', [100, 100]), { width: 50, gap: 10, height: 6 }), [100, 95], [160, 95]],
  ['above and left of where they hang', hangingOn(9, paragraphs('N\\PN', [100, 100])), [95, 108], [95, 100]],
])('texts stand %s', async (_, entity, ...expected) => {
  const letters = readPageCharacters(await plotThings([entity])).filter((letter) => letter.text === 'N')
  expect(letters.map(({ origin: { x, y } }) => [x, y].map((side) => Math.round((side / 72) * 25.4)))).toEqual(expected)
})
