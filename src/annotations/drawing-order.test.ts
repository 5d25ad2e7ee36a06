import { expect, test } from 'vitest'
import { sortAnnotations } from './drawing-order'
import { type AnnotationRecord, normalizeAnnotation } from './records'
import type { AnnotationType } from './vocabulary'

const make = (type: AnnotationType, fields: Partial<AnnotationRecord>) => normalizeAnnotation({ type, ...fields })

test('what is part of the page lies below the markups of the file, and ours lie on top', () => {
  const markups = [
    make('line', { id: 'newer', zOrder: 3, created: '2026-01-02' }),
    make('line', { id: 'older', zOrder: 3, created: '2026-01-01' }),
    make('line', { id: 'flat', zOrder: 50, isFlattened: true }),
    make('documentReference', { id: 'file', zOrder: 9 }),
    make('line', { id: 'low', zOrder: 1 }),
  ]
  expect(sortAnnotations(markups).map(({ id }) => id)).toEqual(['flat', 'file', 'low', 'older', 'newer'])
})
