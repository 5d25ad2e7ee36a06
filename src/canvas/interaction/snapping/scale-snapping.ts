import { QUARTER_TURN_RADIANS, type Radians } from '@/core/geometry/angles'
import {
  composeMatrices,
  IDENTITY_MATRIX,
  invertMatrix,
  type Matrix2D,
  rotationMatrix,
  scaleMatrix,
  transformPoint,
} from '@/core/geometry/matrices'
import type { PagePoint } from '@/core/geometry/points'
import type { ScaleAxes } from '../gripper-transforms'
import type { AxisSnap } from './nearest-snap'
import type { MovingPoint } from './snap-points'
import type { Axis } from './snap-result'

/** How the selection lies that is scaled. */
export interface ScaledFrame extends ScaleAxes {
  readonly center: PagePoint
  readonly rotation: Radians
  /** Both sides are scaled alike. */
  readonly isRatioKept: boolean
}

const turnOf = ({ rotation, center }: ScaledFrame): Matrix2D<'page', 'page'> => rotationMatrix(rotation, center)

/** Whether the sides lie along the axes of the page; then each can snap for itself. */
export const isAlongAxes = (rotation: Radians): boolean => {
  const rest = Math.abs(rotation % QUARTER_TURN_RADIANS)
  return Math.min(rest, QUARTER_TURN_RADIANS - rest) < 0.01
}

/** The axes of the page along which a scale may snap. */
export function scaledAxes({ axis, rotation }: ScaledFrame): readonly Axis[] {
  if (axis === null) return ['x', 'y']
  const isOnSide = Math.round(rotation / QUARTER_TURN_RADIANS) % 2 !== 0
  return [(axis === 'x') === isOnSide ? 'y' : 'x']
}

/** Page units. Points this close to the lines that stay would take the smallest snap for a huge scale. */
const FIXED_DISTANCE = 6

export function movedByScale(points: readonly MovingPoint[], frame: ScaledFrame): readonly MovingPoint[] {
  const { origin } = frame
  const toUpright = invertMatrix(turnOf(frame))
  return points.filter((point) => {
    const { x, y } = transformPoint(point.mapToVertex ?? point, toUpright)
    return Math.abs(x - origin.x) >= FIXED_DISTANCE && Math.abs(y - origin.y) >= FIXED_DISTANCE
  })
}

function factor(fixed: number, from: number, to: number): number {
  const scale = (fixed - to) / (fixed - from)
  return Number.isFinite(scale) ? scale : 1
}

/** Scales a little further, so that what is near a target reaches it; the fixed point stays. */
export function scaleToSnaps(snaps: readonly AxisSnap[], frame: ScaledFrame): Matrix2D<'page', 'page'> {
  const found = snaps.filter(({ point }) => point).sort((a, b) => a.distance - b.distance)
  const [nearest] = found
  if (!nearest?.point) return IDENTITY_MATRIX
  const turn = turnOf(frame)
  const fixed = transformPoint(frame.origin, turn)
  const factorAlong = (axis: Axis) => {
    const snap = found.find((other) => other.axis === axis)
    return snap ? factor(fixed[axis], snap.from, snap.to) : 1
  }
  if (frame.isRatioKept) {
    const scale = factorAlong(nearest.axis)
    return scaleMatrix(scale, scale, fixed)
  }
  if (isAlongAxes(frame.rotation)) return scaleMatrix(factorAlong('x'), factorAlong('y'), fixed)

  // Scaled along the page's axes, a turned rectangle would be none any more.
  const toUpright = invertMatrix(turn)
  const target = { x: nearest.point.x, y: nearest.point.y }
  for (const { axis, point, to } of found) if (point === nearest.point) target[axis] = to
  const [from, to] = [transformPoint(nearest.point, toUpright), transformPoint(target, toUpright)]
  const { origin } = frame
  const scale = scaleMatrix(factor(origin.x, from.x, to.x), factor(origin.y, from.y, to.y), origin)
  return composeMatrices(toUpright, scale, turn)
}
