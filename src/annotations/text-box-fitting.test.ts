import { beforeEach, expect, test } from 'vitest'
import { matrixRotation, rotationMatrix, scaleMatrix } from '@/core/geometry/matrices'
import { parseSvgPath } from '@/core/geometry/path-commands'
import { type EdgeRect, transformRect, ZERO_RECT } from '@/core/geometry/rectangles'
import { getAnnotationGeometry } from './geometry/geometry-by-type'
import { pageDimensionsFromCrop } from './page-dimensions'
import { type AnnotationRecord, normalizeAnnotation } from './records'
import { autosizeTextAnnotation } from './text-box-fitting'
import { getTextMeasurement, setTextMeasurement } from './text-measurement'

const page = pageDimensionsFromCrop([0, 400, 300, 0], 0)

const text = (content: string, width: number, fields: Partial<AnnotationRecord> = {}) =>
  normalizeAnnotation({
    type: 'text',
    content,
    strokeWidth: 10,
    matrix: [1, 0, 0, 1, 100, 200],
    bounds: { left: 0, top: 0, right: width, bottom: 40 },
    ...fields,
  })
const onPage = ({ bounds = ZERO_RECT, matrix }: AnnotationRecord): EdgeRect => transformRect(bounds, matrix)

beforeEach(() => {
  const measurement = getTextMeasurement()
  // Every letter is half as wide as it is high.
  setTextMeasurement((size) => (line) => ({ width: (line.length * size) / 2 }))
  return () => setTextMeasurement(measurement)
})

test.each<[string, AnnotationRecord, Parameters<typeof autosizeTextAnnotation>[2], EdgeRect]>([
  ['widens to its text', text('abcde', 10), {}, { left: 100, right: 126, top: 228.8, bottom: 240 }],
  ['never becomes narrower', text('abcde', 90), {}, { left: 100, right: 190, top: 228.8, bottom: 240 }],
  ['takes more lines', text('ab cd', 15), { heightOnly: true }, { left: 100, right: 115, top: 217.6, bottom: 240 }],
  ['is as wide as a letter', text('ab', 2), { heightOnly: true }, { left: 100, right: 105, top: 217.6, bottom: 240 }],
  ['stays on the page', text('abcd '.repeat(9), 9), {}, { left: 100, right: 300, top: 217.6, bottom: 240 }],
])('a text box %s', (_, box, options, expected) => {
  const fitted = onPage(autosizeTextAnnotation(box, page, options))
  for (const side of ['left', 'right', 'top', 'bottom'] as const) expect(fitted[side]).toBeCloseTo(expected[side], 1)
})

test('a text box on a turned page grows along its own lines, up to the edge that it runs to', () => {
  const turned = pageDimensionsFromCrop([0, 400, 300, 0], 90)
  const box = text('abcd '.repeat(20), 50, { matrix: [0, 1, -1, 0, 150, 100] })
  const fitted = onPage(autosizeTextAnnotation(box, turned))
  expect([fitted.bottom, fitted.left]).toEqual([400, expect.closeTo(110)])
})

test('a turned text box keeps its angle, and one mirrored by its side stays readable', () => {
  const tilted = text('abcde', 80, { matrix: rotationMatrix(0.5) })
  expect(matrixRotation(autosizeTextAnnotation(tilted, page, { heightOnly: true }).matrix)).toBeCloseTo(0.5)
  const mirrored = text('abcde', 80, { matrix: scaleMatrix(-1, 1, { x: 50, y: 50 }) })
  expect(autosizeTextAnnotation(mirrored, page, { heightOnly: true }).matrix.slice(0, 4)).toEqual([1, 0, 0, 1])
})

test('a box that was fitted to its text shows all of it, in small letters too', () => {
  for (let fontSize = 2; fontSize < 12; fontSize += 0.1) {
    const fitted = autosizeTextAnnotation(text('a\nb\nc\nd', 50, { strokeWidth: fontSize }), page)
    const { lines } = getAnnotationGeometry({ ...fitted, type: 'text' }).drawable()
    expect(lines.map(({ contentString }) => contentString).join('')).toBe('abcd')
  }
})

const callout = (geometry: string, fields: Partial<AnnotationRecord> = {}) =>
  normalizeAnnotation({
    type: 'callout',
    content: 'ab cd ef',
    strokeWidth: 10,
    tertiarySize: 2,
    geometry: parseSvgPath(geometry),
    ...fields,
  })

test('the box of a callout takes the height of its text; its knee stays outside', () => {
  const tight = callout('M0 0L50 95L60 80L90 100')
  const fitted = autosizeTextAnnotation(tight, page)
  const [start, knee, a, b] = fitted.geometry ?? []
  expect(start).toEqual({ type: 'M', x: 0, y: 0 })
  expect(knee).toMatchObject({ x: 50, y: 95 })
  expect([a, b]).toMatchObject([
    { x: 60, y: expect.closeTo(100 - 2 * 12.1 - 2 - 2 * (1.22 - 1.3333 / 2), 1) },
    { x: 90, y: 100 },
  ])
  expect(autosizeTextAnnotation(fitted, page)).toBe(fitted)
  const high = callout('M0 0L50 95L60 0L90 100')
  expect(autosizeTextAnnotation(high, page, { growOnly: true })).toBe(high)

  const covered = autosizeTextAnnotation(callout('M75 0L75 75L60 80L90 100'), page).geometry?.[1]
  expect(covered).toMatchObject({ x: 75, y: expect.closeTo((a && 'y' in a ? a.y : 0) / 2) })
})

test('words that just fit into a callout still do so when its corners have been rounded', () => {
  const fitted = autosizeTextAnnotation(callout('M0 0L50 95L80.005 80L123.105 100'), page)
  const { lines, bounds } = getAnnotationGeometry({ ...fitted, type: 'callout' }).drawable().text
  expect(lines.length * 12.1).toBeLessThan(bounds.bottom)
})
