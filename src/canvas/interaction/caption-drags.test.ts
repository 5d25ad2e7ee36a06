import { expect, test } from 'vitest'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { setTextMeasurement } from '@/annotations/text-measurement'
import { pointsToPath } from '@/core/geometry/path-commands'
import { offsetPoint, type PagePoint } from '@/core/geometry/points'
import { dragCaptionAngle, dragCaptionOffset, dragLeaderLength, dragSegmentOffset } from './caption-drags'

setTextMeasurement(() => (text) => ({ width: 6 * text.length }))

const line = (type: 'length' | 'polyLength', draft: Partial<AnnotationRecord> = {}) => {
  const points = [
    { x: 100, y: 100 },
    { x: 300, y: 100 },
    { x: 300, y: 300 },
  ]
  return normalizeAnnotation({ type, geometry: pointsToPath(points.slice(0, type === 'length' ? 2 : 3)), ...draft })
}

const length = line('length', { lengthOffset: 20 })
const centerOf = (annotation: AnnotationRecord): PagePoint =>
  getAnnotationGeometry({ ...annotation, type: 'length' }).captions().mainCaptionHelpers.captionCenterPoint

const asIs = (point: PagePoint) => point
const from = (annotation: AnnotationRecord, snap = asIs) => ({
  annotation,
  originPoint: { x: 0, y: 0 },
  snapDistance: 5,
  snap,
})

test.each<[string, PagePoint, PagePoint]>([
  ['wherever it is dragged', { x: 30, y: 50 }, { x: 30, y: 50 }],
  ['to something near', { x: 30, y: 47 }, { x: 30, y: 50 }],
])('a caption goes %s', (_name, by, expected) => {
  const before = centerOf(length)
  const moved = dragCaptionOffset(
    from(length, (point) => (Math.abs(point.y - before.y - 50) < 4 ? { x: point.x, y: before.y + 50 } : point)),
    by,
  )
  expect(moved && centerOf(moved)).toEqual({
    x: expect.closeTo(before.x + expected.x),
    y: expect.closeTo(before.y + expected.y),
  })
})

test('a caption snaps to the line that it belongs to, and to its middle', () => {
  const dragged = { ...length, captionOffset: { x: 40, y: 60 } }
  expect(dragCaptionOffset(from(dragged), { x: -37, y: 0 })?.captionOffset).toEqual({ x: 0, y: 60 })
  expect(dragCaptionOffset(from(dragged), { x: 0, y: -44 })?.captionOffset).toEqual({ x: 40, y: 20 })
})

test('the leader follows the pointer with the caption, and lets the line fall back on the measured points', () => {
  const moved = { ...length, captionOffset: { x: 10, y: 40 } }
  expect(dragLeaderLength(from(moved), { x: 99, y: 30 })).toMatchObject({
    lengthOffset: 50,
    captionOffset: { x: 10, y: 70 },
  })
  expect(dragLeaderLength(from(moved), { x: 0, y: -24 })?.lengthOffset).toBe(0)
})

test('a caption turns about its middle to whole degrees, and sticks to right angles', () => {
  const center = centerOf(length)
  const drag = { ...from(length), originPoint: offsetPoint(center, 50, 0) }
  const turnTo = (degrees: number, held = {}) => {
    const angle = (degrees * Math.PI) / 180
    const pointer = { ...offsetPoint(center, 50 * Math.cos(angle), 50 * Math.sin(angle)), ...held }
    return ((dragCaptionAngle(drag, pointer)?.captionAngle ?? Number.NaN) * 180) / Math.PI
  }
  expect([turnTo(30.3), turnTo(83), turnTo(83, { shiftKey: true })].map((angle) => Math.round(-angle))).toEqual([
    30, 90, 85,
  ])
})

test('the caption of one piece moves alone; a measurement without such a caption stays as it is', () => {
  const polyLength = line('polyLength', { segmentCaptionOffsets: { 0: { x: 1, y: 2 } } })
  const moved = dragSegmentOffset({ ...from(polyLength), segmentIndex: 1 }, { x: -40, y: 30 })
  expect(moved?.segmentCaptionOffsets).toMatchObject({ 0: { x: 1, y: 2 }, 1: { x: 30 } })
  expect(dragSegmentOffset({ ...from(polyLength), segmentIndex: 7 }, { x: 9, y: 9 })).toBeNull()
  expect(dragCaptionOffset(from(normalizeAnnotation({ type: 'ink' })), { x: 9, y: 9 })).toBeNull()
})
