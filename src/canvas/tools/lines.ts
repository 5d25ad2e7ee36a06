import { isMeasurementType } from '@/annotations/kinds'
import { degreesToRadians, snapAngleAroundPivot } from '@/core/geometry/angles'
import { type Path, pointsToPath, roundPath } from '@/core/geometry/path-commands'
import type { PagePoint } from '@/core/geometry/points'
import { hasModifiers } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import type { PageInteraction } from '../interaction/gestures/page-interaction'
import type { PointerPoint } from '../interaction/gripper-transforms'
import { computeSnapping, isPlainArrow, snapAndMap } from '../interaction/snapping/compute-snapping'
import { mapSnapped, mergeSnapValues, type SnapResult, type SnapValue } from '../interaction/snapping/snap-result'
import { type DragMapper, mapDrawn } from './creation'

type PointsToPath = (start: PagePoint, end: PagePoint) => Path

interface SnapDragOptions {
  /** Shift draws a square. */
  readonly square?: boolean
  /** Shift keeps to steps of 15 degrees. */
  readonly angle?: boolean
}

const { squareModifiers, drawSnapToAngleModifiers } = keyboardShortcuts
/** Nothing is so thin that it has no box. */
const SMALLEST_SIDE = 0.1

const keepAway = (value: number, from: number) =>
  Math.abs(value - from) < SMALLEST_SIDE ? from + (value < from ? -SMALLEST_SIDE : SMALLEST_SIDE) : value

/** Draws a shape between two points, both of which snap to markups and to what the page shows. */
export const snapDragPath =
  (draw: PointsToPath, { square = false, angle = false }: SnapDragOptions = {}): DragMapper =>
  (start, { interaction }) =>
  (at) => {
    const isSquare = square && hasModifiers(at, squareModifiers)
    const isAngle = angle && hasModifiers(at, drawSnapToAngleModifiers)
    const { snapping, tool } = interaction.state
    const isPlainBox = square && !isMeasurementType(tool.type)
    const startSnap = computeSnapping({
      ...snapping,
      point: start,
      isBox: square,
      discoveryPoints: isSquare ? [] : [at],
    })
    const drawFrom = (snapped: SnapValue) => {
      const { x, y } = snapped.point ?? start
      const from = { x, y }
      const free = { ...at, x: keepAway(at.x, x), y: keepAway(at.y, y) }
      const { value: end } = computeSnapping({
        ...snapping,
        point: free,
        snapPoints: [from],
        starts: [from],
        isLine: angle,
        isBox: square,
        isArrow: isPlainArrow(tool),
        isPlainBox,
        discoveryPoints: [from],
        angleTo: isAngle ? from : null,
        squareTo: isSquare ? from : null,
        syncOnly: true,
      })
      interaction.transform.setSnapping({ value: mergeSnapValues(snapped, end) })
      return draw(from, end.point ?? free)
    }
    // A box that lies level with others stays there, whatever else is found.
    if (isPlainBox) return mapSnapped(drawFrom)(startSnap)
    // The search may also have found what the end snaps to, while the start stays where it is.
    return mapDrawn(startSnap, drawFrom)
  }

/** Snaps the last of the points that a shape is set by. Shift keeps to steps of 15 degrees from the one before it. */
export function snapPolylinePoints(
  { state, transform }: PageInteraction,
  points: readonly [...PagePoint[], PointerPoint],
): SnapResult<readonly PagePoint[]> {
  const set = points.slice(0, -1)
  const point = points[points.length - 1] as PointerPoint
  const isAngle = hasModifiers(point, drawSnapToAngleModifiers)
  const angleTo = isAngle ? set.at(-1) : null
  return snapAndMap((snapped, isRefined) => {
    // The guides of the very first point would appear where the pointer has left.
    if (!isRefined || set.length > 0) transform.setSnapping({ value: snapped })
    const { x, y } = snapped.point ?? point
    return [...set, { x, y }]
  })({ ...state.snapping, point, snapPoints: set, starts: set.slice(-1), isLine: true, angleTo })
}

/** Lines and arrows */
export const drawLine = snapDragPath((start, end) => roundPath(pointsToPath([start, end])), { angle: true })

const FREE_ANGLE_STEP = degreesToRadians(30)

/** Ends just where the pointer is; Shift keeps to steps of 30 degrees. */
export const drawFreeLine: DragMapper = (start) => (at) => {
  const end = hasModifiers(at, drawSnapToAngleModifiers) ? snapAngleAroundPivot<'page'>(at, start, FREE_ANGLE_STEP) : at
  return roundPath(pointsToPath([start, end]))
}
