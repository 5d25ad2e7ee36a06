import { type Path, pointsToPath, roundPath } from '@/core/geometry/path-commands'
import type { PagePoint } from '@/core/geometry/points'
import { ensurePositiveArea } from '@/core/geometry/polygons'
import { ensureRectExtent, rectCorners, rectFromPoints } from '@/core/geometry/rectangles'
import { snapDragPath } from './lines'

/** The corners have the same order wherever the drag began. */
export const rectanglePath = (a: PagePoint, b: PagePoint): Path =>
  roundPath(pointsToPath(ensurePositiveArea(rectCorners(ensureRectExtent(rectFromPoints<'page'>(a, b), 1))), true))

/** Rectangles, and clouds, which are drawn around them */
export const drawRectangle = snapDragPath(rectanglePath, { square: true })
