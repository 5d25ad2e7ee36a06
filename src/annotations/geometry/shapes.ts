import { memoizeLast } from '@/core/async/calls'
import { type Path, pathBounds, transformPath } from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import { ensurePositiveArea, pathToPolygons } from '@/core/geometry/polygons'
import { type EdgeRect, inflateRect, rectCorners } from '@/core/geometry/rectangles'
import { strokeOutline, strokePolylines } from '@/core/geometry/stroke-outlines'
import { borderReach, borderStyleOf, lineWidthOf } from '../appearance'
import { type AnnotationRecord, DEFAULT_MITER_LIMIT } from '../records'
import { type BorderStyle, CLOUD_RADIUS_FACTOR } from '../vocabulary'
import type { PathGeometry, SnapPoint, UnboundGeometry } from './annotation-geometry'
import { cloudPath } from './clouds'

const NO_PATH: Path = []

export const pathOf = (annotation: AnnotationRecord) => annotation.geometry ?? NO_PATH

/** The markup's path on the page. */
export function createPagePath() {
  const toPage = memoizeLast(transformPath)
  return (annotation: AnnotationRecord) => toPage(pathOf(annotation), annotation.matrix)
}

/** The area that the stroke of an open path covers. */
export const strokePathPolygons = (path: Path, strokeWidth: number) =>
  strokePolylines(pathToPolygons(path), strokeWidth / 2, DEFAULT_MITER_LIMIT)

export const withoutClosing = (path: Path) => path.filter((command) => command.type !== 'Z')

const isFilled = (annotation: AnnotationRecord) => annotation.type === 'hyperlink' || annotation.fillOpacity !== 0

/** How far the border reaches beyond the path. */
const borderOutset = (annotation: AnnotationRecord) => lineWidthOf(annotation) * borderReach(borderStyleOf(annotation))

/** A shape that was mirrored runs the other way round; its bumps must not turn inwards for that. */
function cloudAround(path: Path, radius: number, border: BorderStyle) {
  const corners = withoutClosing(path)
  return cloudPath(border === 1 ? ensurePositiveArea(corners) : corners, radius)
}

function cloudSnapPoints(outer: EdgeRect, inner: EdgeRect): SnapPoint[] {
  const vertices = rectCorners(inner)
  return rectCorners(outer).map((corner, index) => ({ ...corner, mapToVertex: vertices[index] }))
}

/** Rectangles, polygons, clouds, links and every type without a geometry of its own. */
export function shapeGeometry(): UnboundGeometry<PathGeometry> {
  const pagePath = createPagePath()
  const cloud = memoizeLast(cloudAround)
  const outline = memoizeLast(strokeOutline)
  const bounds = memoizeLast(pathBounds)
  const inflated = memoizeLast(inflateRect)
  const corners = memoizeLast(withoutClosing)
  const cloudCorners = memoizeLast(cloudSnapPoints)

  const flushBoundingBox = (annotation: AnnotationRecord) => bounds(pagePath(annotation))
  const boundingBox = (annotation: AnnotationRecord) => inflated(flushBoundingBox(annotation), borderOutset(annotation))
  const vertices = (annotation: AnnotationRecord): readonly Point[] => corners(pagePath(annotation))

  return {
    drawable(annotation) {
      const border = borderStyleOf(annotation)
      const path = pagePath(annotation)
      return border === 0 ? path : cloud(path, lineWidthOf(annotation) * CLOUD_RADIUS_FACTOR, border)
    },
    polygon: (annotation) =>
      outline(
        pagePath(annotation),
        borderOutset(annotation),
        isFilled(annotation) ? 0 : -lineWidthOf(annotation) / 2,
        DEFAULT_MITER_LIMIT,
      ),
    boundingBox,
    flushBoundingBox,
    vertices,
    snapPoints: (annotation) =>
      borderStyleOf(annotation) === 1
        ? cloudCorners(boundingBox(annotation), flushBoundingBox(annotation))
        : vertices(annotation),
  }
}

/** An open path is hit on its stroke only, whatever its fill. */
export function polyLineGeometry() {
  const pagePath = createPagePath()
  const stroke = memoizeLast(strokePathPolygons)
  return {
    ...shapeGeometry(),
    polygon: (annotation: AnnotationRecord) => stroke(pagePath(annotation), lineWidthOf(annotation)),
  }
}

const NO_POINTS: readonly Point[] = []

/** Its corners follow the text and can't be dragged. */
export const textHighlightGeometry = () => ({ ...shapeGeometry(), vertices: () => NO_POINTS })
