import { UnexpectedError } from '@/core/errors'
import { type Point, pointDistance } from '@/core/geometry/points'
import { convexHull } from '@/core/geometry/polygons'
import { mapRange } from '@/core/values/numbers'

// The same brush draws a stroke while the pen moves, outlines it in its worker and makes the hit area of stored ink.

interface EllipseBrush {
  readonly type: 'ellipse'
  readonly radiusX: number
  readonly radiusY: number
  /** The width follows the direction of the stroke. */
  readonly isCalligraphy?: boolean
  readonly forceSlopeRadius?: number
  /** Pixels for each point of the page. */
  readonly scale?: number
  readonly quality?: number
}

interface PolylineBrush {
  readonly type: 'polyline'
  /** The corners of the nib around (0, 0). */
  readonly shape: readonly Point[]
  readonly scale?: number
  readonly quality?: number
}

export type BrushShape = EllipseBrush | PolylineBrush

/** `radius` multiplies the brush: pressure or speed. Path commands serve as points, too. */
export interface BrushPoint extends Point {
  readonly radius?: number
}

export interface EllipseBrushState extends EllipseBrush {
  /** Added to every radius: a canvas stroke paints its border or an inner band with it. */
  inflate: number
  forceSlopeRadius?: number
  quality?: number
  lastSlopeRadius: number
  lastSlopePoint: Point | null
  lastDirection: Point | null
  distanceThreshold: number
  pastInitialThreshold: boolean
}

export interface PolylineBrushState extends PolylineBrush {
  inflate: number
  quality?: number
}

export type BrushState = EllipseBrushState | PolylineBrushState

/** How far the pen must move before a calligraphy brush takes up its first direction, and every later one. */
const INITIAL_DISTANCE_THRESHOLD = 2
const DISTANCE_THRESHOLD = 0.2
/** Directions and widths follow the pen by this share of the difference. */
const FOLLOW = 0.4
const NO_LENGTH = 0.000001

export function initBrushState(shape: BrushShape): BrushState {
  switch (shape.type) {
    case 'ellipse':
      return {
        ...shape,
        inflate: 0,
        lastSlopeRadius: 0,
        lastSlopePoint: null,
        lastDirection: null,
        distanceThreshold: INITIAL_DISTANCE_THRESHOLD,
        pastInitialThreshold: false,
      }
    case 'polyline':
      return { ...shape, inflate: 0 }
    default:
      throw new UnexpectedError('Unreachable').withData(shape)
  }
}

const NARROW = 0.5
const WIDE = 1.5

/** A nib held by the right hand: wide on the way down and to the right, narrow across and upwards. */
function slopeRadiusOf(x: number, y: number) {
  const angle = Math.atan2(y, x)
  if (angle < 0 || angle > Math.PI - 0.001) return NARROW
  if (angle < Math.PI / 4) return mapRange(angle, 0, Math.PI / 4, NARROW, WIDE)
  if (angle < Math.PI / 2) return WIDE
  return mapRange(angle, Math.PI / 2, Math.PI, WIDE, NARROW)
}

export const slopeRadiusBetween = (from: Point, to: Point) => slopeRadiusOf(to.x - from.x, to.y - from.y)
const slopeRadiusOfDirection = ({ x, y }: Point) => (y <= 0 ? NARROW : slopeRadiusOf(x, y))

/** The factor of the brush's width at the end of a segment. */
export function getSlopeRadius(state: EllipseBrushState, _from: Point, to: Point): number {
  if (!state.isCalligraphy) return 1
  if (!state.lastSlopePoint) return NARROW
  if (state.forceSlopeRadius) return state.forceSlopeRadius
  if (pointDistance(to, state.lastSlopePoint) < state.distanceThreshold) return state.lastSlopeRadius
  const target = state.lastDirection
    ? slopeRadiusOfDirection(state.lastDirection)
    : slopeRadiusBetween(state.lastSlopePoint, to)
  state.lastSlopeRadius += (target - state.lastSlopeRadius) * FOLLOW
  state.lastSlopePoint = to
  state.distanceThreshold = DISTANCE_THRESHOLD
  state.pastInitialThreshold = true
  return state.lastSlopeRadius
}

/** The smoothed direction of the stroke; turning back doesn't change it. */
function updateBrushDirection(state: EllipseBrushState, from: Point, to: Point): Point | null {
  const origin = (state.isCalligraphy && state.lastSlopePoint) || from
  const x = to.x - origin.x
  const y = to.y - origin.y
  const length = Math.sqrt(x * x + y * y)
  const last = state.lastDirection
  if (length < NO_LENGTH) return last
  if (!last) {
    state.lastDirection = { x: x / length, y: y / length }
    return state.lastDirection
  }
  if (last.x * x + last.y * y <= 0) return last
  const blendedX = last.x + (x / length - last.x) * FOLLOW
  const blendedY = last.y + (y / length - last.y) * FOLLOW
  const blendedLength = Math.sqrt(blendedX * blendedX + blendedY * blendedY)
  if (blendedLength < NO_LENGTH) return last
  state.lastDirection = { x: blendedX / blendedLength, y: blendedY / blendedLength }
  return state.lastDirection
}

const radiusAt = (radius: number, inflate: number) => Math.max(0, radius + inflate)

/** Also begins the calligraphy of a stroke: the dot is its first point. */
export function ellipseBrushDot<Result>(
  state: EllipseBrushState,
  point: BrushPoint,
  callback: (radiusX: number, radiusY: number) => Result,
): Result {
  const factor = getSlopeRadius(state, point, point)
  const radius = point.radius ?? 1
  state.lastSlopeRadius = factor
  state.lastSlopePoint = point
  state.lastDirection = null
  return callback(
    radiusAt(radius * state.radiusX * factor, state.inflate),
    radiusAt(radius * state.radiusY, state.inflate),
  )
}

export type EllipseSweep<Result> = (
  start: Point,
  end: Point,
  startRadiusX: number,
  startRadiusY: number,
  endRadiusX: number,
  endRadiusY: number,
) => Result

export function sweepEllipseBrush<Result>(
  state: EllipseBrushState,
  from: BrushPoint,
  to: BrushPoint,
  callback: EllipseSweep<Result>,
): Result {
  const { radiusX, radiusY, inflate, lastDirection, lastSlopePoint, pastInitialThreshold } = state
  const previousFactor = state.forceSlopeRadius || state.lastSlopeRadius
  const turnsBack = lastDirection !== null && (to.x - from.x) * lastDirection.x + (to.y - from.y) * lastDirection.y < 0
  const start = turnsBack ? to : from
  const end = turnsBack ? from : to
  const direction = updateBrushDirection(state, start, end)
  const endFactor = getSlopeRadius(state, start, end)
  // Until its first direction is known, a calligraphy stroke is swept again from where that was taken up.
  const centre = lastSlopePoint && !pastInitialThreshold && state.pastInitialThreshold ? lastSlopePoint : start
  const continues =
    lastDirection !== null && direction !== null && lastDirection.x * direction.x + lastDirection.y * direction.y > 0
  const startFactor = state.isCalligraphy && continues ? previousFactor : endFactor
  const startRadius = start.radius ?? 1
  const endRadius = end.radius ?? 1
  return callback(
    centre,
    end,
    radiusAt(startRadius * radiusX * startFactor, inflate),
    radiusAt(startRadius * radiusY, inflate),
    radiusAt(endRadius * radiusX * endFactor, inflate),
    radiusAt(endRadius * radiusY, inflate),
  )
}

export const placeBrushShape = (state: PolylineBrushState, { x, y, radius = 1 }: BrushPoint): Point[] =>
  state.shape.map((corner) => ({ x: x + corner.x * radius, y: y + corner.y * radius }))

export const sweepPolylineBrush = <Result>(
  state: PolylineBrushState,
  from: BrushPoint,
  to: BrushPoint,
  callback: (hull: Point[]) => Result,
): Result => callback(convexHull([...placeBrushShape(state, from), ...placeBrushShape(state, to)]))
