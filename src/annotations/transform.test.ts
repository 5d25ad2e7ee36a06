import { describe, expect, it, test } from 'vitest'
import { type Matrix2D, translationMatrix } from '@/core/geometry/matrices'
import { type AnnotationDraft, type AnnotationRecord, normalizeAnnotation } from './records'
import { transformAnnotation, transformsWithProperties } from './transform'
import type { AnnotationType } from './vocabulary'

const scale = (x: number, y = x): Matrix2D => [x, 0, 0, y, 0, 0]
const make = (type: AnnotationType, fields: Partial<AnnotationRecord> = {}) => normalizeAnnotation({ type, ...fields })

test.each<[AnnotationType, number | undefined, Matrix2D, number | undefined]>([
  ['rectangle', 2, scale(3, 2), 4],
  ['line', 100, scale(2), 128],
  ['callout', 10, scale(0.5), 8],
  ['text', 10, scale(-2, 3), 20],
  ['ink', 0, scale(2), 0],
])('scaling with its lines, a %s of width %s gets %s as wide', (type, strokeWidth, matrix, expected) => {
  const scaled = transformAnnotation(make(type, { strokeWidth }), matrix, { withProperties: true })
  expect([scaled.strokeWidth, scaled.matrix]).toEqual([expected, matrix])
})

describe('markups of the file', () => {
  const reference = normalizeAnnotation({
    type: 'documentReference',
    referenceId: 'ref',
    annotation: make('line', { matrix: scale(2) }),
  } as AnnotationDraft)

  it('can be moved in the file; for everything else one of ours takes their place', () => {
    const moved = transformAnnotation(reference, translationMatrix(1, 2))
    expect(moved).toEqual({ ...reference, matrix: translationMatrix(1, 2) })
    expect(transformAnnotation(moved, scale(3))).toMatchObject({ type: 'line', matrix: [6, 0, 0, 6, 3, 6] })
    const options = { forceConvertReferences: true }
    expect(transformAnnotation(reference, translationMatrix(1, 2), options)).toMatchObject({ type: 'line' })
  })
})

test('the parts of a group change, with their lines, and the group itself stays', () => {
  const stamp = make('stamp', { strokeWidth: 2, childAnnotations: [make('line', { strokeWidth: 2 })] })
  const { matrix, strokeWidth, childAnnotations } = transformAnnotation(stamp, scale(2))
  expect([matrix, strokeWidth]).toEqual([stamp.matrix, 2])
  expect(childAnnotations).toMatchObject([{ strokeWidth: 4, matrix: scale(2) }])
})

test.each<[Partial<AnnotationRecord>, string, boolean]>([
  [{ type: 'text' }, 'translate', false],
  [{ type: 'text' }, 'scaleRC', false],
  [{ type: 'text' }, 'scaleTL', true],
  [{ type: 'line' }, 'scaleTL', false],
  [{ type: 'line', groupId: 'g' }, 'translate', true],
  [{ type: 'ink', subtype: 'signature' }, 'scaleTL', true],
])('%o scales its lines by "%s": %s', (fields, name, expected) => {
  expect(transformsWithProperties(normalizeAnnotation(fields as AnnotationDraft), name)).toBe(expected)
})
