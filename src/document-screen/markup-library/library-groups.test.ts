import { expect, it } from 'vitest'
import type { LibraryMarkup } from '@/sync/markup-library/saved-markups'
import { entryBeside, findMarkups, sortByName, toLines } from './library-groups'

const markup = (name: string, ...tags: string[]) => ({ id: name, name, tags }) as unknown as LibraryMarkup
const shown = (markups: readonly LibraryMarkup[], search = '') =>
  findMarkups(sortByName(markups), { search, grouping: 'tags' }).groups.map(({ title, markups: members }) => [
    title,
    ...members.map(({ name }) => name),
  ])

const LIBRARY = [
  markup('Valve', 'Piping', 'Site'),
  markup('10'),
  markup('Pipe 2'),
  markup('Pipe 1', 'Piping'),
  markup('9', 'site'),
]

it('groups by tags, in each the numbers first, and the rest at the end', () => {
  expect(shown(LIBRARY)).toEqual([
    ['Piping', 'Pipe 1', 'Valve'],
    ['Site', 'Valve'],
    ['site', '9'],
    ['Untagged', '10', 'Pipe 2'],
  ])
})

it.each([
  [
    'pipe',
    [
      ['Search results', 'Pipe 1', 'Pipe 2'],
      ['Piping', 'Pipe 1', 'Valve'],
    ],
  ],
  ['valvo', [['Search results', 'Valve']]],
  ['roof', []],
])('finds "%s" in names and tags', (search, groups) => expect(shown(LIBRARY, search)).toEqual(groups))

it('leads through titles and rows of different length by the arrows', () => {
  const { groups } = findMarkups(sortByName(LIBRARY), { search: '', grouping: 'tags' })
  const lines = toLines(groups, 2, ['Site'])
  // Piping: Pipe 1, Valve · Site (closed) · site: 9 · Untagged: 10, Pipe 2
  expect(lines.map(({ before, markups }) => [before, markups?.length])).toEqual([
    ...[
      [0, undefined],
      [1, 2],
      [3, undefined],
      [4, undefined],
      [5, 1],
      [6, undefined],
      [7, 2],
    ],
  ])
  const walk = (start: number, ...keys: string[]) =>
    keys.reduce((entry, key) => entryBeside(lines, entry, `Arrow${key}`) ?? -1, start)
  expect([walk(0, 'Down'), walk(0, 'Down', 'Right'), walk(2, 'Down'), walk(8, 'Up', 'Up')]).toEqual([1, 2, 3, 5])
  expect(walk(8, 'Down')).toBe(8)
})
