import { expect, test, vi } from 'vitest'
import { readLength, readPoints, unitAsTyped } from './typed-length'
import { isFractionalUnit, toValueToLength, type UnitId } from './units'

/** What a field in this unit makes of a text */
function typedInto(unit: UnitId, text: string) {
  const next = unitAsTyped(text, unit)
  return [isFractionalUnit(next) ? toValueToLength(text, next) : readLength(text, next), next]
}

test.each<[string, UnitId, number, UnitId?]>([
  [`4'6"`, 'in', 4.5, 'fractional_ft_in'],
  [`4' 6"`, 'm', 4.5, 'fractional_ft_in'],
  [`49'-0"`, 'mm', 49, 'fractional_ft_in'],
  [`4'-6 1/2"`, 'm', 4 + 6.5 / 12, 'fractional_ft_in'],
  ['4’6”', 'cm', 4.5, 'fractional_ft_in'],
  [`4'6`, 'm', 4.5, 'fractional_ft_in'],
  [`4'-6.5"`, 'ft', 4 + 6.5 / 12, 'fractional_ft_in'],
  ['4 ft 6 in', 'm', 4.5, 'fractional_ft_in'],
  ['4ft. 6in.', 'm', 4.5, 'fractional_ft_in'],
  [`6"`, 'm', 0.5, 'fractional_ft_in'],
  [`12'`, 'in', 12, 'fractional_ft_in'],
  // American pages are measured in these before anybody has chosen a unit.
  [`49'-0"`, 'fractional_in', 49, 'fractional_ft_in'],
  [`49.5'`, 'fractional_in', 49.5, 'fractional_ft_in'],
  ['5 ft 3 in', 'fractional_in', 5.25, 'fractional_ft_in'],
  [`8-1/2"`, 'fractional_in', 8.5],
  [`6"`, 'fractional_ft_in', 0.5],
  [`1,200'`, 'm', 1200, 'fractional_ft_in'],
  [`1,200"`, 'fractional_in', 1200],
  [`4,5'`, 'm', 4.5, 'fractional_ft_in'],
  [`8-1/2"`, 'm', 8.5, 'fractional_in'],
  // It only repeats the unit.
  [`4.5'`, 'ft', 4.5],
  [`6.5"`, 'in', 6.5],
  ['1/8', 'in', 0.125],
  // Thousands, as the Swiss, Germans, French and Americans part them
  [`1'000`, 'm', 1000],
  [`1’000.5 m`, 'm', 1000.5],
  ['1.000,5', 'm', 1000.5],
  ['1 000,5', 'm', 1000.5],
  ['1,000.5', 'm', 1000.5],
  ['12,500', 'mm', 12_500],
  ['1,200', 'ft', 1200],
  ['12,500 mm', 'm', 12_500, 'mm'],
  // Decimals, as many write them in any browser
  ['3,625', 'm', 3.625],
  ['3,625 m', 'mm', 3.625, 'm'],
  ['12,5', 'mm', 12.5],
  ['0,125', 'in', 0.125],
  // Some go on to choose the unit that they have named: 4 mustn't be 4000 by then.
  ['4 m', 'mm', 4, 'm'],
  ['450 mm', 'fractional_ft_in', 450, 'mm'],
  ['5 dm', 'm', 0.5],
  ['3 metres', 'mm', 3, 'm'],
  ['20 millimeters', 'm', 20, 'mm'],
  ['12', '' as UnitId, 12],
  ['4x6', 'm', Number.NaN],
  ['1 2', 'm', Number.NaN],
  ['', 'm', Number.NaN],
])('%s, typed for a length in %s', (text, unit, length, next = unit) => {
  expect(typedInto(unit, text)).toEqual([Number.isNaN(length) ? length : expect.closeTo(length, 9), next])
})

test.each<[string, UnitId, number]>([
  ['12.500', 'mm', 12_500],
  ['12,500', 'mm', 12.5],
  ['12.5', 'mm', 12.5],
  ['3.625', 'm', 3.625],
  ['3.625', 'in', 3.625],
])('%s, typed by a German for a length in %s', (text, unit, length) => {
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValueOnce('0,5')
  expect(readLength(text, unit)).toBe(length)
})

test.each([
  [`6"`, 432],
  [`4'6"`, 3888],
  ['8-1/2"', 612],
  ['25.4 mm', 72],
  ['12 px', 12],
])('%s is as long on the paper: %d points', (text, points) => {
  expect(readPoints(text)).toBe(points)
})
