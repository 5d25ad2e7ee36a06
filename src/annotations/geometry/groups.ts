import { memoizeLast } from '@/core/async/calls'
import { clipperUnion, clipperUnionAll, roughenLargeAreas } from '@/core/geometry/clipper'
import { invertMatrix, type Matrix2D, matrixRotation, multiplyMatrices, rotationMatrix } from '@/core/geometry/matrices'
import { type Path, rectToPath, transformPath } from '@/core/geometry/path-commands'
import { fixedPolygonsBounds, type Polygons, pathToPolygons } from '@/core/geometry/polygons'
import { rectCenter, transformRect, ZERO_RECT } from '@/core/geometry/rectangles'
import { type AnnotationRecord, flattenReferenceAnnotation, isReferenceAnnotation } from '../records'
import type { AnnotationGeometry, PathGeometry, UnboundGeometry } from './annotation-geometry'

/** Makes the geometries of the markups inside. */
type Create = (annotation: AnnotationRecord) => UnboundGeometry

export interface StampDrawable {
  readonly matrix: Matrix2D
}

/** A stamp covers what its parts cover. */
export function stampGeometry(
  _annotation: AnnotationRecord,
  create: Create,
): UnboundGeometry<AnnotationGeometry<StampDrawable>> {
  // Each by itself first: parts that run round in opposite ways would cut holes into each other.
  const union = memoizeLast((children: readonly AnnotationRecord[]) =>
    clipperUnionAll(roughenLargeAreas(children.map((child) => clipperUnion(create(child).polygon(child))))),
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

/** The box of a turned markup, turned with it. */
function turnedFrame(annotation: AnnotationRecord, { boundingBox }: UnboundGeometry): Path | null {
  const box = boundingBox(annotation)
  if (!box) return null
  const turn = rotationMatrix(matrixRotation(annotation.matrix), rectCenter(box))
  const upright = boundingBox({ ...annotation, matrix: multiplyMatrices(annotation.matrix, invertMatrix(turn)) })
  return upright && transformPath(rectToPath(upright), turn)
}

/**
 * A markup that the PDF file holds. The page's own drawing shows it, and only a frame is drawn around it; but it is hit
 * where it is seen, like any other. Where nobody knows what it is, its box is all there is.
 */
export function referenceGeometry(_annotation: AnnotationRecord, create: Create): UnboundGeometry<PathGeometry> {
  const known = memoizeLast((annotation: AnnotationRecord) => {
    if (!isReferenceAnnotation(annotation) || !annotation.annotation) return null
    const plain = flattenReferenceAnnotation(annotation)
    return { plain, geometry: create(plain) }
  })
  const boundingBox = (annotation: AnnotationRecord) =>
    transformRect((isReferenceAnnotation(annotation) && annotation.referenceBounds) || ZERO_RECT, annotation.matrix)
  const drawable = (annotation: AnnotationRecord) => {
    const { plain, geometry } = known(annotation) ?? {}
    const isTurned = plain && matrixRotation(plain.matrix) !== 0
    return (isTurned && geometry && turnedFrame(plain, geometry)) || rectToPath(boundingBox(annotation))
  }
  return {
    drawable,
    boundingBox,
    polygon(annotation) {
      const { plain, geometry } = known(annotation) ?? {}
      return plain && geometry ? geometry.polygon(plain) : pathToPolygons(drawable(annotation))
    },
  }
}

const NO_POLYGONS: Polygons = []

/** Stands for a markup that was removed from the file. */
export const dereferenceGeometry = (): UnboundGeometry<AnnotationGeometry<null>> => ({
  drawable: () => null,
  polygon: () => NO_POLYGONS,
  boundingBox: () => null,
})
