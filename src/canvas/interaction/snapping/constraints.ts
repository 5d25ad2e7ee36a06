import { degreesToRadians, snapAngleAroundPivot } from '@/core/geometry/angles'
import { offsetPoint, type PagePoint } from '@/core/geometry/points'
import { hasModifiers } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { nearlyEqual } from '@/core/values/numbers'
import type { PointerPoint } from '../gripper-transforms'
import type { VertexEditState } from '../vertex-editing'

/** A point that may only move along a line through its anchor. */
export interface Constraint {
  readonly anchor: PagePoint
  /** On that line. */
  readonly point: PagePoint
}

const ANGLE_STEP = degreesToRadians(15)
const { vertexSnapToAngleModifiers, alternateSnapKeyModifiers } = keyboardShortcuts

export const constrainAngle = (point: PagePoint, anchor: PagePoint): Constraint => ({
  anchor,
  point: snapAngleAroundPivot(point, anchor, ANGLE_STEP),
})

/** The longer side decides how large the square is. */
export function constrainToSquare({ x, y }: PagePoint, anchor: PagePoint): Constraint {
  const [dx, dy] = [x - anchor.x, y - anchor.y]
  const side = Math.max(Math.abs(dx), Math.abs(dy))
  // Level with the anchor, it would have no height.
  const reach = (way: number) => (way < 0 ? -side : side)
  const point = Math.abs(dx) > Math.abs(dy) ? { x, y: anchor.y + reach(dy) } : { x: anchor.x + reach(dx), y }
  return { anchor, point }
}

/** With Shift, a vertex keeps its angle to the one before it; with Alt as well, to the one behind it. */
export function vertexAnchor({ points, index }: VertexEditState, held: PointerPoint): PagePoint | undefined {
  if (!hasModifiers(held, vertexSnapToAngleModifiers)) return undefined
  const step = hasModifiers(held, alternateSnapKeyModifiers) ? 1 : -1
  return points.at((index + step) % points.length)
}

const TOLERANCE = 0.01

export interface Shift {
  readonly dx: number
  readonly dy: number
  /** How far away the targets are; infinite where none is near. */
  readonly distanceX: number
  readonly distanceY: number
}

/** Where the point ends that would like to shift but must stay on its line. */
export function slideAlong({ anchor, point }: Constraint, { dx, dy, distanceX, distanceY }: Shift): PagePoint {
  const [staysX, staysY] = [nearlyEqual(dx, 0, TOLERANCE), nearlyEqual(dy, 0, TOLERANCE)]
  if (staysX && staysY) return point
  const [runX, runY] = [point.x - anchor.x, point.y - anchor.y]
  const wanted = offsetPoint(point, dx, dy)
  if (nearlyEqual(runX * (wanted.y - anchor.y), runY * (wanted.x - anchor.x))) return wanted
  const [isUpright, isLevel] = [nearlyEqual(runX, 0, 0.001), nearlyEqual(runY, 0, 0.001)]
  const followsX = !staysX && !isUpright && (isLevel || staysY || distanceX <= distanceY)
  if (followsX) return { x: wanted.x, y: anchor.y + (runY / runX) * (wanted.x - anchor.x) }
  // It can't follow the only target that it has without leaving the line.
  if (staysY || isLevel) return point
  return { x: anchor.x + (runX / runY) * (wanted.y - anchor.y), y: wanted.y }
}
