import { expect, test } from 'vitest'
import { formatNumberStyle, formatPageLabel, type PageNumbering, pageNumberLabel } from './page-labels'

test.each([
  [1994, 'roman-lower', 'mcmxciv'],
  [4000, 'roman-upper', 'MMMM'],
  [0, 'roman-upper', ''],
  [27, 'alpha-upper', 'AA'],
  [52, 'alpha-lower', 'az'],
  [53, 'alpha-upper', 'BA'],
  [-1, 'alpha-upper', ''],
  [7, 'unknown', '7'],
])('%i in %s is "%s"', (number, style, text) => {
  expect(formatNumberStyle(number, style)).toBe(text)
})

test.each([
  ['page-n-of-p', 'Page 3 of 10'],
  ['Sheet {n}/{p}', 'Sheet 3/10'],
  ['Sheet', 'Sheet3'],
  ['', '3'],
])('the format "%s" reads "%s"', (format, label) => {
  expect(formatPageLabel(format, '3', '10')).toBe(label)
})

const choice: PageNumbering = {
  numberStyle: 'decimal',
  prefix: 'none',
  startAt: 1,
  batesStartNumber: '000099',
  batesPrefix: '',
  batesSuffix: '',
}

test('numbers the chosen pages from where the user says', () => {
  expect(pageNumberLabel({ ...choice, startAt: 3, prefix: 'n-of-p' }, 1, 9)).toBe('4 of 9')
  expect(pageNumberLabel({ ...choice, numberStyle: 'bates', batesPrefix: 'ABC' }, 1, 9)).toBe('ABC000100')
})
