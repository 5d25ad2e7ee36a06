import { expect, test } from 'vitest'
import { mergeRecordLists } from './merge-records'

const list = (text: string) => [...text].map((id) => ({ id }))

test.each([
  ['each adds one', 'abc', 'abcx', 'yabc', 'yabcx'],
  ['both add at the end', 'ab', 'abx', 'aby', 'abyx'],
  ['mine is moved, theirs deleted', 'abcd', 'dabc', 'acd', 'dac'],
  ['both begin', '', 'x', 'y', 'yx'],
  ['both move the same one', 'abc', 'cab', 'bca', 'cba'],
])('%s', (_, base, mine, theirs, expected) => {
  const merged = mergeRecordLists(list(base), list(mine), list(theirs))
  expect(merged.map(({ id }) => id).toSorted()).toEqual([...expected].toSorted())
  if (!_.includes('same')) expect(merged.map(({ id }) => id).join('')).toBe(expected)
})
