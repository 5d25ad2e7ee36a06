import { expect, test } from 'vitest'
import { ANNOTATION_TYPES, BORDER_STYLES, DASH_PATTERNS, getStrokeDasharray, STROKE_STYLE_MAPPING } from './vocabulary'

test('reads the names of both dialects', () => {
  expect(ANNOTATION_TYPES.pdf.fromApi('PolygonArea')).toBe('area')
  expect(ANNOTATION_TYPES.pdf.fromApi('Area')).toBeUndefined()
  expect(ANNOTATION_TYPES.projects.toApi('tape')).toBe(-1)
  expect(ANNOTATION_TYPES.projects.fromApi(-1)).toBe('snapshot')
  expect(BORDER_STYLES.pdf.fromApi('Cloud')).toBe(1)
})

test('keeps dashes of the user’s own where the dialect can carry them', () => {
  const { pdf, projects } = STROKE_STYLE_MAPPING
  expect(pdf.fromApi([4, 2])).toBe(2)
  expect(pdf.fromApi([4, 3])).toEqual([4, 3])
  pdf.toApi(3).push(1)
  expect(DASH_PATTERNS[3]).toEqual([14, 7])
  expect(projects.toApi([])).toBe(0)
  expect(() => projects.toApi([1, 3])).toThrow(
    expect.objectContaining({ uniqueCode: 'BAD_INPUT_INVALID_STROKE_STYLE' }),
  )
})

test('dashes grow with the stroke', () => {
  expect(getStrokeDasharray(4, 0.5)).toEqual([4.5, 2, 0.5, 2])
  expect(getStrokeDasharray([2, 1], 2)).toEqual([4, 2])
  expect(getStrokeDasharray(0, 2)).toBeNull()
})
