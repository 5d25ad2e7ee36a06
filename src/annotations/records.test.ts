import { expect, test } from 'vitest'
import { translationMatrix } from '@/core/geometry/matrices'
import {
  type AnnotationDraft,
  type AnnotationRecord,
  DEFAULT_FONT_FAMILY,
  flattenReferenceAnnotation,
  getAnnotationType,
  normalizeAnnotation,
} from './records'

test('completes a record that has only a type', () => {
  const { id, created, zOrder, ...rest } = normalizeAnnotation({ type: 'rectangle', layerId: '', startStyle: 0 })
  expect(id).toMatch(/^[\da-f]{32}$/)
  expect(Math.abs(Date.parse(created) - Date.now())).toBeLessThan(5000)
  expect(Math.abs(zOrder - Date.now() / 1000)).toBeLessThan(5)
  expect(Object.keys(rest)).not.toContain('layerId')
  expect(rest).toStrictEqual({
    type: 'rectangle',
    page: 1,
    turns: 0,
    revision: 1,
    userId: '',
    matrix: [1, 0, 0, 1, 0, 0],
    childAnnotations: [],
    opacity: 1,
    stroke: null,
    strokeOpacity: 1,
    fill: null,
    fillOpacity: 0,
    strokeLinejoin: 'miter',
    strokeMiterlimit: 10,
  })
})

test.each<[string, AnnotationDraft, Partial<AnnotationRecord>]>([
  ['zero opacities and z-order stay', { type: 'note', opacity: 0, zOrder: 0 }, { opacity: 0, zOrder: 0 }],
  ['page and revision start at 1', { type: 'note', page: 0, revision: 0 }, { page: 1, revision: 1 }],
  ['outlined ink has no caps', { type: 'ink', strokeOpacity: 0 }, { strokeLinecap: undefined }],
  ['stroked ink has round caps', { type: 'ink' }, { strokeLinecap: 'round', strokeLinejoin: 'round' }],
  ['callouts use the common fonts', { type: 'callout', fontFamily: 'Arial' }, { fontFamily: DEFAULT_FONT_FAMILY }],
  ['text boxes keep their font', { type: 'text', fontFamily: 'Arial' }, { fontFamily: 'Arial' }],
  ['old rectangle areas keep their version', { type: 'rectangleArea', version: 2 }, { version: 2 }],
  ['new rectangle areas get the present one', { type: 'rectangleArea' }, { version: 3 }],
  ['a callout always points somewhere', { type: 'callout', startStyle: 'none' }, { startStyle: 'openArrow' }],
])('%s', (_, draft, expected) => {
  expect({ ...expected, ...normalizeAnnotation(draft) }).toMatchObject(expected)
})

test('flattens a markup of the file with both its moves', () => {
  const annotation = normalizeAnnotation({ type: 'ink', id: 'inner', revision: 7, matrix: translationMatrix(0, 5) })
  const reference = normalizeAnnotation({
    type: 'documentReference',
    referenceId: 'NM',
    annotation,
    matrix: translationMatrix(10, 0),
  })
  const flat = flattenReferenceAnnotation(reference)
  // Answers to it are found by its name in the file.
  const kept = { id: 'inner', type: 'ink', revision: 1, matrix: translationMatrix(10, 5), referenceId: 'NM' }
  expect(flat).toMatchObject(kept)

  const { annotation: _, ...unread } = reference
  expect(getAnnotationType({ ...unread, referenceType: 'ink' } as AnnotationRecord)).toBe('ink')
  expect(() => flattenReferenceAnnotation(unread)).toThrow('Annotation is not a reference annotation')
})
