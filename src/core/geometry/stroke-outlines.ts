import { SQRT2 } from '@/core/values/numbers'
import { angleAtVertex } from './angles'
import { clipperInflate, clipperUnion, clipperXor, EndType, JoinType } from './clipper'
import type { Path } from './path-commands'
import { addPoints, cross, makePoint, type Point, squaredDistance, subtractPoints } from './points'
import { allRingsDegenerate, type FixedPoint, type Polygons, pathToPolygons, type Ring, toFixedPoint } from './polygons'
import { lineIntersection } from './segments'

// All widths are half widths: the distance of the outline from the line's middle.

/** From the middle of the line to its edge, on the side where y grows when x shrinks. */
function edgeOffset(a: FixedPoint, b: FixedPoint, w: number): FixedPoint {
  const dx = b.x - a.x
  const dy = b.y - a.y
  const length = Math.sqrt(dx * dx + dy * dy)
  if (length === 0) return makePoint(0, 0)
  return makePoint(Math.round((w * dy) / length), Math.round((-w * dx) / length))
}

export function segmentQuad(a: FixedPoint, b: FixedPoint, w: number): Ring {
  const o = edgeOffset(a, b, w)
  return [addPoints(a, o), addPoints(b, o), subtractPoints(b, o), subtractPoints(a, o)]
}

/** How far the tip of a miter at b lies from it, in half widths. */
const miterRatio = (b: Point, a: Point, c: Point) => 1 / Math.sin(angleAtVertex(b, a, c) / 2)

/** The crossing of the line through p and q with the line through r and s. */
function crossing(p: FixedPoint, q: FixedPoint, r: FixedPoint, s: FixedPoint): FixedPoint {
  const point = lineIntersection(p, q, r, s) ?? q
  return makePoint(Math.round(point.x), Math.round(point.y))
}

/**
 * The polygon of the segment a–b with its join towards c. Names: the edges of the first segment run from `a1` to `b1`
 * and from `a2` to `b2`, those of the second from `b3` to `c1` and from `b4` to `c2`.
 *
 *     a1 ────── b1 ╲ tip            The miter's tip is where the two outer edges cross. Short segments need care: the
 *     a ──────── b   b3             inner edges may cross beyond the end of the first or of the second segment, where
 *     a2 ──── b2 ╱ │ │              the polygon must stop.
 *              b4  c  c1
 */
export function miterJoin(a: FixedPoint, b: FixedPoint, c: FixedPoint, w: number, limit: number): Ring {
  const first = edgeOffset(a, b, w)
  const second = edgeOffset(b, c, w)
  const a1 = addPoints(a, first)
  const b1 = addPoints(b, first)
  const a2 = subtractPoints(a, first)
  const b2 = subtractPoints(b, first)
  const b3 = addPoints(b, second)
  const c1 = addPoints(c, second)
  const b4 = subtractPoints(b, second)
  const c2 = subtractPoints(c, second)

  const turn = cross(subtractPoints(b, a), subtractPoints(c, b))
  if (Math.abs(turn) < 0.001) return [a1, b1, b3, b2, a2]
  const ratio = miterRatio(b, a, c)
  const tooSharp = !Number.isFinite(ratio) || Math.abs(ratio) > limit
  const across = () => crossing(b1, b2, c1, c2)

  if (turn > 0) {
    if (tooSharp) return [a1, b1, b3, b2, a2]
    const tip = crossing(a1, b1, b3, c1)
    const stop = across()
    if (squaredDistance(b1, b2) >= squaredDistance(b1, stop)) return [a1, tip, c1, stop, b2, a2]
    const outer = crossing(b2, a2, b3, c1)
    if (squaredDistance(tip, outer) <= squaredDistance(tip, c1)) return [a1, tip, outer, a2]
    return [a1, tip, c1, crossing(b2, a2, c2, b4), a2]
  }
  if (tooSharp) return [a1, b1, b4, b2, a2]
  const tip = crossing(b2, a2, c2, b4)
  const stop = across()
  if (squaredDistance(b1, b2) >= squaredDistance(b2, stop)) return [a1, b1, stop, c2, tip, a2]
  const outer = crossing(a1, b1, c2, b4)
  if (squaredDistance(outer, tip) <= squaredDistance(tip, c2)) return [a1, outer, tip, a2]
  return [a1, crossing(a1, b1, b3, c1), c2, tip, a2]
}

/** The line in fixed point, its half width in points. */
export function strokePolyline(points: readonly FixedPoint[], halfWidth: number, miterLimit = SQRT2): Polygons {
  const w = toFixedPoint(halfWidth)
  const polygons: Polygons = []
  for (let i = 1; i < points.length; i++) {
    const [a, b, c] = [points[i - 1], points[i], points[i + 1]]
    if (a && b) polygons.push(c ? miterJoin(a, b, c, w, miterLimit) : segmentQuad(a, b, w))
  }
  return polygons.length < 2 ? polygons : clipperUnion(polygons)
}

export function strokePolylines(
  polylines: readonly (readonly FixedPoint[])[],
  halfWidth: number,
  miterLimit = 4,
): Polygons {
  const polygons = polylines.flatMap((points) => strokePolyline(points, halfWidth, miterLimit))
  return polygons.length < 2 ? polygons : clipperUnion(polygons)
}

/**
 * The area of a closed path grown by the offset; with an inner offset, the band between the two. A path of a single
 * line or curve is stroked.
 */
export function strokeOutline(path: Path, offset: number, innerOffset = 0, miterLimit = 2): Polygons {
  const rings = pathToPolygons(path)
  if (path.length === 2) return strokePolylines(rings, offset)
  if (allRingsDegenerate(rings)) return []
  const grow = toFixedPoint(offset)
  const growInner = toFixedPoint(innerOffset)
  const outer = grow === 0 ? rings : clipperInflate(rings, grow, JoinType.Miter, EndType.Polygon, miterLimit)
  return growInner === 0 ? outer : clipperXor(outer, clipperInflate(rings, growInner))
}
