import { expect, it } from 'vitest'
import {
  canResizePagesOverview,
  pagesOverviewColumnCount,
  pagesOverviewColumnWidth,
  pagesRows,
  thumbnailBox,
  thumbnailItemHeight,
  thumbnailSizeIndex,
} from './grid-layout'

it.each([
  [120, 2, 143, 2],
  [40, 5, 48.8, 0],
])('a grid of 300 pixels with columns from %i', (gridSize, columns, width, size) => {
  expect(pagesOverviewColumnCount(300, gridSize, 100)).toBe(columns)
  expect(pagesOverviewColumnWidth(300, columns)).toBeCloseTo(width)
  expect(thumbnailSizeIndex(width)).toBe(size)
})

it('has a slider that can change something', () => {
  expect(canResizePagesOverview(184, 10)).toBe(true)
  expect(canResizePagesOverview(184, 1)).toBe(false)
  // All three stand beside each other anyway.
  expect(canResizePagesOverview(600, 3)).toBe(false)
})

const sized = (width: number, height: number, label?: string) =>
  ({ dimensions: { width, height }, label }) as Parameters<typeof pagesRows>[0][number]

it('cuts off long pages, and a row is as high as its highest page', () => {
  expect(thumbnailBox({ width: 100, height: 400 }, 120)).toMatchObject({ width: 48, height: 120 })
  expect(thumbnailItemHeight(sized(100, 400, 'A'), 120)).toBe(138)
  const rows = pagesRows([sized(400, 100), sized(100, 100), sized(400, 100)], 2, 120)
  expect(rows.map(({ first, height }) => [first, height])).toEqual([
    [0, 120],
    [2, 30],
  ])
})
