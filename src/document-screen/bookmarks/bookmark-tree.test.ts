import { expect, it } from 'vitest'
import type { BookmarkRecord } from '@/documents/store/bookmarks'
import { bookmarkRows, groupBookmarks, placeForBookmark, searchBookmarks } from './bookmark-tree'

const bookmark = (id: string, index: number, parent: string | null = null): BookmarkRecord => ({
  id,
  index,
  parent,
  title: `Title ${id}`,
  documentId: 'd',
  pageId: 'p',
})

const TREE = [
  bookmark('b', 1024),
  bookmark('a', 0),
  bookmark('c', 2048),
  bookmark('ba', 0, 'b'),
  bookmark('baa', 0, 'ba'),
]

it('shows the children of what is expanded, each in its place', () => {
  const rows = bookmarkRows(groupBookmarks(TREE), new Set(['b', 'a']))
  expect(rows.map(({ bookmark: { id }, depth, hasChildren }) => [id, depth, hasChildren])).toEqual([
    ['a', 0, false],
    ['b', 0, true],
    ['ba', 1, true],
    ['c', 0, false],
  ])
})

it('has one order for all who see bookmarks that were added at the same moment', () => {
  const added = [bookmark('x', 3072), bookmark('w', 3072)]
  const order = (list: readonly BookmarkRecord[]) =>
    groupBookmarks(list)
      .get(null)
      ?.map(({ id }) => id)
  expect(order([...TREE, ...added])).toEqual(['a', 'b', 'c', 'w', 'x'])
  expect(order([...added.toReversed(), ...TREE])).toEqual(['a', 'b', 'c', 'w', 'x'])
})

it('finds titles, and what they lie in', () => {
  const { matches, ancestors } = searchBookmarks(TREE, 'TITLE BAA')
  expect(matches.map(({ id }) => id)).toEqual(['b', 'ba', 'baa'])
  expect([...ancestors]).toEqual(['ba', 'b'])
  expect(searchBookmarks(TREE, '(').matches).toEqual([])
})

it.each([
  ['first', undefined, { parent: null, position: -1024 }],
  ['last', undefined, { parent: null, position: 3072 }],
  ['after', 'c', { parent: null, position: 3072 }],
  ['after', 'a', { parent: null, position: 512 }],
  ['child', 'b', { parent: 'b', position: -1024 }],
  ['child', 'a', { parent: 'a', position: 0 }],
] as const)('adds one: %s %s', (position, selected, place) => {
  expect(placeForBookmark(TREE, position, selected)).toEqual(place)
  expect(placeForBookmark([], position, undefined).position).toBe(0)
})
