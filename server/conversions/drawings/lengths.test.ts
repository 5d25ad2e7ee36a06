import { expect, it } from 'vitest'
import { assumedRuler, findRuler } from './lengths'
import type { Drawing, WrittenLength } from './records'

const MILLIMETRES = 4
const INCHES = 1

const drawingIn = (unit: number, isMetric = unit === MILLIMETRES) => ({ unit, isMetric }) as Drawing

/** In the drawing's units beside what is written there */
const lengthsOf = (written: Readonly<Record<string, number>>): WrittenLength[] =>
  Object.entries(written).map(([text, length]) => ({ text, length }))

it.each<[string, Drawing, Readonly<Record<string, number>>, unit: number, format: object]>([
  ['millimetres', drawingIn(MILLIMETRES), { 2400: 2400, 900: 900, '1200': 1200 }, 1, { unit: 'mm', precision: 0 }],
  ['metres', drawingIn(MILLIMETRES), { '3.25': 3.25, '0.90': 0.9, '12.00': 12 }, 1000, { unit: 'm', precision: 2 }],
  ['metres that are drawn in centimetres', drawingIn(MILLIMETRES), { '3.25': 325, '0.90': 90 }, 10, { unit: 'm' }],
  ['the parts of a machine', drawingIn(MILLIMETRES), { '%%c12.50': 12.5, '40.25': 40.25 }, 1, { unit: 'mm' }],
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
])('lengths follow from what is written: %s', (_, drawing, written, unit, format) => {
  const ruler = findRuler(lengthsOf(written), drawing)
  expect(ruler?.unit).toBeCloseTo(unit, 6)
  expect(ruler?.format).toMatchObject(format)
})

it('nothing follows from lengths that contradict each other', () => {
  const written = lengthsOf({ 10: 3, 20: 17, 30: 90, 40: 44 })
  expect(findRuler(written, drawingIn(MILLIMETRES))).toBeUndefined()
})

it.each([
  ['what the file says', INCHES, [], 25.4],
  ['millimetres where the sheets have such scales', INCHES, [50, 100], 1],
])('without any, a unit is %s', (_, unit, scales, expected) => {
  const windows = scales.map((scale) => ({ view: [1 / scale, 0, 0, 1 / scale, 0, 0] }))
  const layouts = [{ unit: 1, windows }] as unknown as Drawing['layouts']
  expect(assumedRuler(drawingIn(unit), layouts).unit).toBe(expected)
})
