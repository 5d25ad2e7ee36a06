import type { SnapPoint } from '@/annotations/geometry/annotation-geometry'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { type AnnotationRecord, withoutReference } from '@/annotations/records'
import { IDENTITY_MATRIX, type Matrix2D, transformPoint } from '@/core/geometry/matrices'
import { type Quad, quadCenter, quadToPoints, rectToQuad } from '@/core/geometry/quads'
import { annotationsBoundingBox } from '../../renderers/annotation-bounds'

export interface MovingPoint extends SnapPoint {
  /** The middle of a box, which only snaps to that of another. */
  readonly isCenter?: boolean
}

type Points = readonly MovingPoint[]

export function transformSnapPoints(points: Points, matrix: Matrix2D): Points {
  if (matrix === IDENTITY_MATRIX) return points
  return points.map(({ mapToVertex, ...point }) => ({
    ...point,
    ...transformPoint(point, matrix),
    ...(mapToVertex && { mapToVertex: transformPoint(mapToVertex, matrix) }),
  }))
}

export const frameSnapPoints = (frame: Quad): Points => [
  ...quadToPoints(frame),
  { ...quadCenter(frame), isCenter: true },
]

function findSnapPoints(annotation: AnnotationRecord): Points {
  // Of a markup in the file, its own corners count: the box that it is drawn in has half the line, arrows and captions.
  const plain = withoutReference(annotation)
  const box = annotationsBoundingBox([plain], { flush: true })
  if (!box) return []
  const { snapPoints, vertices } = getAnnotationGeometry(plain)
  const own = [snapPoints?.(), vertices?.()].find((points) => points?.length)
  const frame = frameSnapPoints(rectToQuad(box))
  return own ? [...own, ...frame.slice(-1)] : frame
}

const pointsOfRecord = new WeakMap<AnnotationRecord, Points>()

/** The points of a markup that things snap to. A damaged one has none. */
export function annotationSnapPoints(annotation: AnnotationRecord): Points {
  const known = pointsOfRecord.get(annotation)
  if (known) return known
  let points: Points = []
  try {
    points = findSnapPoints(annotation)
  } catch {
    // It is drawn as nothing, too, and was reported there.
  }
  pointsOfRecord.set(annotation, points)
  return points
}
