import { memoizeLast } from '@/core/async/calls'
import { composeMatrices, type Matrix2D, matrixRotation, rotationMatrix } from '@/core/geometry/matrices'
import { type Path, pathBounds, transformPath } from '@/core/geometry/path-commands'
import { fixedPolygonsBounds, pathToPolygons } from '@/core/geometry/polygons'
import { rectCenter, rectHeight, rectWidth } from '@/core/geometry/rectangles'
import { roundTo } from '@/core/values/numbers'
import type { AnnotationRecord } from '../records'
import type { AnnotationGeometry, UnboundGeometry } from './annotation-geometry'
import { createPagePath, pathOf } from './shapes'

export interface ImageDrawable {
  /** Corner and size in the record's own frame, flipped: pictures are drawn from the top down. */
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  readonly path: Path
}

export interface SnapshotDrawable {
  /** The upright frame on the page, about the same centre. */
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
  readonly path: Path
}

function createPictureGeometry<Drawable>(
  draw: (geometry: Path, matrix: Matrix2D, path: Path) => Drawable,
): UnboundGeometry<AnnotationGeometry<Drawable>> {
  const pagePath = createPagePath()
  const drawn = memoizeLast(draw)
  const polygons = memoizeLast(pathToPolygons)
  const bounds = memoizeLast(fixedPolygonsBounds)

  const polygon = (annotation: AnnotationRecord) => polygons(pagePath(annotation))
  return {
    drawable: (annotation) => drawn(pathOf(annotation), annotation.matrix, pagePath(annotation)),
    polygon,
    boundingBox: (annotation) => bounds(polygon(annotation)),
  }
}

export const imageGeometry = () =>
  createPictureGeometry((geometry, _matrix, path): ImageDrawable => {
    const frame = pathBounds(geometry)
    return { x: frame.left, y: -frame.bottom, width: rectWidth(frame), height: rectHeight(frame), path }
  })

export const snapshotGeometry = () =>
  createPictureGeometry((geometry, matrix, path): SnapshotDrawable => {
    const upright = rotationMatrix(-matrixRotation(matrix), rectCenter(pathBounds(path)))
    const frame = pathBounds(transformPath(geometry, composeMatrices(matrix, upright)))
    return {
      left: roundTo(frame.left),
      top: roundTo(frame.top),
      width: roundTo(rectWidth(frame)),
      height: roundTo(rectHeight(frame)),
      path,
    }
  })
