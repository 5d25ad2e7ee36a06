// The curves of drawings as paths. PDF files know lines and cubic curves alone.

import { composeMatrices, IDENTITY_MATRIX, type Matrix2D, transformPoint } from '@/core/geometry/matrices'
import { type PathCommand, pathCommands, pointsToPath } from '@/core/geometry/path-commands'
import { addPoints, ORIGIN, type Point, pointDistance, scalePoint } from '@/core/geometry/points'

const { M, L, C, Z } = pathCommands
const TURN = 2 * Math.PI

export interface SpacePoint extends Point {
  readonly z: number
}

/** Where the drawing lies on a page, and where a unit of height leads to there: nowhere, seen from above */
export interface Sight {
  readonly matrix: Matrix2D
  readonly lift: Point
}

export const FROM_ABOVE: Sight = { matrix: IDENTITY_MATRIX, lift: ORIGIN }

export const seePlace = (place: SpacePoint, { matrix, lift }: Sight): Point =>
  addPoints(transformPoint(place, matrix), scalePoint(lift, place.z))

/**
 * Flat things lie in a plane of their own, which is told by the direction that looks at it: mirrored parts are seen from
 * behind. From there to where they are seen
 */
export function planeMatrix(direction: SpacePoint, elevation = 0, { matrix, lift } = FROM_ABOVE): Matrix2D {
  const long = Math.hypot(direction.x, direction.y, direction.z) || 1
  const isFlat = Math.hypot(direction.x, direction.y) < 1e-9 * long
  const [x, y, z] = isFlat
    ? [0, 0, direction.z < 0 ? -1 : 1]
    : [direction.x / long, direction.y / long, direction.z / long]
  const isNearlyFlat = Math.abs(x) < 1 / 64 && Math.abs(y) < 1 / 64
  const [ax, ay, az] = isNearlyFlat ? [z, 0, -x] : [-y, x, 0]
  const length = Math.hypot(ax, ay, az)
  const across = [ax / length, ay / length, az / length] as const
  const up = [y * across[2] - z * across[1], z * across[0] - x * across[2], x * across[1] - y * across[0]] as const
  const plane: Matrix2D = [across[0], across[1], up[0], up[1], x * elevation, y * elevation]
  const [a, b, c, d, e, f] = composeMatrices(plane, matrix)
  const [first, second, own] = [across[2], up[2], z * elevation]
  return [
    a + lift.x * first,
    b + lift.y * first,
    c + lift.x * second,
    d + lift.y * second,
    e + lift.x * own,
    f + lift.y * own,
  ]
}

/** From one angle to another, where `u` and `v` lead to what counts as 0 and as a quarter turn */
export function arcPath(centre: Point, u: Point, v: Point, from: number, to: number): PathCommand[] {
  const steps = Math.min(100, Math.max(1, Math.ceil(Math.abs(to - from) / (Math.PI / 2) - 1e-9)))
  const step = (to - from) / steps
  const handle = (4 / 3) * Math.tan(step / 4)
  const place = (x: number, y: number) => [centre.x + u.x * x + v.x * y, centre.y + u.y * x + v.y * y] as const
  const path: PathCommand[] = [M(...place(Math.cos(from), Math.sin(from)))]
  for (let index = 0; index < steps; index++) {
    const a = from + index * step
    const b = a + step
    path.push(
      C(
        ...place(Math.cos(a) - handle * Math.sin(a), Math.sin(a) + handle * Math.cos(a)),
        ...place(Math.cos(b) + handle * Math.sin(b), Math.sin(b) - handle * Math.cos(b)),
        ...place(Math.cos(b), Math.sin(b)),
      ),
    )
  }
  return path
}

/** Angles run counter-clockwise; the same one twice is all the way round. */
export const endAfter = (from: number, to: number) => (to <= from ? to + TURN * Math.ceil((from - to) / TURN || 1) : to)

export function circleArc(centre: Point, radius: number, from = 0, to = TURN): PathCommand[] {
  const path = arcPath(centre, { x: radius, y: 0 }, { x: 0, y: radius }, from, endAfter(from, to))
  return from === 0 && to === TURN ? [...path, Z()] : path
}

export interface Vertex extends Point {
  /** Of the way to the next one: the tangent of a quarter of its angle */
  readonly bulge: number
}

/** What follows the first vertex */
function bulgedLine(from: Vertex, to: Point): PathCommand[] {
  const { bulge } = from
  if (!bulge || !Number.isFinite(bulge)) return [L(to.x, to.y)]
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const side = (1 / bulge - bulge) / 4
  const centre = { x: (from.x + to.x) / 2 - dy * side, y: (from.y + to.y) / 2 + dx * side }
  const radius = Math.hypot(from.x - centre.x, from.y - centre.y)
  const angle = Math.atan2(from.y - centre.y, from.x - centre.x)
  return arcPath(centre, { x: radius, y: 0 }, { x: 0, y: radius }, angle, angle + 4 * Math.atan(bulge)).slice(1)
}

export function vertexPath(vertices: readonly Vertex[], isClosed = false): PathCommand[] {
  const [first] = vertices
  if (!first) return []
  const path: PathCommand[] = [M(first.x, first.y)]
  for (const [index, vertex] of vertices.entries()) {
    const next = vertices[index + 1]
    if (next) path.push(...bulgedLine(vertex, next))
    else if (isClosed && vertex.bulge) path.push(...bulgedLine(vertex, first))
  }
  if (isClosed) path.push(Z())
  return path
}

/** How fast a curve runs along one axis at each of its points, so that it bends evenly there, and not at all at its ends */
function findSlopes(values: readonly number[], steps: readonly number[]): number[] {
  const last = values.length - 1
  const rise = (index: number) => ((values[index + 1] ?? 0) - (values[index] ?? 0)) / (steps[index] ?? 1)
  const over = (index: number) => 1 / (steps[index] ?? 1)
  // Each row ties a slope to its neighbours. From the first one on, the one before is put in.
  const rows: { next: number; sum: number }[] = []
  for (let index = 0; index <= last; index++) {
    const [before, after] = [index > 0 ? over(index - 1) : 0, index < last ? over(index) : 0]
    const sum = 3 * ((index > 0 ? rise(index - 1) * before : 0) + (index < last ? rise(index) * after : 0))
    const known = rows[index - 1] ?? { next: 0, sum: 0 }
    const own = 2 * (before + after) - before * known.next
    rows.push({ next: after / own, sum: (sum - before * known.sum) / own })
  }
  const slopes: number[] = []
  for (const { next, sum } of rows.toReversed()) slopes.push(sum - next * (slopes.at(-1) ?? 0))
  return slopes.reverse()
}

/** Through all points, as smooth as a bent ruler */
export function smoothPath(given: readonly Point[]): PathCommand[] {
  const points = given.filter((point, index) => index === 0 || pointDistance(point, given[index - 1] ?? point) > 0)
  const steps = points.slice(1).map((point, index) => pointDistance(point, points[index] ?? point))
  const slopes = [points.map(({ x }) => x), points.map(({ y }) => y)].map((values) => findSlopes(values, steps))
  const slopeAt = (index: number): Point => ({ x: slopes[0]?.[index] ?? 0, y: slopes[1]?.[index] ?? 0 })
  return points.map((point, index) => {
    const from = points[index - 1]
    if (!from) return M(point.x, point.y)
    const third = (steps[index - 1] ?? 0) / 3
    const [start, end] = [slopeAt(index - 1), slopeAt(index)]
    return C(
      from.x + start.x * third,
      from.y + start.y * third,
      point.x - end.x * third,
      point.y - end.y * third,
      point.x,
      point.y,
    )
  })
}

export interface SplineCurve {
  readonly degree: number
  readonly knots: readonly number[]
  readonly controlPoints: readonly Point[]
  /** Empty where all are alike */
  readonly weights: readonly number[]
  readonly fitPoints: readonly Point[]
  /** By its knots, where only a part of it is drawn */
  readonly range?: readonly [from: number, to: number] | undefined
}

/** Where other than plain cubic splines are cut before each piece becomes a curve */
const PIECES = 4
const MOST_DEGREE = 20

export function splinePath({ degree, knots, controlPoints, weights, fitPoints, range }: SplineCurve): PathCommand[] {
  const [from, to] = range ?? [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY]
  const isSound = degree >= 1 && degree <= MOST_DEGREE && controlPoints.length > degree
  if (!isSound || knots.length < controlPoints.length + degree + 1) {
    return fitPoints.length > 1 ? smoothPath(fitPoints) : pointsToPath(controlPoints)
  }
  /** The blossom: a point of the curve where all values are the same, and a control point of a piece of it elsewhere */
  function blossom(span: number, values: readonly number[]): Point {
    let points = Array.from({ length: degree + 1 }, (_, index) => {
      const at = span - degree + index
      const { x, y } = controlPoints[at] ?? { x: 0, y: 0 }
      const weight = weights[at] || 1
      return [x * weight, y * weight, weight] as const
    })
    for (const [step, value] of values.entries()) {
      points = points.slice(1).map(([x, y, weight], index) => {
        const low = knots[span - degree + step + 1 + index] ?? 0
        const high = knots[span + 1 + index] ?? 0
        const share = high === low ? 0 : (value - low) / (high - low)
        const [x0, y0, weight0] = points[index] ?? [0, 0, 1]
        const mix = (a: number, b: number) => (1 - share) * a + share * b
        return [mix(x0, x), mix(y0, y), mix(weight0, weight)] as const
      })
    }
    const [x, y, weight] = points[0] ?? [0, 0, 1]
    return { x: x / weight, y: y / weight }
  }

  const isPlain = degree === 3 && weights.every((weight) => weight === weights[0])
  const path: PathCommand[] = []
  for (let span = degree; span < controlPoints.length; span++) {
    const [a, b] = [Math.max(knots[span] ?? 0, from), Math.min(knots[span + 1] ?? 0, to)]
    if (!(b > a)) continue
    const pointAt = (value: number) => blossom(span, Array(degree).fill(value))
    if (path.length === 0) path.push(pathCommands.MVec2(pointAt(a)))
    if (degree === 1) path.push(pathCommands.LVec2(pointAt(b)))
    else if (isPlain) {
      const [first, second, end] = [blossom(span, [a, a, b]), blossom(span, [a, b, b]), blossom(span, [b, b, b])]
      path.push(C(first.x, first.y, second.x, second.y, end.x, end.y))
    } else {
      const piece = (b - a) / PIECES
      const near = piece * 1e-4
      const slope = (value: number) => {
        const [before, after] = [pointAt(value - near), pointAt(value + near)]
        return { x: (after.x - before.x) / (2 * near), y: (after.y - before.y) / (2 * near) }
      }
      for (let index = 0; index < PIECES; index++) {
        const [start, end] = [a + index * piece, a + (index + 1) * piece]
        const [p, q, u, v] = [pointAt(start), pointAt(end), slope(start), slope(end)]
        const third = piece / 3
        path.push(C(p.x + u.x * third, p.y + u.y * third, q.x - v.x * third, q.y - v.y * third, q.x, q.y))
      }
    }
  }
  return path
}
