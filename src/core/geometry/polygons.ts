import { UnexpectedError } from '@/core/errors'
import { composeMatrices, IDENTITY_MATRIX, type Matrix2D, transformPointsMut, transformXY } from './matrices'
import { type CubicCommand, type Path, type PathCommand, pathCommands } from './path-commands'
import { cross, type MutablePoint, makePoint, ORIGIN, type Point, pointsNearlyEqual, subtractPoints } from './points'
import {
  boundsOfPoints,
  type EdgeRect,
  extendRectToPointsMut,
  rectCorners,
  squareAroundPoint,
  ZERO_RECT,
} from './rectangles'
import { segmentsIntersect } from './segments'

/** Whole ten-thousandths of a point: exact to clip, and fine enough to draw. */
export type FixedPoint = Point<'fixed'>
/** Implicitly closed: the last point connects to the first. */
export type Ring = FixedPoint[]
export type Polygons = Ring[]

type ReadonlyPolygons = readonly (readonly FixedPoint[])[]

export const FIXED_POINT_SCALE = 10000
const TO_FIXED_POINT_MATRIX: Matrix2D<string, 'fixed'> = [FIXED_POINT_SCALE, 0, 0, FIXED_POINT_SCALE, 0, 0]
const FROM_FIXED_POINT_MATRIX: Matrix2D<'fixed', string> = [1 / FIXED_POINT_SCALE, 0, 0, 1 / FIXED_POINT_SCALE, 0, 0]

export const toFixedPoint = (value: number) => Math.round(value * FIXED_POINT_SCALE)
export const fromFixedPoint = (value: number) => value / FIXED_POINT_SCALE

export const toFixedPointPoint = ({ x, y }: Point): FixedPoint => ({ x: toFixedPoint(x), y: toFixedPoint(y) })
function toFixedPointPointMut(p: MutablePoint): FixedPoint {
  p.x = toFixedPoint(p.x)
  p.y = toFixedPoint(p.y)
  return p
}
export const toFixedPointPoints = (points: readonly Point[]): Ring => points.map(toFixedPointPoint)
export function toFixedPointPointsMut(points: MutablePoint[]): Ring {
  for (const p of points) toFixedPointPointMut(p)
  return points
}

export const pointsToFixedPolygons = (points: readonly Point[]): Polygons => [toFixedPointPoints(points)]
export const rectToFixedPolygons = (rect: EdgeRect): Polygons => pointsToFixedPolygons(rectCorners(rect))
export const squareToFixedPolygons = (p: Point, size: number) => rectToFixedPolygons(squareAroundPoint(p, size))

/** In points. */
export function fixedPolygonsBounds(polygons: ReadonlyPolygons): EdgeRect {
  if (!polygons[0]?.length) return ZERO_RECT
  const bounds = boundsOfPoints(polygons[0])
  for (const ring of polygons) extendRectToPointsMut(bounds, ring)
  return {
    left: fromFixedPoint(bounds.left),
    top: fromFixedPoint(bounds.top),
    right: fromFixedPoint(bounds.right),
    bottom: fromFixedPoint(bounds.bottom),
  }
}

/** The matrix is one of points, not of fixed point. The results stay fractional. */
export function transformFixedPolygonsMut<P extends ReadonlyPolygons>(polygons: P, m: Matrix2D): P {
  const matrix = composeMatrices(FROM_FIXED_POINT_MATRIX, m, TO_FIXED_POINT_MATRIX)
  for (const ring of polygons) transformPointsMut(ring, matrix)
  return polygons
}

export function polygonsToPath(
  polygons: ReadonlyPolygons,
  m: Matrix2D = IDENTITY_MATRIX,
  closed = false,
): PathCommand[] {
  const matrix = composeMatrices(FROM_FIXED_POINT_MATRIX, m)
  const path: PathCommand[] = []
  for (const ring of polygons) {
    for (const [index, { x, y }] of ring.entries()) {
      const p = transformXY(x, y, matrix)
      path.push(pathCommands.roundMut(index === 0 ? pathCommands.MVec2(p) : pathCommands.LVec2(p)))
    }
    if (closed && ring.length > 0) path.push(pathCommands.Z())
  }
  return path
}

type Curve = Omit<CubicCommand, 'type'>

/**
 * Writes the points of a curve into the list from a position on, the first repeating the previous point: the list
 * grows once, not point by point.
 */
export function sampleCubic<L extends Point[]>(
  out: L,
  curve: Curve,
  offset = 1,
  segments = 15,
  includeEnd = true,
  previous: Point | undefined = out[offset - 1],
): L {
  if (!previous) throw new UnexpectedError('fillCurve nullish prev')
  const { x: x0, y: y0 } = previous
  const count = includeEnd ? segments + 1 : segments
  if (out.length < offset + count) out.length = offset + count
  for (let i = 0; i < count; i++) {
    const t = i / segments
    const u = 1 - t
    const a = u * u * u
    const b = 3 * t * u * u
    const c = 3 * t * t * u
    const d = t * t * t
    out[offset + i] = {
      x: a * x0 + b * curve.x1 + c * curve.x2 + d * curve.x,
      y: a * y0 + b * curve.y1 + c * curve.y2 + d * curve.y,
    }
  }
  return out
}

export function sampleEllipseArc<L extends Point[]>(
  out: L,
  centre: Point,
  rx: number,
  ry: number,
  start: number,
  step: number,
  count: number,
  offset = 0,
): L {
  for (let i = 0; i < count; i++) {
    const angle = start + i * step
    out[offset + i] = { x: centre.x + Math.cos(angle) * rx, y: centre.y + Math.sin(angle) * ry }
  }
  return out
}

const toFixedCurve = (curve: Curve): Curve => ({
  x1: toFixedPoint(curve.x1),
  y1: toFixedPoint(curve.y1),
  x2: toFixedPoint(curve.x2),
  y2: toFixedPoint(curve.y2),
  x: toFixedPoint(curve.x),
  y: toFixedPoint(curve.y),
})

/** Only cubic curves are flattened: of quadratic ones and arcs the end point counts. */
export function pathToPolygons(path: Path): Polygons {
  const polygons: Polygons = []
  let ring: Ring | undefined
  for (const command of path) {
    if (command.type === 'M') {
      ring = [toFixedPointPoint(command)]
      polygons.push(ring)
    } else if (!ring) {
      throw new UnexpectedError('Invalid path, not starting with M')
    } else if (command.type === 'C') {
      sampleCubic(ring, toFixedCurve(command), ring.length)
    } else if (command.type !== 'Z') {
      ring.push(toFixedPointPoint(command))
    }
  }
  return polygons
}

/** In the path's own units, all subpaths in one list. */
export function pathToPoints(path: Path): Point[] {
  const points: Point[] = []
  for (const command of path) {
    if (command.type === 'C') sampleCubic(points, command, points.length)
    if (command.type !== 'Z') points.push(command)
  }
  return points
}

const isPolygon = (points: readonly Point[]) => points.length >= 3

/** Positive where the ring runs against the turn from x to y. */
export function polygonArea(ring: readonly Point[]) {
  if (!isPolygon(ring)) return 0
  let sum = 0
  let previous = ring.at(-1) ?? ORIGIN
  for (const current of ring) {
    sum += (previous.x + current.x) * (previous.y - current.y)
    previous = current
  }
  return sum / 2
}
export const hasPositiveArea = (ring: readonly Point[]) => polygonArea(ring) > 0
export const absPolygonArea = (ring: readonly Point[]) => Math.abs(polygonArea(ring))

export function ensurePositiveArea<P extends Point>(ring: readonly P[]): readonly P[] {
  const [first, ...others] = ring
  return first === undefined || hasPositiveArea(ring) ? ring : [first, ...others.reverse()]
}

export function isSelfIntersecting(ring: readonly Point[], closed = true) {
  if (!isPolygon(ring)) return false
  const points = closed ? [...ring.slice(-1), ...ring] : ring
  const edges = points.length - 1
  for (let i = 2; i < edges; i++) {
    // A closed ring's last edge meets its first one in their shared vertex.
    for (let j = closed && i === edges - 1 ? 1 : 0; j < i - 1; j++) {
      const [a, b, c, d] = [points[j], points[j + 1], points[i], points[i + 1]]
      if (a && b && c && d && segmentsIntersect(a, b, c, d)) return true
    }
  }
  return false
}

function pointInRing({ x, y }: Point, ring: readonly Point[]) {
  let inside = false
  let j = ring.at(-1)
  for (const i of ring) {
    if (j && i.y > y !== j.y > y && x < ((j.x - i.x) * (y - i.y)) / (j.y - i.y) + i.x) inside = !inside
    j = i
  }
  return inside
}

/** A point inside a hole is outside. */
export function pointInPolygons(polygons: readonly (readonly Point[])[], p: Point) {
  let inside = false
  for (const ring of polygons) if (pointInRing(p, ring)) inside = !inside
  return inside
}

function anyEdgesIntersect(a: readonly Point[], b: readonly Point[]) {
  const bounds = boundsOfPoints(b)
  let previousA = a.at(-1)
  for (const currentA of a) {
    const from = previousA ?? currentA
    previousA = currentA
    if (from.x < bounds.left && currentA.x < bounds.left) continue
    if (from.x > bounds.right && currentA.x > bounds.right) continue
    if (from.y < bounds.top && currentA.y < bounds.top) continue
    if (from.y > bounds.bottom && currentA.y > bounds.bottom) continue
    let previousB = b.at(-1)
    for (const currentB of b) {
      if (previousB && segmentsIntersect(from, currentA, previousB, currentB)) return true
      previousB = currentB
    }
  }
  return false
}

const anyStartInside = (a: readonly (readonly Point[])[], b: readonly (readonly Point[])[]) =>
  a.some(([start]) => start && pointInPolygons(b, start))

/** Touching counts. */
export function polygonsOverlap(a: readonly (readonly Point[])[], b: readonly (readonly Point[])[]) {
  if (!a[0]?.length || !b[0]?.length) return false
  return (
    a.some((ringA) => b.some((ringB) => anyEdgesIntersect(ringA, ringB))) ||
    anyStartInside(a, b) ||
    anyStartInside(b, a)
  )
}

/** Sorts the given list. The hull starts at its leftmost point and drops collinear ones. */
export function convexHull<P extends Point>(points: P[]): P[] {
  points.sort((a, b) => a.x - b.x || a.y - b.y)
  const hull: P[] = []
  const add = (point: P, minimum: number) => {
    while (hull.length >= minimum) {
      const [a, b] = [hull[hull.length - 2], hull[hull.length - 1]]
      if (!a || !b || cross(subtractPoints(b, a), subtractPoints(point, b)) > 0) break
      hull.pop()
    }
    hull.push(point)
  }
  for (const point of points) add(point, 2)
  const lower = hull.length
  for (let i = points.length - 2; i >= 0; i--) {
    const point = points[i]
    if (point) add(point, lower + 1)
  }
  hull.pop()
  return hull
}

/** True for no rings: nothing that could be outlined. */
export const allRingsDegenerate = (polygons: ReadonlyPolygons) =>
  polygons.every((ring) =>
    ring.every((p, i) => pointsNearlyEqual(p, ring[(i + 1) % ring.length] ?? makePoint(p.x, p.y))),
  )
