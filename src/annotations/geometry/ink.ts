import { memoizeLast } from '@/core/async/calls'
import { type Matrix2D, translationMatrix } from '@/core/geometry/matrices'
import { type Path, pathBounds, pathCommands } from '@/core/geometry/path-commands'
import { fixedPolygonsBounds, pathToPolygons } from '@/core/geometry/polygons'
import { type EdgeRect, inflateRect, transformRect } from '@/core/geometry/rectangles'
import { lineWidthOf } from '../appearance'
import type { AnnotationRecord } from '../records'
import type { PathGeometry, UnboundGeometry } from './annotation-geometry'
import { inkPathOutline } from './ink-outline'
import { createPagePath, pathOf } from './shapes'

const { LVec2 } = pathCommands

/** Of curves, the ends alone don't tell how far they reach. */
const inkBounds = (path: Path) =>
  path.some((command) => command.type === 'C') ? fixedPolygonsBounds(pathToPolygons(path)) : pathBounds(path)

const isDot = (path: Path, index: number) => path[index]?.type === 'M' && (path[index + 1]?.type ?? 'M') === 'M'

const isOnlyMoved = ([a, b, c, d]: Matrix2D) => a === 1 && b === 0 && c === 0 && d === 1

/** The dot on an i is a stroke of one point, which nobody draws before it is a line, if only to itself. */
function withDots(path: Path): Path {
  if (!path.some((_, index) => isDot(path, index))) return path
  return path.flatMap((command, index) =>
    command.type === 'M' && isDot(path, index) ? [command, LVec2(command)] : command,
  )
}

function createInkGeometry(margin: number): UnboundGeometry<PathGeometry> {
  const ownPath = createPagePath()
  const dotted = memoizeLast(withDots)
  const pagePath = (annotation: AnnotationRecord) => dotted(ownPath(annotation))
  const outline = memoizeLast(inkPathOutline)
  const bounds = memoizeLast(inkBounds)
  const inflated = memoizeLast((box: EdgeRect, amount: number) => inflateRect(box, amount))

  const moved = memoizeLast((box: EdgeRect, [, , , , x, y]: Matrix2D) => transformRect(box, translationMatrix(x, y)))

  // A page full of strokes that were moved together needs all their places, and none of their points.
  const flushBoundingBox = (annotation: AnnotationRecord) =>
    isOnlyMoved(annotation.matrix) ? moved(bounds(pathOf(annotation)), annotation.matrix) : bounds(pagePath(annotation))
  return {
    drawable: pagePath,
    polygon: (annotation) => outline(pagePath(annotation), lineWidthOf(annotation)),
    flushBoundingBox,
    boundingBox: (annotation) => inflated(flushBoundingBox(annotation), lineWidthOf(annotation) / 2 + margin),
  }
}

export const inkGeometry = () => createInkGeometry(0)

/** The frame of a tape leaves room for its shadow. */
export const tapeGeometry = () => createInkGeometry(1)
