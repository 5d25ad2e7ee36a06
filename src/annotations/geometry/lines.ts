/*
 * Builds the geometry of an annotation drawn between two points. The page path is cut to its first
 * two points, which go with the stroke width and end styles into a drawable; that drawable's full
 * path is stroked into the polygon, and the polygon gives the bounding box. Each step after the
 * page path has its own memoizeLast.
 */
import { memoizeLast } from '@/core/async/calls'
import { type Path, pathBounds } from '@/core/geometry/path-commands'
import { fixedPolygonsBounds } from '@/core/geometry/polygons'
import { lineWidthOf } from '../appearance'
import type { AnnotationRecord } from '../records'
import type { AnnotationGeometry, UnboundGeometry } from './annotation-geometry'
import { type LineDrawable, type LineEndStyle, lineWithEnds } from './line-ends'
import { createPagePath, strokePathPolygons, withoutClosing } from './shapes'

/**
 * An empty path gives no points and a lone point gives one, so callers can't rely on getting two.
 */
export const firstTwoPoints = (path: Path) => withoutClosing(path).slice(0, 2)

/** Lines and arrows. */
export function lineGeometry(): UnboundGeometry<AnnotationGeometry<LineDrawable>> {
  const pagePath = createPagePath()
  const ends = memoizeLast(firstTwoPoints)
  const drawn = memoizeLast((path: Path, strokeWidth: number, startStyle: LineEndStyle, endStyle: LineEndStyle) =>
    lineWithEnds(path, strokeWidth, { startStyle, endStyle }),
  )
  const stroked = memoizeLast(strokePathPolygons)
  const bounds = memoizeLast(fixedPolygonsBounds)
  const flushBounds = memoizeLast(pathBounds)

  const vertices = (annotation: AnnotationRecord) => ends(pagePath(annotation))
  const drawable = (annotation: AnnotationRecord) =>
    drawn(vertices(annotation), lineWidthOf(annotation), annotation.startStyle, annotation.endStyle)
  const polygon = (annotation: AnnotationRecord) => stroked(drawable(annotation).full, lineWidthOf(annotation))
  return {
    drawable,
    polygon,
    boundingBox: (annotation) => bounds(polygon(annotation)),
    // Measured on the bare points, so neither stroke width nor line ends widen it.
    flushBoundingBox: (annotation) => flushBounds(vertices(annotation)),
    vertices,
  }
}
