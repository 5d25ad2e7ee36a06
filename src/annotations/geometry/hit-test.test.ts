/*
 * Checks both hit functions against one page of overlapping markups. The same region and expected
 * ids serve both, since the top hit must be the last of all hits in drawing order.
 */
import { beforeAll, expect, it } from 'vitest'
import { rectToPath } from '@/core/geometry/path-commands'
import { squareToFixedPolygons } from '@/core/geometry/polygons'
import { makeRect } from '@/core/geometry/rectangles'
import { type AnnotationDraft, normalizeAnnotation } from '../records'
import { setTextMeasurement } from '../text-measurement'
import { hitAnnotations, hitTopAnnotation } from './hit-test'

beforeAll(() => setTextMeasurement(() => (text) => ({ width: text.length * 5 })))

const make = (id: string, draft: AnnotationDraft, left: number, right: number) =>
  normalizeAnnotation({ strokeWidth: 2, ...draft, id, geometry: rectToPath(makeRect(left, 0, right, 100)) })

/**
 * Lowest first. Without a fill, 'outline' is met at its left edge, x = 20, but not inside at x =
 * 40. 'removed' spans 0 to 200 and is still never expected.
 */
const page = [
  make('below', { type: 'rectangle', fillOpacity: 1 }, 0, 100),
  make('outline', { type: 'rectangle' }, 20, 120),
  make('area', { type: 'area', fill: '#ff0000' }, 60, 200),
  make('removed', { type: 'documentDereference' }, 0, 200),
]

it.each([
  [10, 50, ['below']],
  [20, 50, ['below', 'outline']],
  [40, 50, ['below']],
  [80, 50, ['below', 'area']],
  [300, 50, []],
])('finds what lies under a point at %d, %d', (x, y, expected) => {
  const region = squareToFixedPolygons({ x, y }, 4)
  expect(hitAnnotations(region)(page).map(({ id }) => id)).toEqual(expected)
  expect(hitTopAnnotation(region)(page).map(({ id }) => id)).toEqual(expected.slice(-1))
})
