import { beforeAll, expect, test } from 'vitest'
import { normalizeAnnotation } from '../records'
import { setTextMeasurement } from '../text-measurement'
import { type CaptionPlacementInput, createCaptionHelpers } from './caption-placement'
import { captionFieldsFromApi, captionStyleFromRecord, captionStyleToRecord, toCaptionStyle } from './caption-records'
import {
  type CaptionContent,
  captionStemLength,
  getCaptionFontSize,
  getCaptionLines,
  measureCaptionBox,
  scaledArea,
} from './captions'
import type { MeasurementScale } from './scales'

// Every letter is as wide as half the font's size.
beforeAll(() => setTextMeasurement((size) => (text) => ({ width: (text.length * size) / 2 })))

const meters: MeasurementScale = { id: '', title: '', factor: 1, unit: 'm', precision: 1 }
const feet: MeasurementScale = { id: '', title: '', factor: 1, unit: 'fractional_ft_in', precision: 1 }

test.each<[string, CaptionContent, string[]]>([
  ['one value stands alone', { lengthValue: 12.5 }, ['12.5 m']],
  [
    'several values have letters, the label has none',
    {
      captionLabel: ' Hall ',
      lengthValue: 12.5,
      captionSectionVisibilities: { wallArea: true, depth: false },
      depthValue: 240,
      depthUnit: 'cm',
    },
    [' Hall ', 'L = 12.5 m', 'WA = 30.0 m²'],
  ],
  ['a blank label is none', { captionLabel: '  ', lengthValue: 1 }, ['1.0 m']],
  [
    'a depth that nobody entered is 0',
    { captionSectionVisibilities: { length: false, depth: true, wallArea: false }, lengthValue: 1, depthUnit: 'cm' },
    ['0.0 cm'],
  ],
  [
    'volumes are decimal even where lengths are fractions',
    {
      measurementScale: feet,
      captionSectionVisibilities: { area: false, depth: false, wallArea: false, volume: true },
      getAreaValue: () => 10,
      depthValue: 6,
      depthUnit: 'in',
    },
    ['5.0 ft³'],
  ],
  ['without a scale only the label remains', { measurementScale: undefined, captionLabel: 'A', lengthValue: 1 }, ['A']],
])('%s', (_, content, lines) => {
  expect(getCaptionLines({ measurementScale: meters, ...content })).toEqual(lines)
})

test('old rectangles were measured to the outside of their stroke', () => {
  const points = { ...meters, unit: 'pt' } as const
  const corners = [
    { x: 0, y: 0 },
    { x: 10, y: 0 },
    { x: 10, y: 20 },
    { x: 0, y: 20 },
  ]
  expect(scaledArea(points, corners, 'rectangleArea', 2)).toBe(12 * 22)
  expect(scaledArea(points, corners, 'rectangleArea', 2, 3)).toBe(200)
})

test('captions have a size of their own or follow the line', () => {
  expect(getCaptionFontSize({ captionFontSize: 0, strokeWidth: 3 })).toBe(11)
  expect(measureCaptionBox([''], 10)).toEqual({ width: 0, height: 0 })
  const box = measureCaptionBox(['100'], 10)
  expect(box.width).toBe(15 + 7.5)
  expect(box.height).toBeCloseTo(12.45, 9)
  expect([1, 4, 16, 100].map(captionStemLength)).toEqual([16, 8, 2, 2])
})

const placed = (start: number, end: number, more: Partial<CaptionPlacementInput> = {}) =>
  createCaptionHelpers({
    anchor: { type: 'line', start: { x: start, y: 0 }, end: { x: end, y: 0 }, width: 2 },
    turns: 0,
    textLines: ['12.5 m'],
    fontSize: 10,
    ...more,
  })

test('a caption lies on its line where it fits, and above it otherwise', () => {
  const fitting = placed(0, 100)
  expect(fitting).toMatchObject({ origin: { x: 50, y: 0 }, offset: { x: 0, y: 0 }, renderedAngle: 0, angle: 0 })
  expect(fitting.captionCenterPoint).toEqual({ x: 50, y: 0 })
  const lift = 1 + 12.45 / 2 + 10 / 16
  expect(placed(0, 40).captionCenterPoint.y).toBeCloseTo(lift, 9)
  // Drawn from right to left, the text still reads from left to right and stands on the same side.
  const backwards = placed(40, 0)
  expect(backwards.renderedAngle).toBeCloseTo(0, 9)
  expect(backwards.captionCenterPoint.y).toBeCloseTo(lift, 9)
})

test('a caption that was moved is joined to its line', () => {
  const moved = placed(0, 100, { offset: { x: 30, y: 40 } })
  expect(moved.armPath?.slice(0, 2)).toMatchObject([
    { x: 50, y: 0 },
    { x: 50, y: 40 },
  ])
  expect(placed(0, 100).armPath).toBeUndefined()
  expect(placed(0, 100, { offset: { x: 1, y: 1 } }).armPath).toBeUndefined()
  expect(placed(0, 100, { textLines: [] }).stem(1)).toBeUndefined()
})

test('a caption stays upright on a turned page', () => {
  const upright = placed(0, 100, {
    turns: 1,
    anchor: { type: 'line', start: { x: 0, y: 0 }, end: { x: 100, y: 0 }, display: 'Upright' },
  })
  expect(upright.renderedAngle).toBeCloseTo(Math.PI / 2, 9)
})

test('the caption of a markup survives both dialects', () => {
  const annotation = normalizeAnnotation({
    type: 'polyLength',
    stroke: '#112233',
    strokeWidth: 3,
    captionColor: '#FF0000',
    captionOpacity: 0.6,
    captionLabel: 'Hall',
    captionAngle: 0.5,
    captionOffset: { x: 1, y: 2 },
    captionSectionVisibility: { label: true, length: true, area: false, wallArea: true },
    segmentCaptionDisplay: 'Above',
    segmentCaptionOffsets: { 1: { x: 3, y: 4 } },
  })
  const style = toCaptionStyle(annotation)
  const record = captionStyleToRecord(style)
  expect(style?.segmentCaption).toMatchObject({ display: 'Visible', placement: 'Above' })
  expect(record?.SegmentCaption).toEqual({
    Display: 'Inline',
    Placement: 'Above',
    SegmentOffsets: { 1: { X: 3, Y: 4 } },
  })
  expect(captionStyleFromRecord(JSON.parse(JSON.stringify(record)))).toEqual(style)
  expect(captionFieldsFromApi({ captionStyle: style, strokeThickness: 3 }, annotation)).toMatchObject({
    captionColor: '#FF0000',
    captionOpacity: 0.6,
    captionFontSize: 11,
    captionLabel: 'Hall',
    captionAngle: 0.5,
    captionOffset: { x: 1, y: 2 },
    captionSectionVisibility: { label: true, length: true, area: false, wallArea: true },
    segmentCaptionDisplay: 'Visible',
    segmentCaptionPlacement: 'Above',
    segmentCaptionOffsets: { 1: { x: 3, y: 4 } },
  })
})

test('measurements without a caption style get the defaults, other markups none', () => {
  const area = captionFieldsFromApi({ strokeThickness: 1 }, { type: 'area', stroke: '#112233' })
  expect(area).toMatchObject({ captionColor: '#112233', captionOpacity: 1, captionFontSize: 9, captionLabel: null })
  expect(area?.captionSectionVisibility).toMatchObject({ area: true, perimeter: false })
  expect(captionFieldsFromApi({}, { type: 'line' })).toBeUndefined()
  expect(toCaptionStyle({ type: 'line' })).toBeUndefined()
  expect(toCaptionStyle({ type: 'line', captionLabel: 'A' })?.mainCaption?.componentDisplay).toBeNull()
})
