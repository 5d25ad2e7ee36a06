/*
 * Measures, simplifies, cuts and rejoins runs of points. Cutting walks the segments of a polyline
 * and flips one inside/outside flag at each crossing with the quad, so it relies on crossings
 * arriving in walking order. With several quads, the pieces left by one are the input of the next.
 * Simplifying keeps a stack of index spans instead of recursing and marks the points to keep, so
 * their order survives.
 */
import { type Point, pointDistance, pointsNearlyEqual } from './points'
import { type Quad, quadContainsPoint, segmentQuadCrossings } from './quads'
import type { Segment } from './segments'

export function polylineLength(points: readonly Point[], closed = false) {
  let length = 0
  // A closed run starts from its last point, which counts the closing side first. With two points
  // that side would count the same stretch twice, so they are measured as open. An open run starts
  // from its own first point, which adds 0.
  let previous = closed && points.length > 2 ? points.at(-1) : points[0]
  for (const point of points) {
    if (previous) length += pointDistance(previous, point)
    previous = point
  }
  return length
}

export function polylineSegments<S extends string>(points: readonly Point<S>[], closed = false): Segment<S>[] {
  const [first, ...others] = points
  if (!first || others.length === 0) return []
  let previous = first
  const segments: Segment<S>[] = []
  // Closing appends the first point again: three points give three segments, the last one leading
  // back.
  for (const point of closed ? [...others, first] : others) {
    segments.push([previous, point])
    previous = point
  }
  return segments
}

/**
 * Ramer, Douglas and Peucker: keeps the points that lie farther than the tolerance from the line through the kept ones
 * around them.
 */
export function simplifyPolyline<P extends Point>(points: readonly P[], tolerance: number): P[] {
  const first = points[0]
  const last = points.at(-1)
  if (!first || !last) return []
  const kept = new Uint8Array(points.length)
  const spans = [0, points.length - 1]
  while (spans.length > 0) {
    const end = spans.pop() ?? 0
    // Popped in reverse of pushing, end before start.
    const start = spans.pop() ?? 0
    const farthest = end - start < 2 ? -1 : farthestInnerPoint(points, start, end, tolerance)
    if (farthest < 0) continue
    kept[farthest] = 1
    // Both halves share the kept point as an end and are shorter than the span, so the loop ends.
    spans.push(start, farthest, farthest, end)
  }
  return [first, ...points.filter((_, index) => kept[index] === 1), last]
}

function farthestInnerPoint(points: readonly Point[], start: number, end: number, tolerance: number) {
  const { x: x0 = 0, y: y0 = 0 } = points[start] ?? {}
  const { x: x1 = 0, y: y1 = 0 } = points[end] ?? {}
  const a = y0 - y1
  const b = x1 - x0
  const c = x0 * y1 - x1 * y0
  const length = Math.sqrt(a * a + b * b)
  // Where the ends coincide there is no line to measure from; splitting the span anywhere gives two that have one.
  if (length === 0) return end - 1
  let farthest = -1
  // The distances below are left undivided by the length, so the tolerance is multiplied by it
  // instead. For ends (0,0) and (10,0) and tolerance 1 the limit is 10; the point (5,2) measures
  // 20 and is kept. A point exactly at the tolerance is not.
  let largest = tolerance * length
  for (let i = start + 1; i < end; i++) {
    const point = points[i]
    const distance = point ? Math.abs(a * point.x + b * point.y + c) : 0
    if (distance > largest) {
      largest = distance
      farthest = i
    }
  }
  return farthest
}

export function simplifyRingsMut<R extends Point[]>(rings: R[], tolerance: number): R[] {
  for (const [index, ring] of rings.entries()) rings[index] = simplifyPolyline(ring, tolerance) as R
  return rings
}

/** The pieces outside the quad. */
export function subtractQuadFromPolyline<S extends string>(
  polyline: readonly Point<S>[],
  quad: Quad<NoInfer<S>>,
): Point<S>[][] {
  const [first] = polyline
  const last = polyline.at(-1)
  if (!first || !last || polyline.length < 2) return []
  const pieces: Point<S>[][] = []
  // From (0,5) to (20,5) past a quad spanning x 5 to 15: the walk starts outside, ends a piece at
  // (5,5), starts the next at (15,5) and closes it with the last point.
  let inside = quadContainsPoint(quad, first)
  let piece: Point<S>[] = []
  const finish = () => {
    if (piece.length >= 2) pieces.push(piece)
    // A new array, because the old one may now belong to `pieces`.
    piece = []
  }
  for (const [a, b] of polylineSegments(polyline)) {
    if (!inside) piece.push(a)
    for (const crossing of segmentQuadCrossings(a, b, quad)) {
      piece.push(crossing)
      if (!inside) finish()
      inside = !inside
    }
  }
  if (!inside) piece.push(last)
  finish()
  return pieces
}

export const subtractQuadsFromPolyline = <S extends string>(
  polyline: readonly Point<S>[],
  quads: readonly Quad<NoInfer<S>>[],
): Point<S>[][] =>
  quads.reduce<Point<S>[][]>(
    (pieces, quad) => pieces.flatMap((piece) => subtractQuadFromPolyline(piece, quad)),
    [[...polyline]],
  )

/** Pieces that meet end to start become one. */
export function joinPolylines<S extends string>(pieces: readonly (readonly Point<S>[])[]): Point<S>[][] {
  const joined: Point<S>[][] = []
  for (const piece of pieces) {
    const [first] = piece
    if (!first) continue
    // Only the end of the latest joined piece is compared, so the order of the pieces matters and
    // none is reversed.
    const end = joined.at(-1)?.at(-1)
    if (end && pointsNearlyEqual(end, first)) joined.at(-1)?.push(...piece.slice(1))
    else joined.push([...piece])
  }
  return joined
}
