import { expect, it } from 'vitest'
import type { SearchHit } from '@/pdf-worker/contract'
import { groupSearchResults, placeAt, positionOf, splitterOfHits } from './grouped-hits'

const hit = (ambient_str: string): SearchHit => ({ ambient_str, quads: [] })

it('counts the hits through all pages, in the order of the pages', () => {
  const hits = groupSearchResults({ 10: [hit('c')], 2: [hit('a'), hit('b')] })
  expect(hits.perPage.map(({ pageIndex, before }) => [pageIndex, before])).toEqual([
    [2, 0],
    [10, 2],
  ])
  for (const position of [0, 1, 2]) expect(positionOf(hits, placeAt(hits, position))).toBe(position)
  expect(positionOf(hits, { pageIndex: 5, index: 0 })).toBe(0)
  expect(groupSearchResults(undefined)).toEqual({ count: 0, perPage: [] })
})

it.each([
  ['a.b', {}, 'axb A.B', ['A.B']],
  ['C++', {}, 'in C++ or c++', ['C++', 'c++']],
  ['C++', { caseSensitive: true }, 'in C++ or c++', ['C++']],
  ['cat', { wholeWord: true }, 'concatenate the cat', ['cat']],
  ['topic 7 ', {}, '4: topics 17 - brown', ['topics 17']],
  ['Ann\'s "A-1"', {}, 'to Ann’s “A–1” plan', ['Ann’s “A–1”']],
  ['葛飾', {}, 'in 葛\u{e0100}飾区', ['葛\u{e0100}飾']],
  ['p-adic', {}, 'the 𝑝-adic numbers', ['𝑝-adic']],
  ['𝑝', {}, 'p and 𝑝', ['𝑝']],
  ['1/2"', {}, '3 ½″ pipe', ['½″']],
  ['über', { wholeWord: true }, 'darüber über', ['über']],
])('finds %s with %o', (text, options, line, found) => {
  const pieces = splitterOfHits(text, options)(line)
  expect(pieces.filter((_, index) => index % 2 === 1)).toEqual(found)
})
