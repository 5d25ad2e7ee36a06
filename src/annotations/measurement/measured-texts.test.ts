import { expect, test } from 'vitest'
import { pointsToPath } from '@/core/geometry/path-commands'
import { normalizeAnnotation } from '../records'
import { withoutMeasuredText } from './measured-texts'
import type { MeasurementScale } from './scales'

const scale: MeasurementScale = { id: '1', title: '1:100', factor: 100, unit: 'm', precision: 2 }
/** Points on the paper; 100 of them are 3.53 m, or 11′-6 7/8″ */
const line = { type: 'length', geometry: pointsToPath([0, 100].map((x) => ({ x, y: 0 }))) } as const
const square = {
  type: 'area',
  geometry: pointsToPath(
    [
      { x: 0, y: 0 },
      { x: 100, y: 0 },
      { x: 100, y: 100 },
      { x: 0, y: 100 },
    ],
    true,
  ),
} as const

test.each([
  [line, '3.53 m'],
  [line, '3,53 m'],
  [line, '3,527.8 mm'],
  [line, '3 528 mm'],
  [line, `11'-7"`],
  [line, '11 ft 6 7/8 in'],
  [line, `11.6'`],
  [square, '12.45 m²'],
  [square, '12.45 sq m'],
  [square, '133.96 sq. ft'],
  [square, '134 SF'],
])('a measurement says by itself what its text only repeats: %o %s', (shape, content) => {
  expect(withoutMeasuredText(normalizeAnnotation({ ...shape, scale, content })).content).toBe('')
})

test.each([
  [line, 'Check 3.53 m'],
  [line, '3.60 m'],
  [line, '3.53 m²'],
  [square, '12.45 m'],
  [{ ...line, type: 'line' as const }, '3.53 m'],
])('what somebody has written stays: %o %s', (shape, content) => {
  expect(withoutMeasuredText(normalizeAnnotation({ ...shape, scale, content })).content).toBe(content)
})

test('on a long sheet, whose units are larger than points, the value is that of the sheet', () => {
  const measured = normalizeAnnotation({ ...line, scale, content: '7.06 m' })
  expect([withoutMeasuredText(measured).content, withoutMeasuredText(measured, 2).content]).toEqual(['7.06 m', ''])
})
