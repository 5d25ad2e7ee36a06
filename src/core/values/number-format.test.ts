import { expect, test } from 'vitest'
import { applyDecimals, formatDecimals } from './number-format'

test.each([
  [3, 2, '3'],
  [3, { decimals: 2, extraDecimals: true }, '3.00'],
  [1234.5, 1, '1,234.5'],
  [100, 2, '100'],
  [2.5, -1, '3'],
])('%d with %o reads %s', (value, options, text) => {
  expect(formatDecimals(value, options)).toBe(text)
})

test('refuses more decimals than the platform can write', () => {
  expect(() => applyDecimals(1, 1000)).toThrow('applyDecimals failed')
})
