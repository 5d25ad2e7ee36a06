import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import type { EnginePage } from '@/engine/page'
import { readPageCharacters, readPlainText } from '@/engine/page-characters'
import { getPageDrawings, readPageMeasurementScale } from '@/pdf-worker/annotations/drawing-scales'
import type { Worker } from '../../files/worker-pool'
import { fontOf } from './lettering/typefaces'
import { plotDrawing } from './plot'
import { createPlotter } from './plotter'
import { readDrawing } from './reading/reader'
import { refuseUnreadable } from './refusals'
import {
  circle,
  dimension,
  filling,
  line,
  mast,
  type Place,
  paragraphs,
  picture,
  polyline,
  rectangle,
  SampleDrawing,
  text,
  tolerance,
} from './sample-drawing'
import { colorAt, drawingFonts, frame, plot, square } from './sample-pages'

beforeAll(loadNodeEngine)

const pagesOf = (document: EngineDocument): EnginePage[] =>
  Array.from({ length: document.pageCount }, (_, index) => document.page(index))

/** In millimetres */
const sizeOf = ({ mediaBox: { right, top } }: EnginePage) => [right, top].map((side) => Math.round((side / 72) * 25.4))

it.each<[string, (drawing: SampleDrawing) => unknown, { readonly black: Place; readonly white: Place }]>([
  [
    'polylines with arcs and a breadth',
    (drawing) =>
      drawing.add([
        polyline(
          [
            [50, 100, 1],
            [150, 100],
          ],
          { isClosed: false, breadth: 4 },
        ),
      ]),
    { black: [100, 51], white: [100, 100] },
  ],
  [
    'fillings with their holes',
    (drawing) => drawing.add([filling(square(50, 50, 100), square(80, 80, 40))]),
    { black: [60, 60], white: [100, 100] },
  ],
  [
    'nothing in their holes, where a filling is of the usual style',
    (drawing) =>
      drawing.add([Object.assign(filling(square(50, 50, 100), square(70, 70, 60), square(90, 90, 20)), { style: 1 })]),
    { black: [60, 60], white: [100, 100] },
  ],
  [
    'what lies behind the lines of a hatch',
    (drawing) => drawing.addGround(filling(square(50, 50, 100)), 7),
    { black: [100, 100], white: [160, 100] },
  ],
  [
    'whole discs, whose border is two half circles',
    (drawing) =>
      drawing.add([
        filling([
          [50, 100, 1],
          [150, 100, 1],
        ]),
      ]),
    { black: [100, 140], white: [160, 140] },
  ],
  [
    'blocks where they stand, turned and as large as there',
    (drawing) =>
      drawing.insert([filling(square(0, 0, 10))], [{ at: [100, 100], turn: Math.PI, scale: 3 }, { at: [200, 100] }]),
    { black: [75, 75], white: [105, 105] },
  ],
  [
    'what is white on a dark screen in black',
    (drawing) => drawing.add([filling(square(50, 50, 50))], { name: 'Walls', color: 7 }),
    { black: [60, 60], white: [110, 110] },
  ],
  [
    'pictures that lie in the drawing itself',
    (drawing) =>
      drawing.add([
        picture([50, 50], 100, [
          [0xffffff, 0xffffff],
          [0x000000, 0xffffff],
        ]),
      ]),
    { black: [60, 60], white: [60, 140] },
  ],
])('draws %s', async (_, fill, { black, white }) => {
  const drawing = new SampleDrawing().add(frame())
  fill(drawing)
  const page = (await plot(drawing)).page(0)
  expect([black, white].map((place) => colorAt(page, place))).toEqual(['000000', 'ffffff'])
})

it.each([
  ['yellow dark enough to be read', 2, '', 'cccc00', 'ffff00'],
  ['what is nearly white black, and its areas as they are', 254, '', '000000', 'dbdbdb'],
  ['black what the template for bodies has in pale blue', [194, 206, 214] as const, '', '000000', '000000'],
  ['all as it is with the pens of the program', 1, 'acad.ctb', 'ff0000', 'ff0000'],
  ['all black with pens for that', 1, 'monochrome.ctb', '000000', '000000'],
  ['lines black and areas grey with an office’s own pens', 1, 'Plans A1.ctb', '000000', '8b8b8b'],
])('plots %s', async (_, color, pens, ink, area) => {
  const things = [polyline(square(50, 50, 50), { breadth: 4 }), filling(square(120, 50, 50))]
  const drawing = new SampleDrawing().plotWith(pens).add(frame()).add(things, { name: 'Walls', color })
  const page = (await plot(drawing)).page(0)
  expect([colorAt(page, [50, 70]), colorAt(page, [140, 70])]).toEqual([ink, area])
})

it('makes layers that can be hidden, without those that are never plotted', async () => {
  const drawing = new SampleDrawing()
    .add(frame())
    .add([line([10, 10], [20, 20])], { name: 'Стены' })
    .add([text('Sofa', [50, 50])], { name: 'Furniture', color: 1 })
    .add([text('frozen', [50, 60])], { name: 'Old', isFrozen: true })
    .add([text('switched off', [50, 70])], { name: 'Notes', isOn: false })
    .add([text('help line', [50, 80])], { name: 'Defpoints', isPlotted: false })
  const document = await plot(drawing)
  expect(document.layers.groups.map(({ name }) => name)).toEqual(expect.arrayContaining(['Стены', 'Furniture']))
  expect(readPlainText(document.page(0))).toBe('A4\r\nSofa')
})

it('hides the texts of an insert with its layer, as all that stands in its block, and gives them no page', async () => {
  const sample = new SampleDrawing()
    .add([...frame(), text('B', [1000, 100])])
    .insert([circle([0, 0], 8)], [{ at: [1000, 100] }])
  const drawing = readDrawing(sample.toBytes())
  const [border, size, label, insert] = drawing.model.things
  if (!border || !size || !label || insert?.kind !== 'insert') throw new Error('Something is missing.')
  const grid = { ...insert, texts: [label], layer: { ...insert.layer, name: 'Grid', isPlotted: false } }
  const pdf = await plotDrawing({ ...drawing, model: { things: [border, size, grid] } }, drawingFonts)
  expect(pagesOf(await EngineDocument.open(pdf)).map(readPlainText)).toEqual(['A4'])
})

it.each([
  ['signs that no keyboard has', text('%%c50 %%p0.5 45%%d 100%%%', [20, 20]), 'Ø50 ±0.5 45° 100%'],
  ['signs of tolerances', paragraphs('{\\fAIGDT|b0|i0;n}50 {\\Fgdt;j}0.1', [20, 100]), 'Ø50 ⊕0.1'],
  ['tolerances without their empty parts', tolerance('{\\Fgdt;j}%%v0.1%%vA%%v%%v', [20, 100]), '⊕ | 0.1 | A'],
  ['Russian and Greek', text('Жилой дом, Κάτοψη', [20, 20]), 'Жилой дом, Κάτοψη'],
  ['Chinese', text('一层平面图', [20, 20]), '一层平面图'],
  ['Japanese', text('平面図 キッチン', [20, 20]), '平面図 キッチン'],
  ['Korean', text('평면도 주방', [20, 20]), '평면도 주방'],
  ['Hebrew', paragraphs('חדר שינה 12', [20, 100]), 'חדר שינה 12'],
  ['Arabic', text('مخطط الطابق الأول', [20, 20]), 'مخطط الطابق الأول'],
  ['formatted words', paragraphs('{\\fArial|b1|i0;\\C1;Bath} 5.2 m\\U+00B2', [20, 100]), 'Bath 5.2 m²'],
  ['the numbers of sheets', paragraphs('A-101', [20, 100], { breadth: 5 }), 'A-101'],
  ['lines that break', paragraphs('Kitchen with a\\Plarder', [20, 100], { breadth: 30 }), 'Kitchen\nwith a\nlarder'],
])('writes %s as words that can be searched', async (_, entity, words) => {
  const document = await plot(new SampleDrawing().add([...frame(), entity]))
  expect(readPlainText(document.page(0)).replaceAll('\r', '')).toBe(`A4\n${words}`)
})

it.each([
  ['as long as the drawing says', '\\pi20;M', { M: 20 }],
  ['of so many letters', '\\pxi4;M', { M: 20 }],
  ['to the left of the frame', '\\pi-20;M', { M: -20 }],
  ['of lists', '\\pxi-3,l4,t4;1.\tM', { 1: 5, M: 20 }],
  ['none, and words that fill their line', '\\pqj;B MMMMMMMM WWWWWWWWWWWWWWWW', { B: 0, M: 53.4 }],
])('paragraphs have indents: %s', async (_, words, expected) => {
  const entity = paragraphs(words, [50, 100], { breadth: 100 })
  const page = (await plot(new SampleDrawing().add([...frame(), entity]))).page(0)
  const start = (sign: string) => readPageCharacters(page).find(({ text }) => text === sign)?.origin.x ?? 0
  for (const [sign, place] of Object.entries(expected)) expect((start(sign) / 72) * 25.4 - 50).toBeCloseTo(place, 0)
})

it('knows how wide letters are by the name of their font as well as by its file', () => {
  expect(fontOf('ISOCPEUR').width).toBe(fontOf('isocpeur.ttf').width)
})

it('an empty line at its end doesn’t lift a text that stands on its bottom', async () => {
  const entity = Object.assign(paragraphs('M\\P', [50, 100]), { attachmentPoint: 7 })
  const page = (await plot(new SampleDrawing().add([...frame(), entity]))).page(0)
  const letter = readPageCharacters(page).find(({ text }) => text === 'M')
  expect(((letter?.origin.y ?? 0) / 72) * 25.4).toBeCloseTo(100, 0)
})

const moved = (by: number) => [
  rectangle(by, 0, by + 420, 297),
  ...Array.from({ length: 8 }, (_, at) => text(`Room ${at}`, [by + 50, 30 * at + 20])),
]

const rows = (count: number, [x, y]: Place, height: number) =>
  Array.from({ length: count }, (_, at) => text(`Row ${at}`, [x, y + at * height], height))

it.each<[string, SampleDrawing, readonly (readonly number[])[], number]>([
  [
    'a sheet that somebody has laid out, and nothing twice',
    new SampleDrawing()
      .add([rectangle(0, 0, 8000, 6000), circle([4000, 3000], 1000)])
      .layOut({ entities: [text('Ground floor', [20, 15])], centre: [4000, 3000], scale: 50 }),
    [[297, 210]],
    50,
  ],
  [
    'all holes of a plate that isn’t drawn',
    new SampleDrawing().add(
      Array.from({ length: 50 }, (_, at) => circle([(at % 10) * 30, Math.floor(at / 10) * 30], 1)),
    ),
    [[297, 210]],
    1,
  ],
  [
    'thousands of lines without a word, so large that they can be told apart',
    new SampleDrawing().insert(
      Array.from({ length: 70 }, (_, at) => line([at / 7, 0], [at / 7, 10])),
      Array.from({ length: 300 }, (_, at) => ({ at: [(at % 20) * 10, Math.floor(at / 20) * 10] as const })),
    ),
    [[594, 420]],
    0.5,
  ],
  [
    'sheets beside the paper, as large as it or as their frames',
    new SampleDrawing().add([circle([4000, 3000], 1000)]).layOut({
      entities: [text('Cellar', [20, 15]), ...moved(400), rectangle(1010, 10, 1287, 200), text('Roof', [1020, 15])],
      ...{ centre: [4000, 3000], scale: 50 },
    }),
    [
      [297, 210],
      [420, 297],
      [297, 210],
    ],
    50,
  ],
  [
    'sheets side by side in the model',
    new SampleDrawing().add([...moved(0), ...moved(1000)]),
    [
      [420, 297],
      [420, 297],
    ],
    1,
  ],
  [
    'a sheet whose title block sticks out a little',
    new SampleDrawing().add([
      ...[rectangle(0, 0, 419, 297), ...moved(0).slice(1)],
      ...[rectangle(220, 1, 420, 61), ...rows(8, [225, 5], 6)],
    ]),
    [[420, 297]],
    1,
  ],
  [
    'all floors of a house that lie on each other as boxes',
    new SampleDrawing().add(
      [0, 20, 40, 60].flatMap((floor) => [rectangle(0, floor, 100, floor + 20), ...rows(16, [5, floor + 1], 1)]),
    ),
    [[297, 210]],
    0.5,
  ],
  [
    'a drawing in which boxes overlap',
    new SampleDrawing().add([
      ...[rectangle(0, 20, 200, 120), rectangle(0, 0, 200, 100)],
      ...[...rows(16, [5, 10], 4), ...rows(8, [5, 102], 2), ...rows(8, [50, 102], 2)],
    ]),
    [[297, 210]],
    1,
  ],
  [
    'a plan without a sheet, in a round scale, and none for empty texts beside it',
    new SampleDrawing().add([
      ...[rectangle(0, 0, 12_000, 9_000), text('Hall', [5000, 5000], 250)],
      ...[text('', [90_000, 0]), text(' ', [0, 90_000])],
    ]),
    [[297, 210]],
    50,
  ],
  [
    'a sheet with a frame of an odd size, which fills its paper',
    new SampleDrawing().add([rectangle(0, 0, 445.5, 315), ...moved(0).slice(1)]),
    [[297, 210]],
    1.53,
  ],
  [
    'a plan with a frame of an odd size, in a round scale',
    new SampleDrawing().add([rectangle(0, 0, 44550, 31500), ...rows(16, [1000, 1000], 1800)]),
    [[297, 210]],
    200,
  ],
  [
    'a drawing that its only window shows as a dot, beside one that is shown well',
    new SampleDrawing()
      .add([rectangle(0, 0, 8000, 6000), rectangle(200_000, 0, 208_000, 6000), text('Attic', [204_000, 3000], 250)])
      .layOut({ entities: [], centre: [4000, 3000], scale: 50 })
      .layOut({ entities: [], centre: [104_000, 3000], scale: 2000 }),
    [
      [297, 210],
      [420, 297],
    ],
    50,
  ],
  [
    'a plan, which a stray line far beside it doesn’t make a dot',
    new SampleDrawing().add([
      ...Array.from({ length: 50 }, (_, at) => circle([6000, 4500], 4000 + at)),
      line([30_000, 0], [31_000, 0]),
    ]),
    [[297, 210]],
    50,
  ],
  [
    'what a sheet leaves out, as wide as what lies half in it',
    new SampleDrawing()
      .add([...Array.from({ length: 30 }, () => circle([7500, 3000], 1000)), line([8510, 3000], [40_000, 3000])])
      .add([rectangle(12_000, 0, 39_000, 6000), text('Garage', [20_000, 1000], 150)])
      .layOut({ entities: [text('Hall', [20, 15])], centre: [4000, 3000], scale: 50 }),
    [
      [297, 210],
      [420, 297],
    ],
    50,
  ],
])('has a page for %s', async (_, drawing, sizes, factor) => {
  const document = await plot(drawing)
  expect(pagesOf(document).map(sizeOf)).toEqual(sizes)
  expect(readPageMeasurementScale(document, 0)).toMatchObject({ factor, unit: 'mm' })
})

it('measures each view of a sheet by its own dimensions, also where all is drawn on the sheet itself', async () => {
  const along = (bottom: number, words: string, count: number) =>
    Array.from({ length: count }, (_, at) => dimension([50, bottom + at], [90, bottom + at], words))
  const drawing = new SampleDrawing().layOut({
    entities: [...along(150, '200', 4), ...along(20, '800', 3)],
    ...{ centre: [0, 0], scale: 1 },
  })
  const { drawings } = getPageDrawings(await plot(drawing), 0)
  expect(drawings.map(({ scale }) => scale.factor)).toEqual([5, 20])
})

it('shows the views of a machine part on its sheet alone', async () => {
  const drawing = new SampleDrawing()
    .layOut({ entities: [text('Flange', [20, 15])], centre: [0, 200], scale: 1, isOfView: true, isFromFront: true })
    .insert([rectangle(0, 0, 100, 20)], [{ at: [0, 0] }])
  expect((await plot(drawing)).pageCount).toBe(1)
})

it('shows through each window of a machine part the view that belongs to it: all lie on each other', async () => {
  const drawing = new SampleDrawing()
    .add([text('from above', [0, 0])])
    .layOut({ entities: [text('Flange', [20, 15])], centre: [0, 0], scale: 1, isOfView: true })
    .add([text('from the side', [0, 0])])
  expect(readPlainText((await plot(drawing)).page(0))).toBe('from the side\r\nFlange')
})

it('shows how high things are in views from the front, and measures it', async () => {
  const drawing = new SampleDrawing()
    .add([mast([0, 0], 100), Object.assign(filling(square(20, 20, 100)), { normal: { x: 0, y: -1, z: 0 } })])
    .layOut({ entities: [text('Front', [20, 15])], centre: [0, 0], scale: 2, isFromFront: true })
  const document = await plot(drawing)
  const page = document.page(0)
  expect(colorAt(page, [148, 130])).not.toBe('ffffff')
  expect(colorAt(page, [180, 140])).toBe('000000')
  expect(readPageMeasurementScale(document, 0)).toMatchObject({ factor: 2, unit: 'mm' })
})

it('shows what the window of a sheet shows, also where it was written before the sheet itself', async () => {
  const drawing = new SampleDrawing()
    .add([text('Bath', [4000, 3000], 250)])
    .layOut({ entities: [text('A1', [20, 15])], centre: [4000, 3000], scale: 50, isFirst: true })
  expect(readPlainText((await plot(drawing)).page(0))).toBe('Bath\r\nA1')
})

/** A process that runs out of memory */
const startBreaking = (): Worker => ({
  on: (event, listener) => event === 'exit' && setTimeout(listener),
  postMessage: () => undefined,
  terminate: () => undefined,
})

it.each([
  ['at the angle at which it was last seen: no length is true there', 300, [], [210, 297], undefined],
  ['from above, where words can be read from there', 300, [text('Base', [20, 20])], [297, 210], 1],
  ['from above, where it is a plate', 10, [], [297, 210], 1],
])('shows a part %s', async (_, height, words, size, factor) => {
  const corners = [
    [0, 0],
    [200, 0],
    [200, 120],
    [0, 120],
  ] as const
  const part = [rectangle(0, 0, 200, 120), ...corners.map((corner) => mast(corner, height))]
  const document = await plot(new SampleDrawing().add([...part, ...words]).seeFrom([-1, -1, 1]))
  expect(sizeOf(document.page(0))).toEqual(size)
  expect(readPageMeasurementScale(document, 0)?.factor).toBe(factor)
})

const SAVED_1992 = 'AC1009'
const LOCKED = Uint8Array.from({ length: 200 }, (_, at) => (at === 0x18 ? 1 : 'AC1032'.charCodeAt(at) || 0))

it.each<[string, () => unknown, RegExp]>([
  ['an empty file', () => refuseUnreadable(new Uint8Array()), /empty/],
  ['another kind of file', () => refuseUnreadable(new TextEncoder().encode('%PDF-1.7')), /no DWG/],
  ['one of an old program', () => refuseUnreadable(new TextEncoder().encode(SAVED_1992)), /before 1997/],
  ['one with a password', () => refuseUnreadable(LOCKED), /password/],
  ['a drawing without anything', () => plot(new SampleDrawing()), /Nothing is drawn/],
  ['one that is too large', () => createPlotter(startBreaking).plot('', new AbortController().signal), /too large/],
])('refuses %s, and says why', async (_, refuse, reason) => {
  await expect((async () => refuse())()).rejects.toThrow(reason)
})
