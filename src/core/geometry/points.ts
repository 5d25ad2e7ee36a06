import { roundTo } from '@/core/values/numbers'

declare const space: unique symbol

/**
 * A point of a named space. Points of different spaces don't fit each other; a point without a named space, such as
 * `{ x, y }`, fits everywhere. The member under `space` never exists: its type alone tells the spaces apart.
 */
export interface Point<Space extends string = string> {
  readonly x: number
  readonly y: number
  [space]?(from: Space): void
}

/** PDF points on the page before it is turned for display, y growing upwards. */
export type PagePoint = Point<'page'>
/** Pixels from the top left corner of the viewport. */
export type ViewPoint = Point<'view'>
/** Pixels from the top left corner of the window, as events give them. */
export type ClientPoint = Point<'client'>

export interface MutablePoint {
  x: number
  y: number
}

export const ORIGIN: Point = Object.freeze({ x: 0, y: 0 })
export const UNIT_X: Point = Object.freeze({ x: 1, y: 0 })
export const UNIT_Y: Point = Object.freeze({ x: 0, y: 1 })
export const NEGATIVE_UNIT_Y: Point = Object.freeze({ x: 0, y: -1 })

export const makePoint = (x: number, y: number): MutablePoint => ({ x, y })

export const copyPoint = <S extends string>(p: Point<S>): Point<S> => ({ x: p.x, y: p.y })

function setXY<P extends MutablePoint>(p: P, x: number, y: number): P {
  p.x = x
  p.y = y
  return p
}

const setPointMut = <P extends MutablePoint>(target: P, source: Point) => setXY(target, source.x, source.y)

export const offsetPoint = <S extends string>(p: Point<S>, dx: number, dy: number): Point<S> => ({
  x: p.x + dx,
  y: p.y + dy,
})

export const addPoints = <S extends string>(a: Point<S>, b: Point<NoInfer<S>>): Point<S> => ({
  x: a.x + b.x,
  y: a.y + b.y,
})

export const subtractPoints = <S extends string>(a: Point<S>, b: Point<NoInfer<S>>): Point<S> => ({
  x: a.x - b.x,
  y: a.y - b.y,
})

export const scalePoint = <S extends string>(p: Point<S>, k: number): Point<S> => ({ x: p.x * k, y: p.y * k })
const dividePointMut = <P extends MutablePoint>(p: P, k: number) => setXY(p, p.x / k, p.y / k)

export const midpoint = <S extends string>(a: Point<S>, b: Point<NoInfer<S>>): Point<S> => ({
  x: (a.x + b.x) / 2,
  y: (a.y + b.y) / 2,
})

export const cross = (a: Point, b: Point) => a.x * b.y - a.y * b.x
export const dot = (a: Point, b: Point) => a.x * b.x + a.y * b.y
export const vectorLength = (v: Point) => Math.sqrt(v.x * v.x + v.y * v.y)

export const perpendicular = <S extends string>(v: Point<S>): Point<S> => ({ x: -v.y, y: v.x })

/** A vector without length has no direction and takes the fallback's. */
const normalizeVectorMut = <P extends MutablePoint>(v: P, fallback: Point = UNIT_X) => {
  const length = vectorLength(v)
  return length === 0 ? setPointMut(v, fallback) : dividePointMut(v, length)
}
export const normalizeVector = <S extends string>(v: Point<S>, fallback: Point = UNIT_X): Point<S> =>
  normalizeVectorMut(makePoint(v.x, v.y), fallback)

export const squaredDistance = <S extends string>(a: Point<S>, b: Point<NoInfer<S>>) =>
  (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y)
export const pointDistance = <S extends string>(a: Point<S>, b: Point<NoInfer<S>>) => Math.sqrt(squaredDistance(a, b))

/** On the line through a and b, at that distance from a on the side away from b. */
export function pointBeyond<S extends string>(a: Point<S>, b: Point<NoInfer<S>>, distance: number): Point<S> {
  if (distance === 0) return a
  const length = pointDistance(a, b)
  if (length === 0) return offsetPoint(a, -distance, 0)
  return offsetPoint(a, ((a.x - b.x) / length) * distance, ((a.y - b.y) / length) * distance)
}

function keepGap(value: number, other: number, min: number) {
  if (Math.abs(value - other) >= min) return value
  return value < other ? other - min : other + min
}

/** Moves p away from the other point where they are closer than the minimum along an axis. */
export const enforceMinimumGap = <P extends Point>(p: P, other: Point, minX = 0.1, minY = minX): P => ({
  ...p,
  x: keepGap(p.x, other.x, minX),
  y: keepGap(p.y, other.y, minY),
})

export const isFinitePoint = (p: Point) => Number.isFinite(p.x) && Number.isFinite(p.y)

export const pointsEqual = <S extends string>(a: Point<S>, b: Point<NoInfer<S>>) => a.x === b.x && a.y === b.y

export const pointsNearlyEqual = <S extends string>(a: Point<S>, b: Point<NoInfer<S>>, tolerance = 1e-5) =>
  Math.abs(a.x - b.x) < tolerance && Math.abs(a.y - b.y) < tolerance

export const roundPoint = <S extends string>(p: Point<S>, factor = 100): Point<S> => ({
  x: roundTo(p.x, factor),
  y: roundTo(p.y, factor),
})

export const roundPoints = <S extends string>(points: readonly Point<S>[], factor = 100): Point<S>[] =>
  points.map((p) => roundPoint(p, factor))

/** The list must not be empty; `centroid` takes any list. */
export function averagePoint<S extends string>(points: readonly Point<S>[]): Point<S> {
  let x = 0
  let y = 0
  for (const p of points) {
    x += p.x
    y += p.y
  }
  return { x: x / points.length, y: y / points.length }
}

export const centroid = <S extends string>(points: readonly Point<S>[]): Point<S> =>
  points.length === 0 ? ORIGIN : averagePoint(points)
