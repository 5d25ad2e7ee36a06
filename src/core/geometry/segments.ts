/*
 * Finds where segments and lines meet and which point of a segment lies nearest to another point.
 * Positions along a segment are expressed as a parameter, 0 at its start and 1 at its end, from
 * which the point is interpolated. The variants differ in their treatment of limits: line
 * functions accept parameters beyond the ends, segment functions reject them. Parallel directions
 * are recognised by a cross product of exactly 0, without a tolerance.
 */
import { type Point, squaredDistance } from './points'

export type Segment<S extends string = string> = readonly [Point<S>, Point<S>]

/**
 * The sign of the cross product tells on which side of p→a the point `b` lies; 0 means all three
 * are in line.
 */
const hasPositiveTurn = (p: Point, a: Point, b: Point) => (a.x - p.x) * (b.y - p.y) - (a.y - p.y) * (b.x - p.x) > 0

/** A touching or collinear end counts as lying on the non-positive side. */
export const segmentsCross = <S extends string>([a, b]: Segment<S>, [c, d]: Segment<NoInfer<S>>) =>
  hasPositiveTurn(a, c, d) !== hasPositiveTurn(b, c, d) && hasPositiveTurn(a, b, c) !== hasPositiveTurn(a, b, d)

/** Where along a→b the lines through a, b and c, d cross; nothing for parallel lines. */
function lineIntersectionParameter(a: Point, b: Point, c: Point, d: Point): number | undefined {
  // Also 0 when either pair of points coincides, since such a pair has no direction.
  const denominator = (d.y - c.y) * (b.x - a.x) - (d.x - c.x) * (b.y - a.y)
  if (denominator === 0) return undefined
  return ((d.x - c.x) * (a.y - c.y) - (d.y - c.y) * (a.x - c.x)) / denominator
}

/** The same, but only where both segments hold the crossing. */
export function segmentIntersectionParameter(a: Point, b: Point, c: Point, d: Point): number | undefined {
  const denominator = (d.y - c.y) * (b.x - a.x) - (d.x - c.x) * (b.y - a.y)
  if (denominator === 0) return undefined
  const t = ((d.x - c.x) * (a.y - c.y) - (d.y - c.y) * (a.x - c.x)) / denominator
  // The place along c→d, needed only for the range check. For (0,0)→(10,0) and (4,-5)→(4,5) the
  // denominator is 100, `t` is 0.4 and this is 0.5, so they cross at (4,0).
  const u = ((b.x - a.x) * (a.y - c.y) - (b.y - a.y) * (a.x - c.x)) / denominator
  return t >= 0 && t <= 1 && u >= 0 && u <= 1 ? t : undefined
}

export function lineIntersection<S extends string>(
  a: Point<S>,
  b: Point<NoInfer<S>>,
  c: Point<NoInfer<S>>,
  d: Point<NoInfer<S>>,
): Point<S> | undefined {
  const t = lineIntersectionParameter(a, b, c, d)
  // Compared with undefined because 0 is a valid result, the crossing at `a`.
  return t === undefined ? undefined : { x: a.x + t * (b.x - a.x), y: a.y + t * (b.y - a.y) }
}

/** End points count; parallel segments never intersect, even where they overlap. */
export function segmentsIntersect(a: Point, b: Point, c: Point, d: Point) {
  const abX = b.x - a.x
  const abY = b.y - a.y
  const cdX = d.x - c.x
  const cdY = d.y - c.y
  const turn = abX * cdY - abY * cdX
  if (turn === 0) return false
  const acX = c.x - a.x
  const acY = c.y - a.y
  // The place along a→b; the next value is the place along c→d.
  const h = (acX * cdY - acY * cdX) / turn
  const g = (acX * abY - acY * abX) / turn
  return h >= 0 && h <= 1 && g >= 0 && g <= 1
}

export function closestPointOnSegment<S extends string>([a, b]: Segment<S>, p: Point<NoInfer<S>>): Point<S> {
  const dx = b.x - a.x
  const dy = b.y - a.y
  const lengthSquared = dx * dx + dy * dy
  // Projects the point onto the line: for (0,0)→(10,0) and (4,3) it gives 0.4. A segment without
  // length would divide 0 by 0, so it takes 1 and returns `b`.
  const t = lengthSquared === 0 ? 1 : ((p.x - a.x) * dx + (p.y - a.y) * dy) / lengthSquared
  // Beyond the ends the end point itself is returned, the same object and not a copy.
  if (t <= 0) return a
  if (t >= 1) return b
  return { x: a.x + dx * t, y: a.y + dy * t }
}

/** A later segment wins a tie. */
export function closestPointOnSegments<S extends string>(
  p: Point<S>,
  segments: Iterable<Segment<NoInfer<S>>>,
): Point<S> | undefined {
  let closest: Point<S> | undefined
  let smallest = Number.POSITIVE_INFINITY
  for (const segment of segments) {
    const candidate = closestPointOnSegment<S>(segment, p)
    // Squares order distances just as the distances themselves would, without a root for each
    // segment.
    const distance = squaredDistance(candidate, p)
    if (distance <= smallest) {
      smallest = distance
      closest = candidate
    }
  }
  // Undefined when there were no segments.
  return closest
}
