import { expect, it } from 'vitest'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { rectToPath } from '@/core/geometry/path-commands'
import { makeRect } from '@/core/geometry/rectangles'
import { drawingLevels } from './drawing-levels'

/** Each 10 wide, at this x, in drawing order; those in capitals are highlights. */
function levelsOf(places: Readonly<Record<string, number>>) {
  const annotations = Object.entries(places).map(([id, x], zOrder): [string, AnnotationRecord] => {
    const blendMode = id === id.toUpperCase() ? 'multiply' : undefined
    const geometry = rectToPath(makeRect(x, 0, x + 10, 10))
    return [id, normalizeAnnotation({ id, type: 'rectangle', zOrder, geometry, ...(blendMode && { blendMode }) })]
  })
  return drawingLevels(Object.fromEntries(annotations)).map(({ blendMode, ids }) => [blendMode, ids.join('')])
}

it.each([
  ['without highlights, all lie on one level', { a: 0, b: 5 }, ['ab']],
  [
    'highlights share a level with those between which other markups lie elsewhere',
    { a: 0, B: 0, c: 50, D: 50 },
    ['ac', 'BD'],
  ],
  [
    'what touches a highlight stays above it, and so does what touches that',
    { A: 0, b: 5, c: 12, D: 18, e: 50 },
    ['e', 'A', 'bc', 'D'],
  ],
])('%s', (_, places, expected) => {
  const blendModes = [undefined, 'multiply', undefined, 'multiply']
  expect(levelsOf(places)).toEqual(expected.map((ids, level) => [blendModes[level], ids]))
})
