import { expect, test } from 'vitest'
import { orderIndexFor, type SiblingPosition } from './sibling-order'

const items = [
  { id: 'b', parentId: '', index: 1024 },
  { id: 'a', index: 0 },
  { id: 'b1', parentId: 'b', index: 5 },
  { id: 'b2', parentId: 'b', index: 7 },
]

test.each([
  ['a', 'after', { index: 512 }],
  ['a', 'before', { index: -1024 }],
  ['b', 'after', { index: 2048 }],
  ['b2', 'before', { index: 6, parentId: 'b' }],
  ['b', 'firstChild', { index: -1019, parentId: 'b' }],
  ['b', 'lastChild', { index: 1031, parentId: 'b' }],
  ['a', 'firstChild', { index: 0, parentId: 'a' }],
  ['gone', 'lastChild', { index: 0 }],
  ['gone', 'before', { index: 2048 }],
  [undefined, 'before', { index: -1024 }],
  [undefined, 'after', { index: 2048 }],
] satisfies [string | undefined, SiblingPosition, object][])('%s, %s: %o', (target, position, place) => {
  expect(orderIndexFor(items, target, position)).toEqual(place)
})
