import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  buildPageNumberTemplate,
  dateToken,
  formatNumberStyle,
  formatPageLabel,
  type PageNumberChoice,
  pageNumberLabel,
  parsePageRanges,
  renderPageTemplate,
  validatePageRanges,
} from './page-labels'

beforeEach(() => vi.useFakeTimers({ now: new Date(2024, 0, 5) }))
afterEach(() => vi.useRealTimers())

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

test.each([
  ['{{ page | number: "roman-upper", 1, "page-n-of-p" }}', 'Page IV of XII'],
  ['{{page|bates:"000100","ABC-"}} / {{page}}', 'ABC-000103 / 4'],
  [`${dateToken('MMM DD, YYYY')}, ${dateToken('DD/MM/YYYY')}`, 'Jan 05, 2024, 05/01/2024'],
  [`${dateToken('YYYY-MM-DD hh:mm A')}, ${dateToken('soon')}`, '2024-01-05 12:00 AM, 01/05/2024'],
  ['{{ page.num }}{{ author | formatDate: "YYYY-MM-DD" }}{{ page number }}', ''],
  ['{{ page | number: "decimal", 10 | nonsense }} {plain}', '13 {plain}'],
  [
    '{{ page | number: "decimal", 1, "custom", "{n} | a:b" }}',
    '{{ page | number: "decimal", 1, "custom", "{n} | a:b" }}',
  ],
  ['{{ page | number: not json }}', '4'],
])('%s renders as %s', (template, text) => {
  expect(renderPageTemplate(template, 4, 12)).toBe(text)
})

const choice: PageNumberChoice = {
  numberStyle: 'decimal',
  prefix: 'none',
  customPrefix: '',
  startAt: 1,
  batesStartNumber: '000099',
  batesPrefix: '',
  batesSuffix: '',
}

test('whatever the user types into a label comes out as typed', () => {
  const custom = '"{n}" | of {p} \\ :'
  const template = buildPageNumberTemplate({ ...choice, prefix: 'custom', customPrefix: custom })
  expect(renderPageTemplate(template, 4, 12)).toBe('"4" | of 12 \\ :')
  const bates = buildPageNumberTemplate({ ...choice, numberStyle: 'bates', batesSuffix: '}}"' })
  expect(renderPageTemplate(bates, 2, 12)).toBe('000100}}"')
})

test('numbers the chosen pages from where the user says', () => {
  expect(pageNumberLabel({ ...choice, startAt: 3, prefix: 'n-of-p' }, 1, 9)).toBe('4 of 9')
  expect(pageNumberLabel({ ...choice, numberStyle: 'bates', batesPrefix: 'ABC' }, 1, 9)).toBe('ABC000100')
})

test.each([
  ['', 'Required'],
  ['1,,2', 'Invalid format (e.g. 1-5, 10, 15-20)'],
  ['a-b', 'Invalid format (e.g. 1-5, 10, 15-20)'],
  ['5-1', 'Range start must be less than end (e.g. 1-5, not 5-1)'],
  ['0', 'Min page is 1'],
  ['1-5, 12', 'Max page is 10'],
  [' 5 - 5 , 1 ', undefined],
])('of the ranges "%s" it says %s', (text, message) => {
  expect(validatePageRanges(text, 1, 10)).toBe(message)
})

test('reads the pages that exist out of typed ranges', () => {
  expect(parsePageRanges('3, 1-2, 2, 9, 5-3, x', 4)).toEqual([1, 2, 3])
  expect(parsePageRanges('3, 1-2, 2, 9, 5-3, x', 10)).toEqual([1, 2, 3, 9])
  expect(parsePageRanges('7a, 2-999999999999', 8)).toEqual([2, 3, 4, 5, 6, 7, 8])
  expect(parsePageRanges(undefined, 8)).toEqual([])
})
