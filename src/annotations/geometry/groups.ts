import { memoizeLast } from '@/core/async/calls'
import { clipperUnion } from '@/core/geometry/clipper'
import { type Matrix2D, matrixRotation, rotationMatrix } from '@/core/geometry/matrices'
import { rectToPath, transformPath } from '@/core/geometry/path-commands'
import { fixedPolygonsBounds, type Polygons, pathToPolygons } from '@/core/geometry/polygons'
import { type EdgeRect, rectCenter, transformRect, ZERO_RECT } from '@/core/geometry/rectangles'
import { type AnnotationRecord, isReferenceAnnotation, unwrapReference } from '../records'
import type { AnnotationGeometry, PathGeometry, UnboundGeometry } from './annotation-geometry'

export interface StampDrawable {
  readonly matrix: Matrix2D
}

/** A stamp covers what its parts cover. */
export function stampGeometry(
  _annotation: AnnotationRecord,
  create: (annotation: AnnotationRecord) => UnboundGeometry,
): UnboundGeometry<AnnotationGeometry<StampDrawable>> {
  // One by one: parts that run round in opposite ways would cut holes into each other.
  const union = memoizeLast((children: readonly AnnotationRecord[]) =>
    children.reduce<Polygons>((covered, child) => clipperUnion(covered, create(child).polygon(child)), []),
  )
  const bounds = memoizeLast(fixedPolygonsBounds)
  const drawn = memoizeLast((matrix: Matrix2D): StampDrawable => ({ matrix }))

  const polygon = (annotation: AnnotationRecord) => union(annotation.childAnnotations)
  return {
    drawable: (annotation) => drawn(annotation.matrix),
    polygon,
    boundingBox: (annotation) => bounds(polygon(annotation)),
  }
}

/** A markup that the PDF file holds: its box is all that is known for certain. */
export function referenceGeometry(): UnboundGeometry<PathGeometry> {
  const box = memoizeLast((bounds: EdgeRect, matrix: Matrix2D) => transformRect(bounds, matrix))
  const turnedBox = memoizeLast((rect: EdgeRect, matrix: Matrix2D | undefined) =>
    matrix
      ? transformPath(rectToPath(rect), rotationMatrix(matrixRotation(matrix), rectCenter(rect)))
      : rectToPath(rect),
  )
  const polygons = memoizeLast(pathToPolygons)

  const boundingBox = (annotation: AnnotationRecord) =>
    box((isReferenceAnnotation(annotation) && annotation.referenceBounds) || ZERO_RECT, annotation.matrix)
  const drawable = (annotation: AnnotationRecord) =>
    turnedBox(boundingBox(annotation), unwrapReference(annotation)?.matrix)
  return { drawable, boundingBox, polygon: (annotation) => polygons(drawable(annotation)) }
}

const NO_POLYGONS: Polygons = []

/** Stands for a markup that was removed from the file. */
export const dereferenceGeometry = (): UnboundGeometry<AnnotationGeometry<null>> => ({
  drawable: () => null,
  polygon: () => NO_POLYGONS,
  boundingBox: () => null,
})
