import { expect, test } from 'vitest'
import { formatPageDimensionsLabel, formatPageSizeLabel, getPageSize } from './page-sizes'

test.each([
  [595, 842, 'mm', 'A4 - 210 mm x 297 mm'],
  [842, 595, 'mm', 'A4 - 297 mm x 210 mm'],
  [612, 792, 'in', 'US Letter - 8.5 in x 11.0 in'],
  [2384, 3370, 'mm', 'A0 - 841 mm x 1,189 mm'],
  // Most programs don't round.
  [595.28, 841.89, 'mm', '210 mm x 297 mm'],
] as const)('a page of %d x %d points is labelled in %s', (width, height, unit, label) => {
  expect(formatPageDimensionsLabel(width, height, unit)).toBe(label)
})

test('a size of one’s own may come as texts', () => {
  const label = formatPageSizeLabel({ orientation: 'landscape', unit: 'in' })
  expect(label({ width: '72', height: '144' })).toBe('2.0 in x 1.0 in')
  expect(getPageSize('Foolscap')).toBeUndefined()
})
