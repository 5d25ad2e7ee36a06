import { expect, it } from 'vitest'
import type { Drawing, WrittenLength } from '../records'
import { assumedRuler, findRuler, unitOfSheets } from './lengths'

const MILLIMETRES = 4
const INCHES = 1
const CENTIMETRES = 5
const METRES = 6

const drawingIn = (unit: number, isMetric = unit === MILLIMETRES) => ({ unit, isMetric }) as Drawing

/** In the drawing's units beside what is written there */
const lengthsOf = (written: Readonly<Record<string, number>>, height = 2.5): WrittenLength[] =>
  Object.entries(written).map(([text, length]) => ({ text, length, height }))

it.each<[string, Drawing, Readonly<Record<string, number>>, unit: number, format: object, height?: number]>([
  ['millimetres', drawingIn(MILLIMETRES), { 2400: 2400, 900: 900, '1200': 1200 }, 1, { unit: 'mm', precision: 0 }],
  ['metres', drawingIn(MILLIMETRES), { '3.25': 3.25, '.90': 0.9, '.15': 0.15 }, 1000, { unit: 'm', precision: 2 }, 0.2],
  ['metres that are drawn in centimetres', drawingIn(MILLIMETRES), { '3.25': 325, '0.90': 90 }, 10, { unit: 'm' }, 20],
  ['the parts of a machine', drawingIn(MILLIMETRES), { '36.89': 36.89, '18.16': 18.16 }, 1, { unit: 'mm' }, 1.8],
  [
    'feet and inches',
    drawingIn(INCHES),
    { '12\'-6"': 150, "8'": 96, '3 1/2"': 3.5 },
    25.4,
    { unit: 'fractional_ft_in' },
  ],
  ['millimetres in an empty drawing of inches', drawingIn(INCHES), { 3400: 3400, 250: 250 }, 1, { unit: 'mm' }],
  ['a view that is drawn twice as large', drawingIn(MILLIMETRES), { 25: 50, 40: 80, 12: 24 }, 0.5, { unit: 'mm' }],
  [
    'most of them, where somebody has typed another',
    drawingIn(MILLIMETRES),
    { 50: 50, 70: 70, 80: 80, 999: 20 },
    1,
    {},
  ],
])('lengths follow from what is written: %s', (_, drawing, written, unit, format, height) => {
  const ruler = findRuler(lengthsOf(written, height), drawing)
  expect(ruler?.unit).toBeCloseTo(unit, 6)
  expect(ruler?.format).toMatchObject(format)
})

it.each<[string, Drawing, Readonly<Record<string, number>>, height: number, isGuess: boolean]>([
  ['surely inches', drawingIn(INCHES), { '1.625': 1.625, '3.75': 3.75, '0.5': 0.5 }, 0.18, false],
  ['inches, or the metres of a house', drawingIn(INCHES), { '3.3': 3.3, '4.4': 4.4, '1.25': 1.25 }, 0.18, true],
  ['surely millimetres', drawingIn(MILLIMETRES), { 395: 395, 138: 138, R22: 22 }, 15, false],
  ['millimetres, or the centimetres of a house', drawingIn(MILLIMETRES), { 395: 395, 138: 138 }, 15, true],
])('numbers are %s', (_, drawing, written, height, isGuess) => {
  expect(findRuler(lengthsOf(written, height), drawing)).toMatchObject({ isGuess })
})

it('numbers count the same on all pages, also where few are written', () => {
  const known = findRuler(lengthsOf({ 50: 50, 70: 70 }), drawingIn(MILLIMETRES))
  expect(findRuler(lengthsOf({ '9.53': 9.53 }, 0.2), drawingIn(MILLIMETRES), known)).toMatchObject({ unit: 1 })
})

it('nothing follows from lengths that contradict each other', () => {
  const written = lengthsOf({ 10: 3, 20: 17, 30: 90, 40: 44 })
  expect(findRuler(written, drawingIn(MILLIMETRES))).toBeUndefined()
})

it.each([
  ['what the file says', MILLIMETRES, [], { unit: 1, isGuess: false }],
  ['a guess where it says inches, as many do by themselves', INCHES, [], { unit: 25.4, isGuess: true }],
  ['inches where the sheets have such scales', INCHES, [48 / 25.4, 96 / 25.4], { unit: 25.4, isGuess: false }],
  ['millimetres where the sheets have such scales', INCHES, [50, 100], { unit: 1 }],
])('without any, a unit is %s', (_, unit, scales, expected) => {
  const windows = scales.map((scale) => ({ view: [1 / scale, 0, 0, 1 / scale, 0, 0] }))
  const layouts = [{ unit: 1, windows, block: { things: [] } }] as unknown as Drawing['layouts']
  expect(assumedRuler(drawingIn(unit), layouts)).toMatchObject(expected)
})

it.each([
  ['as the file says it', 'Scale 1:50', 50, MILLIMETRES],
  ['centimetres', 'SCALA: 1:20', 2, CENTIMETRES],
  ['metres', 'Planta 1:100 ', 0.1, METRES],
  ['as the file says it, where the sheet has another scale', 'M 1:50', 35, MILLIMETRES],
  ['as the file says it, on the tenth of ten sheets', '1/10', 1, MILLIMETRES],
])('a sheet with its scale on it is %s', (_, text, scale, expected) => {
  const windows = [{ view: [1 / scale, 0, 0, 1 / scale, 0, 0] }]
  const layouts = [{ unit: 1, windows, block: { things: [{ kind: 'line', text }] } }] as unknown as Drawing['layouts']
  expect(unitOfSheets({ ...drawingIn(MILLIMETRES), layouts })).toBe(expected)
})
