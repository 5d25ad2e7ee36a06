import { expect, test } from 'vitest'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { rectToPath } from '@/core/geometry/path-commands'
import { rectToFixedPolygons } from '@/core/geometry/polygons'
import { makeRect } from '@/core/geometry/rectangles'
import { cutInk, findErased } from './erasing'

const stroke = (id: string, y: number, fields: Partial<AnnotationRecord> = {}) =>
  normalizeAnnotation({
    ...{ type: 'ink', userId: 'me', fill: '#112233', fillOpacity: 1, strokeOpacity: 0 },
    ...{ id, geometry: rectToPath(makeRect(0, y, 100, y + 4)) },
    ...fields,
  })
const rub = (left: number, top: number, right: number, bottom: number) =>
  rectToFixedPolygons(makeRect(left, top, right, bottom))

test('whole markups go with their groups, parts only of ink', () => {
  const shape = stroke('shape', 20, { type: 'rectangle', strokeWidth: 1, strokeOpacity: 1 })
  const markups = [stroke('a', 0, { groupId: 'g' }), shape, stroke('b', 40, { groupId: 'g' }), stroke('c', 60)]
  const erase = (isPartial: boolean) => findErased(rub(10, 0, 20, 30), markups, isPartial).map(({ id }) => id)
  expect([erase(false), erase(true)]).toEqual([['a', 'shape', 'b'], ['a']])
})

test('ink is cut in two where the eraser crosses it, wherever it was moved', () => {
  const moved = stroke('a', 0, { matrix: [1, 0, 0, 1, 0, 50] })
  const { after } = cutInk(moved, rub(40, 40, 60, 60))
  const [left, right] = after ? getAnnotationGeometry(after).polygon() : []
  const xs = [left, right].map((ring) => [...new Set(ring?.map(({ x }) => x / 10000))].sort((a, b) => a - b))
  expect(xs.sort(([a = 0], [b = 0]) => a - b)).toEqual([
    [0, 40],
    [60, 100],
  ])
  expect(after?.fill).toBe('#112233')
})

test('a line of ink becomes the area that it covered, and nothing is left of one that is rubbed out', () => {
  const line = stroke('a', 0, { stroke: '#aa0000', strokeOpacity: 0.5, strokeWidth: 4, fill: null, fillOpacity: 0 })
  const { after } = cutInk(line, rub(40, -10, 60, 20))
  expect([after?.fill, after?.fillOpacity, after?.strokeOpacity]).toEqual(['#aa0000', 0.5, 0])
  expect(cutInk(line, rub(-10, -10, 200, 20))).toEqual({ before: line })
})
