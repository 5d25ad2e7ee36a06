import { expect, test } from 'vitest'
import { describePageSize, toPageSize, validatePageCount } from './document-draft'

test.each([
  ['842x595', 'A4', 'landscape'],
  ['595x842', 'A4', 'portrait'],
  ['1008x612', 'US Legal', 'landscape'],
  ['500x700', '500x700', 'portrait'],
])('a template of %s is shown as %s, %s', (size, pageSize, orientation) => {
  expect(describePageSize(size)).toEqual({ pageSize, orientation })
  expect(toPageSize(pageSize)).toBeDefined()
})

test.each([
  ['1', true],
  ['1000', true],
  ['0', false],
  ['1001', false],
  ['2.5', false],
  ['01', false],
  ['', false],
])('"%s" pages can be made: %s', (text, isPossible) => {
  expect(validatePageCount(text) === undefined).toBe(isPossible)
})
