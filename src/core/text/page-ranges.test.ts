import { expect, test } from 'vitest'
import { parsePageRanges, validatePageRanges } from './page-ranges'

test.each([
  ['', 'Required'],
  ['1,,2', 'Invalid format (e.g. 1-5, 10, 15-20)'],
  ['a-b', 'Invalid format (e.g. 1-5, 10, 15-20)'],
  ['5-1', 'Range start must be less than end (e.g. 1-5, not 5-1)'],
  ['0', 'Min page is 1'],
  ['1-5, 12', 'Max page is 10'],
  [' 5 - 5 , 1 ', undefined],
  ['3–7', undefined],
])('of the ranges "%s" it says %s', (text, message) => {
  expect(validatePageRanges(text, 1, 10)).toBe(message)
})

test('reads the pages that exist out of typed ranges', () => {
  expect(parsePageRanges('3, 1-2, 2, 9, 5-3, x', 4)).toEqual([1, 2, 3])
  expect(parsePageRanges('3, 1-2, 2, 9, 5-3, x', 10)).toEqual([1, 2, 3, 9])
  expect(parsePageRanges('7a, 2-999999999999', 8)).toEqual([2, 3, 4, 5, 6, 7, 8])
  expect(parsePageRanges('2–4', 8)).toEqual([2, 3, 4])
  expect(parsePageRanges(undefined, 8)).toEqual([])
})
