import { expect, it } from 'vitest'
import { type AnnotationDraft, normalizeAnnotation } from '@/annotations/records'
import { rectToPath } from '@/core/geometry/path-commands'
import { makeRect } from '@/core/geometry/rectangles'
import type { PointerPoint } from '../gripper-transforms'
import { findMarkupsAt } from './selecting'

const make = (id: string, draft: AnnotationDraft, top: number, bottom: number) =>
  normalizeAnnotation({ ...draft, id, geometry: rectToPath(makeRect(0, top, 100, bottom)) })

const page = [
  make('first entry', { type: 'hyperlink' }, 0, 10),
  make('second entry', { type: 'hyperlink' }, 12, 22),
  make('frame', { type: 'rectangle', strokeWidth: 1 }, 60, 90),
]

it.each([
  ['an entry of the contents, not the next one', 8, 'first entry'],
  ['the nearest one where there is none', 26, 'second entry'],
  ['a line that is almost hit', 56, 'frame'],
])('a click means %s', (_, y, id) => {
  const found = findMarkupsAt([{ x: 50, y } as PointerPoint], page, { scale: 1, isLasso: false })
  expect(found.map((markup) => markup.id)).toEqual([id])
})
