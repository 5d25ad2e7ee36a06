/*
 * Describes rectangles under affine transforms by four labelled corners, and measures, grows,
 * compares and hit-tests them. Corners are mapped one by one and keep their labels, so a mirrored
 * quad runs round the other way. Work in a quad's own frame turns it level with the inverse of its
 * rotation, handles plain x and y there and, when growing, turns the result back. Containment and
 * crossings go edge by edge instead and need no such frame.
 */
import { angleBetween, type Radians } from './angles'
import { invertMatrix, type Matrix2D, rotationMatrix, transformPoint } from './matrices'
import { midpoint, offsetPoint, type Point, pointDistance } from './points'
import { boundsOfPoints, type EdgeRect, rectCorners } from './rectangles'
import { type Segment, segmentIntersectionParameter } from './segments'

/** A rectangle that may be turned, mirrored or skewed. The names are labels: `topLeft` may lie anywhere. */
export interface Quad<S extends string = string> {
  /**
   * The four corners follow each other round the outline; edges and area are built from that
   * order.
   */
  readonly topLeft: Point<S>
  readonly topRight: Point<S>
  readonly bottomRight: Point<S>
  readonly bottomLeft: Point<S>
}

export type QuadCorner = keyof Quad
export type QuadSide = 'top' | 'right' | 'bottom' | 'left'

/**
 * Both lists go round in the same direction, which lets a quarter turn be one step in either.
 */
const QUAD_CORNERS = ['topLeft', 'topRight', 'bottomRight', 'bottomLeft'] as const satisfies QuadCorner[]
const QUAD_SIDES = ['top', 'right', 'bottom', 'left'] as const satisfies QuadSide[]

const mapQuad = <From extends string, To extends string>(
  quad: Quad<From>,
  fn: (corner: Point<From>) => Point<To>,
): Quad<To> => ({
  topLeft: fn(quad.topLeft),
  topRight: fn(quad.topRight),
  bottomRight: fn(quad.bottomRight),
  bottomLeft: fn(quad.bottomLeft),
})

export const transformQuad = <From extends string, To extends string>(
  quad: Quad<NoInfer<From>>,
  matrix: Matrix2D<From, To>,
): Quad<To> => mapQuad(quad, (corner) => transformPoint(corner, matrix))

export function rectToQuad<S extends string>(rect: EdgeRect<S>): Quad<S> {
  const [topLeft, topRight, bottomRight, bottomLeft] = rectCorners(rect)
  return { topLeft, topRight, bottomRight, bottomLeft }
}

export const transformRectToQuad = <From extends string, To extends string>(
  rect: EdgeRect<NoInfer<From>>,
  matrix: Matrix2D<From, To>,
): Quad<To> => transformQuad(rectToQuad(rect), matrix)

export const quadAroundPoint = <S extends string>({ x, y }: Point<S>, width: number, height: number): Quad<S> => ({
  topLeft: { x: x - width / 2, y: y - height / 2 },
  topRight: { x: x + width / 2, y: y - height / 2 },
  bottomRight: { x: x + width / 2, y: y + height / 2 },
  bottomLeft: { x: x - width / 2, y: y + height / 2 },
})

/** Top left, top right, bottom right, bottom left. */
export const quadToPoints = <S extends string>({
  topLeft,
  topRight,
  bottomRight,
  bottomLeft,
}: Quad<S>): [Point<S>, Point<S>, Point<S>, Point<S>] => [topLeft, topRight, bottomRight, bottomLeft]

/**
 * The upright bounds of the corners, so a turned quad gets a larger rectangle than its own area.
 */
export const quadToRect = <S extends string>(quad: Quad<S>): EdgeRect<S> => boundsOfPoints(quadToPoints(quad))

/** Top, right, bottom, left. */
export const quadEdges = <S extends string>({
  topLeft,
  topRight,
  bottomRight,
  bottomLeft,
}: Quad<S>): [Segment<S>, Segment<S>, Segment<S>, Segment<S>] => [
  [topLeft, topRight],
  [topRight, bottomRight],
  [bottomRight, bottomLeft],
  [bottomLeft, topLeft],
]

/**
 * Width and height are lengths of the top and left sides, so turning changes neither. In a skewed
 * quad the height is the slanted side, not the perpendicular distance.
 */
export const quadWidth = (quad: Quad) => pointDistance(quad.topLeft, quad.topRight)
export const quadHeight = (quad: Quad) => pointDistance(quad.topLeft, quad.bottomLeft)
/**
 * The middle of one diagonal, which is the centre as long as opposite sides are parallel.
 */
export const quadCenter = <S extends string>(quad: Quad<S>): Point<S> => midpoint(quad.topLeft, quad.bottomRight)
export const quadAngle = (quad: Quad): Radians => angleBetween(quad.topLeft, quad.topRight)

export function quadArea(quad: Quad) {
  let sum = 0
  // The shoelace sum gives twice the area, with a sign that depends on the direction of the
  // corners. For a 10 by 20 rectangle at the origin it is 400, hence 200.
  for (const [a, b] of quadEdges(quad)) sum += a.x * b.y - b.x * a.y
  // Mirrored quads sum to a negative value, so the sign is dropped.
  return Math.abs(sum) / 2
}

export const quadEdgeMidpoints = <S extends string>({
  topLeft,
  topRight,
  bottomRight,
  bottomLeft,
}: Quad<S>): Record<QuadSide, Point<S>> => ({
  top: midpoint(topLeft, topRight),
  right: midpoint(topRight, bottomRight),
  bottom: midpoint(bottomRight, bottomLeft),
  left: midpoint(bottomLeft, topLeft),
})

const placesAfter = <T>(names: readonly T[], name: T, turns: number): T =>
  names[(4 + (turns % 4) + names.indexOf(name)) % 4] ?? name

/** The midpoint of the side that many quarter turns clockwise of the named one. */
export const quadEdgeMidpointAt = <S extends string>(quad: Quad<S>, side: QuadSide, turns: number): Point<S> =>
  quadEdgeMidpoints(quad)[placesAfter<QuadSide>(QUAD_SIDES, side, turns)]
export const quadCornerAt = <S extends string>(quad: Quad<S>, corner: QuadCorner, turns: number): Point<S> =>
  quad[placesAfter<QuadCorner>(QUAD_CORNERS, corner, turns)]

/**
 * Leads from the quad's level frame to its actual position; callers invert it to go the other way.
 */
const quadRotation = (quad: Quad) => rotationMatrix(quadAngle(quad), quadCenter(quad))

/** Grows the quad outwards in its own frame, mirrored ones too; negative amounts shrink it. */
export function inflateQuadBy<S extends string>(
  quad: Quad<S>,
  top: number,
  right: number,
  bottom: number,
  left: number,
): Quad<S> {
  const rotation: Matrix2D<S, S> = quadRotation(quad)
  const upright = transformQuad(quad, invertMatrix(rotation))
  const sx = upright.topRight.x < upright.topLeft.x ? -1 : 1
  // In a mirrored quad the bottom side may have the smaller y once level. With the top at y 20 and
  // the bottom at 0, growing the top by 2 must give 22, so the sign of the offset flips.
  const sy = upright.bottomLeft.y < upright.topLeft.y ? -1 : 1
  const grown: Quad<S> = {
    topLeft: offsetPoint(upright.topLeft, -left * sx, -top * sy),
    topRight: offsetPoint(upright.topRight, right * sx, -top * sy),
    bottomRight: offsetPoint(upright.bottomRight, right * sx, bottom * sy),
    bottomLeft: offsetPoint(upright.bottomLeft, -left * sx, bottom * sy),
  }
  return transformQuad(grown, rotation)
}
export const inflateQuad = <S extends string>(quad: Quad<S>, amount: number): Quad<S> =>
  inflateQuadBy(quad, amount, amount, amount, amount)

/** How far b reaches beyond a in a's frame: [top, right, bottom, left], negative inside. */
export function quadInsetsBetween<S extends string>(a: Quad<S>, b: Quad<NoInfer<S>>): [number, number, number, number] {
  // One matrix serves both quads; the insets are only comparable when measured in the same frame.
  const toUpright = invertMatrix(quadRotation(a))
  const inner = transformQuad(a, toUpright)
  const outer = transformQuad(b, toUpright)
  // Each inset compares one pair of corners with the same label, so `b` should be labelled and
  // turned like `a`.
  return [
    inner.topLeft.y - outer.topLeft.y,
    outer.topRight.x - inner.topRight.x,
    outer.bottomRight.y - inner.bottomRight.y,
    inner.bottomLeft.x - outer.bottomLeft.x,
  ]
}

export function quadContainsPoint<S extends string>(quad: Quad<S>, p: Point<NoInfer<S>>) {
  // Counts the edges that a ray to the right of the point meets; an odd number means inside.
  let inside = false
  for (const [u, w] of quadEdges(quad)) {
    // An edge counts only when its ends lie on different sides of the ray's height. A corner at
    // that height is therefore not counted twice, and level edges drop out, which keeps the
    // division below from being by zero.
    if (p.y < u.y === p.y < w.y) continue
    const x = u.x === w.x ? u.x : u.x + ((p.y - u.y) * (w.x - u.x)) / (w.y - u.y)
    // Points on an edge are settled one way: for an upright square from 0 to 10, x = 10 is inside
    // and x = 0 is not.
    if (p.x <= x) inside = !inside
  }
  return inside
}

/** In their order along a→b. */
export function segmentQuadCrossings<S extends string>(
  a: Point<S>,
  b: Point<NoInfer<S>>,
  quad: Quad<NoInfer<S>>,
): Point<S>[] {
  // A line through a corner meets two edges and gives that point twice. The filter tests for
  // undefined because a crossing at 0, right at `a`, is valid.
  return quadEdges(quad)
    .map(([c, d]) => segmentIntersectionParameter(a, b, c, d))
    .filter((t) => t !== undefined)
    .sort((t, u) => t - u)
    .map((t) => ({ x: a.x + t * (b.x - a.x), y: a.y + t * (b.y - a.y) }))
}
