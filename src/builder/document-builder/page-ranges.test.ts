import { expect, test } from 'vitest'
import type { PageRecord } from '@/documents/store/page-records'
import { groupPagesIntoRanges } from './page-ranges'

/** The first page of a file that came with this colour */
const page = (file: string, color: string, title = file) =>
  ({ id: file, resourceReference: { id: file, pageNumber: 1 }, documentBuilderData: { color, title } }) as PageRecord

test.each([
  [['lavender', 'aqua', 'orange'], 'as they came'],
  [['lavender', 'lavender', 'orange'], 'those between have gone'],
  [['aqua', 'lavender', 'lavender', 'aqua', 'aqua', 'lavender'], 'many have gone'],
])('files beside each other have different colours: %s, %s', (colors) => {
  const shown = groupPagesIntoRanges(colors.map((color, index) => page(`${index}`, color))).map(({ color }) => color)
  for (const [index, color] of shown.entries()) expect(color).not.toBe(shown[index + 1])
  // Nobody likes to see all files change.
  expect(shown.filter((color, index) => color !== colors[index]).length).toBeLessThanOrEqual(2)
})

test('a copy of a page has the colour of its file, which keeps it', () => {
  const pages = [page('plan', 'aqua'), page('copy', 'aqua', 'plan'), page('letter', 'orange')]
  expect(groupPagesIntoRanges(pages).map(({ color }) => color)).toEqual(['aqua', 'aqua', 'orange'])
})
