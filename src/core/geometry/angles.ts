import { positiveModulo } from '@/core/values/numbers'
import { type MutablePoint, makePoint, ORIGIN, type Point, pointDistance } from './points'

declare const unit: unique symbol

/** Angles know their unit, so that degrees can't be given where radians are asked for; plain numbers fit all. */
export type Radians = number & { readonly [unit]?: 'radians' }
export type Degrees = number & { readonly [unit]?: 'degrees' }
export type QuarterTurns = number & { readonly [unit]?: 'quarter turns' }

const FULL_TURN = 2 * Math.PI
export const QUARTER_TURN_RADIANS = Math.PI / 2

export const normalizeRadians = (a: Radians): Radians => positiveModulo(a, FULL_TURN)
export const normalizeDegrees = (a: Degrees): Degrees => positiveModulo(a, 360)
export const normalizeQuarterTurns = (n: QuarterTurns): QuarterTurns => positiveModulo(n, 4)

export const radiansToDegrees = (a: Radians): Degrees => (a / Math.PI) * 180
export const degreesToRadians = (d: Degrees): Radians => (d / 180) * Math.PI
export const radiansToNormalizedDegrees = (a: Radians): Degrees => normalizeDegrees(radiansToDegrees(a))

export const quarterTurnsToRadians = (n: QuarterTurns): Radians => n * QUARTER_TURN_RADIANS

export function quarterTurnsToDegrees(n: QuarterTurns): Degrees {
  if (n === 0) return 0
  if (n === 1) return 90
  return n === 2 ? 180 : 270
}

export function degreesToQuarterTurns(d: Degrees): QuarterTurns {
  if (d === 0) return 0
  if (d === 90) return 1
  return d === 180 ? 2 : 3
}

export const radiansToQuarterTurns = (a: Radians): QuarterTurns =>
  positiveModulo(Math.trunc(a / QUARTER_TURN_RADIANS) | 0, 4)

/** Halves upwards. */
export const roundToStep = (value: number, step: number) => Math.round(value / step) * step

/** The smaller angle between two directions, 0 to π. */
export const angleDistance = (a: Radians, b: Radians): Radians =>
  Math.abs(positiveModulo(b - a + Math.PI, FULL_TURN) - Math.PI)

/** The direction from a to b. */
export const angleBetween = <S extends string>(a: Point<S>, b: Point<NoInfer<S>>): Radians =>
  Math.atan2(b.y - a.y, b.x - a.x)
export const vectorAngle = (v: Point): Radians => Math.atan2(v.y, v.x)

/** The angle at the vertex between the directions to a and to b, 0 to π. */
export const angleAtVertex = <S extends string>(
  vertex: Point<S>,
  a: Point<NoInfer<S>>,
  b: Point<NoInfer<S>>,
): Radians =>
  Math.acos(
    ((vertex.x - b.x) * (vertex.x - a.x) + (vertex.y - b.y) * (vertex.y - a.y)) /
      (pointDistance(vertex, b) * pointDistance(vertex, a)),
  )

function rotatePointMut<P extends MutablePoint>(p: P, radians: Radians, centre: Point = ORIGIN): P {
  const cos = Math.cos(radians)
  const sin = Math.sin(radians)
  const dx = p.x - centre.x
  const dy = p.y - centre.y
  p.x = cos * dx - sin * dy + centre.x
  p.y = sin * dx + cos * dy + centre.y
  return p
}
export const rotatePoint = <S extends string>(
  p: Point<S>,
  radians: Radians,
  centre: Point<NoInfer<S>> = ORIGIN,
): Point<S> => rotatePointMut(makePoint(p.x, p.y), radians, centre)

/** Turns p about the pivot until its direction is a multiple of the step; without a step, until it lies level. */
export function snapAngleAroundPivot<S extends string>(
  p: Point<S>,
  pivot: Point<NoInfer<S>>,
  step?: Radians,
): Point<S> {
  const angle = angleBetween(p, pivot)
  return rotatePoint(p, step ? roundToStep(angle, step) - angle : -angle, pivot)
}
