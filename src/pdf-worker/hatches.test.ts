import { expect, test } from 'vitest'
import { degreesToRadians } from '@/core/geometry/angles'
import { rotationMatrix, transformPoint } from '@/core/geometry/matrices'
import { HatchFilter } from './hatches'

type Line = readonly [x1: number, y1: number, x2: number, y2: number]

const lines = (count: number, lineAt: (index: number) => readonly Line[]) =>
  Array.from({ length: count }, (_, index) => lineAt(index)).flat()

const dashes = ([x1, y1, x2, y2]: Line) =>
  lines(5, (index) => {
    const at = (part: number) => [x1 + (x2 - x1) * part, y1 + (y2 - y1) * part] as const
    return [[...at(index / 5), ...at((index + 0.7) / 5)]]
  })

/** What is drawn level and upright here lies on a page that is turned by 30 degrees. */
function countKept(drawn: readonly Line[]): number {
  const turn = rotationMatrix(degreesToRadians(30), { x: 0, y: 0 })
  let kept = 0
  const filter = new HatchFilter(() => kept++)
  for (const [x1, y1, x2, y2] of drawn) {
    const [from, to] = [transformPoint({ x: x1, y: y1 }, turn), transformPoint({ x: x2, y: y2 }, turn)]
    filter.add(from.x, from.y, to.x, to.y)
  }
  filter.end()
  return kept
}

test.each<[string, readonly Line[]]>([
  ['in a wall', lines(9, (index) => [[index * 4, 0, index * 4 + 7, 7]])],
  ['every other line backwards', lines(9, (at) => [at % 2 ? [at * 4, 0, at * 4 + 7, 7] : [at * 4 + 7, 7, at * 4, 0]])],
  [
    'in pairs',
    lines(9, (index) => [
      [index * 8, 0, index * 8 + 30, 30],
      [index * 8 + 2, 0, index * 8 + 32, 30],
    ]),
  ],
  ['of dashes', lines(9, (index) => dashes([index * 4, 0, index * 4 + 40, 40]))],
  ['as a square that only its wall shows', lines(30, (index) => [[0, index * 6, 180, index * 6]])],
])('leaves out a hatch: %s', (_name, drawn) => {
  expect(countKept(drawn)).toBe(0)
})

test.each<[string, readonly Line[]]>([
  ['stairs', lines(12, (index) => [[index * 8, 0, index * 8, 30]])],
  ['dashed stairs', lines(12, (index) => dashes([index * 8, 0, index * 8, 30]))],
  ['a wall of even layers', lines(4, (index) => [[0, index * 4, 200, index * 4]])],
  ['uneven layers', [0, 1.5, 5.5, 9, 10].map((y) => [y, y, 100 - y, y])],
  ['parking bays', lines(12, (index) => [[index * 14, 0, index * 14 + 14, 14]])],
  ['a wide bend of many pieces', lines(20, (at) => [[at * 50, at ** 2 / 4, (at + 1) * 50, (at + 1) ** 2 / 4]])],
  ['three struts', lines(3, (index) => [[index * 8, 0, index * 8 + 30, 30]])],
])('keeps %s', (_name, drawn) => {
  expect(countKept(drawn)).toBe(drawn.length)
})
