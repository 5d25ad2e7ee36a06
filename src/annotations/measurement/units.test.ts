import { expect, test } from 'vitest'
import {
  convertLength,
  convertToValueOnUnitChange,
  formatFractional,
  formatPrecision,
  formatScale,
  fractionalMeasureError,
  fractionalMeasureToLength,
  pdfUnitFromApi,
  pdfUnitToApi,
  projectsUnitToApi,
} from './units'

test.each([
  ['fractional_in', 4, 8.53, '8 1/2″'],
  ['fractional_in', 4, 0.5, '1/2″'],
  ['fractional_in', 4, 0, '0″'],
  ['fractional_in', 4, 0.0625, '1/16″'],
  ['fractional_in', 3, 0.0625, '1/8″'],
  ['fractional_in', 2, 12, '12″'],
  ['fractional_ft_in', 4, 5 + 8.5 / 12, '5′-8 1/2″'],
  ['fractional_ft_in', 4, 6, '6′'],
  ['fractional_ft_in', 2, 1.5, '1′-6″'],
  ['fractional_ft_in', 0, 5.97, '6′'],
  ['fractional_ft_in', 1, 2 + 0.25 / 12, '2′-1/2″'],
  ['mm', 2, 1234.5, '1,234.50 mm'],
  ['mm', 9, 1, '1.0000 mm'],
] as const)('%s at precision %d shows %d as %s', (unit, precision, value, text) => {
  expect(formatScale({ unit, precision }, value)).toBe(text)
})

test.each([
  ['5′-8 1/2″', 'fractional_ft_in', 5 + 8.5 / 12],
  ['5\'8"', 'fractional_ft_in', 5 + 8 / 12],
  ['5-8″', 'fractional_ft_in', 5 + 8 / 12],
  ["5'", 'fractional_ft_in', 5],
  ['-5″', 'fractional_ft_in', 5 / 12],
  ['11/16″', 'fractional_in', 11 / 16],
  ['8 1/2″', 'fractional_in', 8.5],
  ['5′-8 1/2″', 'fractional_in', 68.5],
  ['5-8″', 'fractional_in', 68],
  ['8-1/2"', 'fractional_in', 8.5],
  ['8-1/2"', 'fractional_ft_in', 8 + 0.5 / 12],
  [" 5' - 8-1/2'' ", 'fractional_ft_in', 5 + 8.5 / 12],
  ['5 ’ 8½ ”', 'fractional_ft_in', 5 + 8.5 / 12],
  ['1/0″', 'fractional_in', 0],
  ['″', 'fractional_in', 0],
  ['abc', 'fractional_in', 0],
  ['8 1/2', 'fractional_in', 0],
] as const)('reads %s in %s as %d', (text, unit, length) => {
  expect(fractionalMeasureToLength(text, unit)).toBeCloseTo(length, 12)
})

test('every sixteenth of a foot reads back as it was written', () => {
  for (let sixteenths = 0; sixteenths < 12 * 16 * 3; sixteenths++) {
    const feet = sixteenths / (12 * 16)
    const text = formatFractional({ unit: 'fractional_ft_in', precision: 4 }, feet)
    expect(fractionalMeasureToLength(text, 'fractional_ft_in'), text).toBeCloseTo(feet, 12)
  }
})

test('says how a length is typed', () => {
  expect(fractionalMeasureError('8 1/2', 'fractional_in')).toBe('Enter a valid length, e.g. 8 1/2″')
  expect(fractionalMeasureError('', 'fractional_ft_in')).toBe('Enter a valid length, e.g. 5′-8 1/2″')
  expect(fractionalMeasureError('8 1/2″', 'fractional_in')).toBeUndefined()
})

test('converts between units', () => {
  expect(convertLength(1, { fromUnit: 'in', toUnit: 'mm' })).toBeCloseTo(25.4, 12)
  expect(convertLength(72, { fromUnit: 'pt', toUnit: 'in' })).toBeCloseTo(1, 12)
  expect(convertLength(1, { fromUnit: 'in', toUnit: 'dp' })).toBeCloseTo(96, 12)
  expect(convertToValueOnUnitChange('fractional_in', 'mm', '1″')).toBe(25.4)
  expect(convertToValueOnUnitChange('in', 'fractional_in', 0.5)).toBe('1/2″')
  expect(convertToValueOnUnitChange('mm', 'cm', 100)).toBe(100)
})

test('names units for the engine and the server', () => {
  expect(pdfUnitToApi('psp')).toBe('PostScriptPoints')
  expect(pdfUnitFromApi('PostScriptPoints')).toBe('pt')
  expect(projectsUnitToApi('dm')).toBeUndefined()
  expect([formatPrecision(false, 0), formatPrecision(true, 4), formatPrecision(false, 3)]).toEqual([
    '1',
    '1/16',
    '0.001',
  ])
})
