import { memoizeLast } from '@/core/async/calls'
import { type Path, type PathCommand, pathCommands, transformPath } from '@/core/geometry/path-commands'
import { addPoints, midpoint, scalePoint, subtractPoints } from '@/core/geometry/points'
import { fixedPolygonsBounds, pathToPolygons } from '@/core/geometry/polygons'
import { inflateRect } from '@/core/geometry/rectangles'
import { strokeOutline } from '@/core/geometry/stroke-outlines'
import { lineWidthOf } from '../appearance'
import { type AnnotationRecord, DEFAULT_MITER_LIMIT } from '../records'
import type { PathGeometry, UnboundGeometry } from './annotation-geometry'
import { pathOf } from './shapes'

const { C, Z } = pathCommands

/** How far the control points of a quarter of a circle lie from its ends, in radii. */
const QUARTER_REACH = (4 / 3) * (Math.SQRT2 - 1)

/** Records keep an ellipse as one curve for each half. Drawn like that, a circle would look a little square. */
function roundEllipse(path: Path): Path {
  const [top, half, otherHalf] = path
  if (path.length !== 4 || top?.type !== 'M' || half?.type !== 'C' || otherHalf?.type !== 'C') return path
  const centre = midpoint(top, half)
  const up = subtractPoints(top, centre)
  // The control points of a half lie 4/3 of a radius away from its ends.
  const across = scalePoint(subtractPoints({ x: half.x1, y: half.y1 }, top), 3 / 4)
  const at = (x: number, y: number) => addPoints(centre, addPoints(scalePoint(across, x), scalePoint(up, y)))
  /** From one end of a radius to that of the next: (0, 1), the top, leads to (1, 0). */
  const quarter = (x: number, y: number): PathCommand => {
    const first = at(x + QUARTER_REACH * y, y - QUARTER_REACH * x)
    const second = at(y + QUARTER_REACH * x, QUARTER_REACH * y - x)
    const end = at(y, -x)
    return C(first.x, first.y, second.x, second.y, end.x, end.y)
  }
  return [top, quarter(0, 1), quarter(1, 0), quarter(0, -1), quarter(-1, 0), Z()]
}

export function ellipseGeometry(): UnboundGeometry<PathGeometry> {
  const round = memoizeLast(roundEllipse)
  const toPage = memoizeLast(transformPath)
  const outline = memoizeLast(strokeOutline)
  const bounds = memoizeLast((path: Path) => fixedPolygonsBounds(pathToPolygons(path)))
  const inflated = memoizeLast(inflateRect)

  const drawable = (annotation: AnnotationRecord) => toPage(round(pathOf(annotation)), annotation.matrix)
  const flushBoundingBox = (annotation: AnnotationRecord) => bounds(drawable(annotation))
  return {
    drawable,
    polygon(annotation) {
      const halfStroke = lineWidthOf(annotation) / 2
      return outline(drawable(annotation), halfStroke, annotation.fillOpacity ? 0 : -halfStroke, DEFAULT_MITER_LIMIT)
    },
    // Not around that outline, which takes far longer: thousands of markups are asked for their boxes at once.
    boundingBox: (annotation) => inflated(flushBoundingBox(annotation), lineWidthOf(annotation) / 2),
    flushBoundingBox,
  }
}
