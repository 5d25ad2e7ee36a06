import { expect, it } from 'vitest'
import { toPageDimensions } from '@/annotations/page-dimensions'
import { layoutPageIndex, pagesPerSpread, viewerColumnCount } from './layouts'
import { buildViewerScene } from './viewer-scene'

const page = (width = 100, height = 200) => ({
  dimensions: toPageDimensions({
    width,
    height,
    matrix: [1, 0, 0, -1, 0, height],
    crop: { left: 0, top: height, right: width, bottom: 0 },
  }),
})

function scene(count: number, options: Partial<Parameters<typeof buildViewerScene>[0]> = {}) {
  const allPages = Array.from({ length: count }, (_, index) => `${index + 1}`)
  return buildViewerScene({
    pages: allPages,
    allPages,
    getDocumentPage: () => page(),
    documentKey: { documentId: 'd' },
    isMultiDocument: false,
    layout: 'single',
    fit: 'page',
    horizontalLayout: false,
    ...options,
  })
}

/** Each page's place in its row and the row, gaps included: "2.1" stands second in the first row. */
const places = ({ items, margin }: ReturnType<typeof scene>) =>
  items.map(({ key, left, top }) => `${key}: ${left / (100 + margin) + 1}.${top / (200 + margin) + 1}`)

it.each([
  ['double', 5, ['1: 1.1', '2: 2.1', '3: 1.2', '4: 2.2', '5: 1.3']],
  ['double', 2, ['1: 1.1', '2: 2.1']],
  ['cover', 4, ['1: 2.1', '2: 1.2', '3: 2.2', '4: 1.3']],
  ['cover', 1, ['1: 1.1']],
  ['no such layout', 2, ['1: 1.1', '2: 1.2']],
])('puts the pages of "%s" into their places (%i)', (layout, count, expected) => {
  expect(places(scene(count, { layout }))).toEqual(expected)
})

it('tells how far the empty place beside a page reaches', () => {
  const { items } = scene(4, { layout: 'cover' })
  expect(items[0]).toMatchObject({ left: 116, viewLeft: 0, rowBox: { left: 0, right: 216 } })
  expect(items[3]).toMatchObject({ left: 0, viewRight: 216, rowBox: { left: 0, right: 216 } })
  expect(items[1]).not.toHaveProperty('viewLeft')
})

it('shows the last page of a book alone when its pages are turned one by one', () => {
  const { items, columns, width } = scene(4, { layout: 'cover', pages: ['4'] })
  expect({ columns, width, items: items.map(({ key }) => key) }).toEqual({ columns: 1, width: 100, items: ['4'] })
})

it('centres pages of different sizes in their rows, and shorter rows in the scene', () => {
  const sizes = [page(100, 200), page(300, 100), page(100, 100)]
  const options = { layout: 'double', getDocumentPage: (id: string) => sizes[Number(id) - 1] }
  const across = scene(3, options)
  expect(across).toMatchObject({ width: 416, height: 316 })
  expect(across.items.map(({ left, top }) => [left, top])).toEqual([
    [0, 0],
    [116, 50],
    [100, 216],
  ])
  const down = scene(3, { ...options, horizontalLayout: true })
  expect(down).toMatchObject({ width: 416, height: 316 })
  expect(down.items.map(({ left, top }) => [left, top])).toEqual([
    [100, 0],
    [0, 216],
    [316, 50],
  ])
})

it('leaves room for the labels of a combined view', () => {
  const { margin, paddingScreenSpacePixels } = scene(4, { layout: 'double', isMultiDocument: true })
  expect(margin).toBeCloseTo(200 / 12)
  expect(paddingScreenSpacePixels).toEqual({ left: 8, top: 8, right: 8, bottom: 22 })
})

it('has nothing to show until the sizes of the pages are known', () => {
  expect(scene(3, { getDocumentPage: () => ({}) }).items).toEqual([])
})

it.each([
  [10, 'grid', 'auto', 4],
  [30, 'grid', 'auto', 6],
  [100, 'grid', 'auto', 8],
  [50, 'grid', 3, 3],
  [1, 'double', 'auto', 1],
] as const)('shows %i pages of "%s" with %s columns in %i', (count, layout, columns, expected) => {
  expect(viewerColumnCount(count, layout, columns)).toBe(expected)
})

it.each([
  ['single', [0, 1, 2, 3, 4, 5]],
  ['double', [0, 0, 2, 2, 4, 4]],
  ['cover', [0, 1, 1, 3, 3, 5]],
])('knows the first page of each spread of "%s"', (layout, expected) => {
  const firstOf = (index: number) => layoutPageIndex(index, { layout, isContinuousMode: false })
  expect([0, 1, 2, 3, 4, 5].map(firstOf)).toEqual(expected)
  expect(layoutPageIndex(5, { layout, isContinuousMode: true })).toBe(5)
})

it('shows the cover alone and the other pages in pairs', () => {
  expect([pagesPerSpread(0, 9, 'cover'), pagesPerSpread(3, 9, 'cover'), pagesPerSpread(0, 1, 'double')]).toEqual([
    1, 2, 1,
  ])
})
