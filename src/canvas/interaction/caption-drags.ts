import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { isMeasurementType, type MeasurementType } from '@/annotations/kinds'
import { type CaptionHelpers, shiftCaptionOffset } from '@/annotations/measurement/caption-placement'
import type { AnnotationRecord, CaptionOffset } from '@/annotations/records'
import { angleBetween, normalizeRadians } from '@/core/geometry/angles'
import {
  addPoints,
  dot,
  midpoint,
  normalizeVector,
  ORIGIN,
  type PagePoint,
  type Point,
  perpendicular,
  scalePoint,
  subtractPoints,
} from '@/core/geometry/points'
import { nearlyEqual } from '@/core/values/numbers'
import { type PointerPoint, snapAngleByModifiers } from './gripper-transforms'

/** A caption of a measurement that is dragged, or what leads to it. */
interface CaptionDrag {
  readonly annotation: AnnotationRecord
  /** Where the drag began. */
  readonly originPoint: PagePoint
  /** Of the caption beside one piece of a polyline. */
  readonly segmentIndex?: number
  /** Screen pixels within which captions go back to their own place, in units of the page. */
  readonly snapDistance: number
  /** Finds something near the point to snap to. */
  readonly snap: (point: PagePoint) => PagePoint
}

export const CAPTION_SNAP_DISTANCE = 5

/** Where the dragged caption belongs now; nothing where the markup has no such caption. */
export type CaptionMove = (drag: CaptionDrag, pointer: PointerPoint) => AnnotationRecord | null

const isMeasurement = (
  annotation: AnnotationRecord,
): annotation is AnnotationRecord & { readonly type: MeasurementType } => isMeasurementType(annotation.type)

/** Of a measurement: its own caption, and those beside the pieces of its line. A damaged one has none. */
export function captionsOf(annotation: AnnotationRecord) {
  if (!isMeasurement(annotation)) return {}
  try {
    const captions = getAnnotationGeometry(annotation).captions()
    return { main: captions.mainCaptionHelpers, segments: 'lines' in captions ? captions.segmentCaptionHelpers : [] }
  } catch {
    return {}
  }
}

/** The caption's place in its own frame. Near the place that it has by itself, it goes back there, each axis alone. */
function offsetAt(
  { offset, captionCenterPoint: center, worldToLocalDelta }: CaptionHelpers,
  { originPoint, snapDistance, snap }: CaptionDrag,
  pointer: PagePoint,
  home: Point,
): CaptionOffset {
  const movement = subtractPoints(pointer, originPoint)
  const dragged = addPoints(offset, worldToLocalDelta(movement))
  const isHomeX = nearlyEqual(dragged.x, home.x, snapDistance)
  const isHomeY = nearlyEqual(dragged.y, home.y, snapDistance)
  if (isHomeX || isHomeY) return { x: isHomeX ? home.x : dragged.x, y: isHomeY ? home.y : dragged.y }
  const snapped = snap(addPoints<string>(center, movement))
  return addPoints(offset, worldToLocalDelta(subtractPoints<string>(snapped, center)))
}

export const dragCaptionOffset: CaptionMove = (drag, pointer) => {
  const { annotation } = drag
  const { main } = captionsOf(annotation)
  const home = { x: 0, y: annotation.lengthOffset ?? 0 }
  return main ? { ...annotation, captionOffset: offsetAt(main, drag, pointer, home) } : null
}

export const dragSegmentOffset: CaptionMove = (drag, pointer) => {
  const { annotation, segmentIndex = 0 } = drag
  const caption = captionsOf(annotation).segments?.[segmentIndex]
  if (!caption) return null
  const offset = offsetAt(caption, drag, pointer, ORIGIN)
  return { ...annotation, segmentCaptionOffsets: { ...annotation.segmentCaptionOffsets, [segmentIndex]: offset } }
}

export const dragCaptionAngle: CaptionMove = ({ annotation, originPoint }, pointer) => {
  const { main } = captionsOf(annotation)
  if (!main) return null
  const { captionCenterPoint: center, baseAngle, angle } = main
  const turn = angleBetween<string>(center, pointer) - angleBetween<string>(center, originPoint)
  const onPage = normalizeRadians(baseAngle - angle + turn)
  return { ...annotation, captionAngle: baseAngle - snapAngleByModifiers(onPage, pointer) }
}

/** The distance between the measured points and the line that is drawn for them. */
export const dragLeaderLength: CaptionMove = ({ annotation, originPoint, snapDistance, snap }, pointer) => {
  const [start, end] = getAnnotationGeometry(annotation).vertices?.() ?? []
  if (!start || !end) return null
  const { lengthOffset = 0, captionOffset } = annotation
  const normal = perpendicular(normalizeVector(subtractPoints(end, start)))
  const middle = midpoint(start, end)
  const dragged = lengthOffset + dot(subtractPoints(pointer, originPoint), normal)
  const snapped = snap(addPoints<string>(middle, scalePoint(normal, dragged)))
  const length = dot(subtractPoints<string>(snapped, middle), normal)
  const leader = Math.abs(length) < snapDistance ? 0 : length
  return {
    ...annotation,
    lengthOffset: leader,
    captionOffset: shiftCaptionOffset(leader - lengthOffset, captionOffset),
  }
}
