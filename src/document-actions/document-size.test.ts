import { expect, test } from 'vitest'
import { describeSize } from './document-size'

test.each([
  [900, 1, '900B (1 page)'],
  [1500, 0, '1KB'],
  [5_000_000, 12, '5MB (12 pages)'],
  [3 * 1024 ** 4, 2, '3,072GB (2 pages)'],
  [undefined, 2, '(2 pages)'],
])('%s bytes and %s pages', (bytes, pages, text) => expect(describeSize(bytes, pages)).toBe(text))
