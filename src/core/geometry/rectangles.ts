/*
 * Builds, combines, moves, resizes and measures upright rectangles given by four sides. Functions
 * whose names end in Mut change and return or fill the rectangle they get; the others work on a
 * copy or build a new object, so their arguments stay untouched. Nothing forces the sides into
 * order: an inverted rectangle can arise and passes through most arithmetic unnoticed, and only
 * some functions collapse or reject it. Distances and crossings are left to the segment functions,
 * which receive the four edges.
 */
import { nearlyEqual } from '@/core/values/numbers'
import type { Matrix2D } from './matrices'
import { type MutablePoint, makePoint, type Point, pointDistance } from './points'
import { closestPointOnSegments, lineIntersection, type Segment, segmentsCross } from './segments'

/**
 * Exists for the type checker alone and has no value at run time. Interfaces use it as an optional
 * key, so no object needs to carry it, yet types that declare it differently don't mix.
 */
declare const frame: unique symbol

/** The distances of the four sides: insets and margins, and what every rectangle consists of. */
export interface Sides {
  /**
   * Plain sides lack the key of the frame and can therefore be passed as either kind of rectangle;
   * the checker won't notice a mix-up there.
   */
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** The rectangle of markups and of the screen: `top` is the smaller y. See `Point` for the space. */
export interface EdgeRect<Space extends string = string> extends Sides {
  /**
   * The literal for `top` clashes with the one in `PageBox`, so passing one for the other is a
   * type error although both have the same four numbers.
   */
  [frame]?(space: Space, top: 'smaller y'): void
}

/** A page's box (crop box, media box): `top` is the larger y. `pageBoxToRect` makes a rectangle of it. */
export interface PageBox extends Sides {
  [frame]?(space: 'page', top: 'larger y'): void
}

export interface MutableRect {
  left: number
  top: number
  right: number
  bottom: number
  /**
   * The space is any string, so a freshly made mutable rectangle can be returned as an `EdgeRect`
   * of whichever space the caller names.
   */
  [frame]?(space: string, top: 'smaller y'): void
}

/**
 * Frozen because it is shared: writing to it in a module throws. Copy it before handing it to a
 * function that changes its argument.
 */
export const ZERO_RECT: EdgeRect = Object.freeze({ left: 0, top: 0, right: 0, bottom: 0 })
export const ZERO_INSETS: Sides = Object.freeze({ top: 0, right: 0, bottom: 0, left: 0 })

/**
 * Only the names of the sides swap; the y values stay. A box with top 800 and bottom 0 becomes a
 * rectangle with top 0 and bottom 800.
 */
export const pageBoxToRect = ({ left, top, right, bottom }: PageBox): EdgeRect<'page'> => ({
  left,
  top: bottom,
  right,
  bottom: top,
})

/**
 * Takes the sides as given and doesn't sort them; `rectFromPoints` does that for two corners in
 * either order.
 */
export const makeRect = (left: number, top: number, right: number, bottom: number): MutableRect => ({
  left,
  top,
  right,
  bottom,
})

/**
 * The spread also gives an unfrozen object, so copies of the zero rectangle can be changed.
 */
export const copyRect = <R extends EdgeRect>(rect: R): R => ({ ...rect })

export const rectFromCentre = <S extends string>({ x, y }: Point<S>, width: number, height: number): EdgeRect<S> =>
  makeRect(x - width / 2, y - height / 2, x + width / 2, y + height / 2)
export const squareAroundPoint = <S extends string>(p: Point<S>, size: number): EdgeRect<S> =>
  rectFromCentre(p, size, size)

export const rectFromPoints = <S extends string>(a: Point<S>, b: Point<NoInfer<S>>): EdgeRect<S> =>
  makeRect(Math.min(a.x, b.x), Math.min(a.y, b.y), Math.max(a.x, b.x), Math.max(a.y, b.y))

export function extendRectToPointsMut<R extends MutableRect>(rect: R, points: Iterable<Point>): R {
  for (const { x, y } of points) {
    // Four separate tests, not pairs joined by else: starting from the inverted infinite bounds,
    // the first point has to set both the left and the right side.
    if (x < rect.left) rect.left = x
    if (x > rect.right) rect.right = x
    if (y < rect.top) rect.top = y
    if (y > rect.bottom) rect.bottom = y
  }
  return rect
}

/** No points have no bounds: the sides are infinite and the wrong way round. */
export const boundsOfPoints = <S extends string>(points: Iterable<Point<S>>): EdgeRect<S> =>
  extendRectToPointsMut(
    makeRect(Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY),
    points,
  )

/**
 * Not clamped, so inverted sides give a negative width; the bounds of no points give minus
 * infinity.
 */
export const rectWidth = (rect: EdgeRect) => rect.right - rect.left
export const rectHeight = (rect: EdgeRect) => rect.bottom - rect.top
export const rectSize = (rect: EdgeRect): MutablePoint => makePoint(rectWidth(rect), rectHeight(rect))
export const rectArea = (rect: EdgeRect) => rectWidth(rect) * rectHeight(rect)
export const rectCenter = <S extends string>({ left, top, right, bottom }: EdgeRect<S>): Point<S> => ({
  x: (left + right) / 2,
  y: (top + bottom) / 2,
})
export const rectTopLeft = <S extends string>({ left, top }: EdgeRect<S>): Point<S> => ({ x: left, y: top })

export const rectDiagonal = <S extends string>({ left, top, right, bottom }: EdgeRect<S>): [Point<S>, Point<S>] => [
  { x: left, y: top },
  { x: right, y: bottom },
]

/** Top left, top right, bottom right, bottom left. */
export const rectCorners = <S extends string>({
  left,
  top,
  right,
  bottom,
}: EdgeRect<S>): [Point<S>, Point<S>, Point<S>, Point<S>] => [
  { x: left, y: top },
  { x: right, y: top },
  { x: right, y: bottom },
  { x: left, y: bottom },
]

/** Top, right, bottom, left. */
export function rectEdges<S extends string>(rect: EdgeRect<S>): [Segment<S>, Segment<S>, Segment<S>, Segment<S>] {
  // Each edge starts where the one before it ends, and the last returns to the top left.
  const [topLeft, topRight, bottomRight, bottomLeft] = rectCorners(rect)
  return [
    [topLeft, topRight],
    [topRight, bottomRight],
    [bottomRight, bottomLeft],
    [bottomLeft, topLeft],
  ]
}

/**
 * Left comes first here, unlike the amounts for inflating, which start at the top.
 */
export const rectToArray = ({ left, top, right, bottom }: EdgeRect): [number, number, number, number] => [
  left,
  top,
  right,
  bottom,
]
export const rectToBox = (rect: EdgeRect) => ({
  left: rect.left,
  top: rect.top,
  width: rectWidth(rect),
  height: rectHeight(rect),
})

/** Gives a rectangle without width or height that extent, to the right and downwards. */
export const ensureRectExtent = <S extends string>(rect: EdgeRect<S>, amount: number): EdgeRect<S> => ({
  ...rect,
  right: nearlyEqual(rect.left, rect.right) ? rect.right + amount : rect.right,
  bottom: nearlyEqual(rect.top, rect.bottom) ? rect.bottom + amount : rect.bottom,
})

export const offsetRect = <S extends string>(
  { left, top, right, bottom }: EdgeRect<S>,
  dx: number,
  dy: number,
): EdgeRect<S> => makeRect(left + dx, top + dy, right + dx, bottom + dy)

/**
 * Moves the rectangle so that the origin's top left corner becomes (0, 0); the size of the origin
 * plays no part.
 */
export const rectRelativeTo = <S extends string>(rect: EdgeRect<S>, origin: EdgeRect<NoInfer<S>>) =>
  offsetRect(rect, -origin.left, -origin.top)

function addRectSidesMut<R extends MutableRect>(rect: R, other: Sides): R {
  // Adds to all sides with the same sign, so equal amounts shift the rectangle instead of growing
  // it: adding 2 to each side of 0, 0, 10, 10 gives 2, 2, 12, 12, where inflating gives -2, -2,
  // 12, 12.
  rect.left += other.left
  rect.top += other.top
  rect.right += other.right
  rect.bottom += other.bottom
  return rect
}
export const addRectSides = <S extends string>(rect: EdgeRect<S>, other: Sides): EdgeRect<S> =>
  addRectSidesMut(copyRect(rect), other)

/**
 * Scales about the origin of the coordinates, so the position changes along with the size. A
 * negative factor swaps the order of the sides.
 */
export const scaleRectSides = <S extends string>({ left, top, right, bottom }: EdgeRect<S>, k: number): EdgeRect<S> =>
  makeRect(left * k, top * k, right * k, bottom * k)

/** Amounts in the order of CSS: top, right, bottom, left. */
function inflateRectSidesMut<R extends MutableRect>(
  rect: R,
  top: number,
  right: number,
  bottom: number,
  left: number,
): R {
  // Positive amounts move each side outwards, so left and top decrease. Nothing stops negative
  // amounts from pushing sides past each other; `deflateRect` deals with that afterwards.
  rect.top -= top
  rect.right += right
  rect.bottom += bottom
  rect.left -= left
  return rect
}
export const inflateRectSides = <S extends string>(
  rect: EdgeRect<S>,
  top: number,
  right: number,
  bottom: number,
  left: number,
): EdgeRect<S> => inflateRectSidesMut(copyRect(rect), top, right, bottom, left)

const inflateRectMut = <R extends MutableRect>(rect: R, amount: number) =>
  inflateRectSidesMut(rect, amount, amount, amount, amount)
export const inflateRect = <S extends string>(rect: EdgeRect<S>, amount: number): EdgeRect<S> =>
  inflateRectMut(copyRect(rect), amount)
/**
 * The insets are taken by name, so the order of their properties is irrelevant. The rectangle
 * passed in is the one changed.
 */
export const inflateRectByInsetsMut = <R extends MutableRect>(rect: R, { top, right, bottom, left }: Sides) =>
  inflateRectSidesMut(rect, top, right, bottom, left)

/** Sides that would cross meet in the middle. */
function collapseInvertedRect<S extends string>({ left, top, right, bottom }: EdgeRect<S>): EdgeRect<S> {
  // The middle lies between the crossed sides, not in the original rectangle. Taking 12 off the
  // left and 2 off the right of 0 to 10 leaves 12 and 8, which meet at 10. Each axis is settled on
  // its own.
  const x = (left + right) / 2
  const y = (top + bottom) / 2
  return {
    left: left <= right ? left : x,
    top: top <= bottom ? top : y,
    right: left <= right ? right : x,
    bottom: top <= bottom ? bottom : y,
  }
}

/**
 * With one amount, all four sides use it. Negative amounts grow the rectangle.
 */
export const deflateRect = <S extends string>(
  rect: EdgeRect<S>,
  top: number,
  right = top,
  bottom = top,
  left = top,
): EdgeRect<S> => collapseInvertedRect<S>(inflateRectSides(rect, -top, -right, -bottom, -left))

/** About the same centre; a factor of 1 doubles width and height. */
export function growRectByFactor<S extends string>(rect: EdgeRect<S>, factor: number): EdgeRect<S> {
  // Half of the added width goes to each side, which keeps the centre. A factor of -1 leaves a
  // rectangle without extent, and anything below that inverts it, since nothing collapses the
  // sides here.
  const x = (rectWidth(rect) * factor) / 2
  const y = (rectHeight(rect) * factor) / 2
  return inflateRectSides(rect, y, x, y, x)
}

/** The smallest upright rectangle that holds the mapped corners. */
export function transformRect<From extends string, To extends string>(
  { left, top, right, bottom }: EdgeRect<NoInfer<From>>,
  [a, b, c, d, e, f]: Matrix2D<From, To>,
): EdgeRect<To> {
  // Each term is smallest at one of the sides, whatever the other coordinate is.
  return {
    left: Math.min(a * left, a * right) + Math.min(c * top, c * bottom) + e,
    top: Math.min(b * left, b * right) + Math.min(d * top, d * bottom) + f,
    right: Math.max(a * left, a * right) + Math.max(c * top, c * bottom) + e,
    bottom: Math.max(b * left, b * right) + Math.max(d * top, d * bottom) + f,
  }
}

function extendRectToRectMut(rect: MutableRect, other: EdgeRect) {
  // Both rectangles need their sides in order; the infinite bounds of no points work as a neutral
  // start and change nothing when added.
  rect.left = Math.min(rect.left, other.left)
  rect.top = Math.min(rect.top, other.top)
  rect.right = Math.max(rect.right, other.right)
  rect.bottom = Math.max(rect.bottom, other.bottom)
}

export function unionRects<S extends string>(
  { left, top, right, bottom }: EdgeRect<S>,
  ...more: readonly EdgeRect<NoInfer<S>>[]
): EdgeRect<S> {
  // A fresh rectangle collects the union, so the first argument keeps its values.
  const union = makeRect(left, top, right, bottom)
  for (const rect of more) extendRectToRectMut(union, rect)
  return union
}

/** No rectangles give the zero rectangle. */
export function unionRectList<S extends string>(rects: readonly EdgeRect<S>[]): EdgeRect<S> {
  const [first] = rects
  // This is the shared frozen object, not a new one, so the result must not be written to.
  if (!first) return ZERO_INSETS
  const union = makeRect(first.left, first.top, first.right, first.bottom)
  // The first rectangle is visited again, which changes nothing.
  for (const rect of rects) extendRectToRectMut(union, rect)
  return union
}

/** Rectangles that only touch share a rectangle without width or height. */
export function intersectRects<S extends string>(
  { left, top, right, bottom }: EdgeRect<S>,
  ...others: readonly EdgeRect<NoInfer<S>>[]
): EdgeRect<S> | undefined {
  // Each further rectangle can only move the sides inwards. Without others the result is a copy of
  // the first.
  const shared = makeRect(left, top, right, bottom)
  for (const rect of others) {
    shared.left = Math.max(shared.left, rect.left)
    shared.top = Math.max(shared.top, rect.top)
    shared.right = Math.min(shared.right, rect.right)
    shared.bottom = Math.min(shared.bottom, rect.bottom)
  }
  // Sides that passed each other mean there is no common part. The check waits until the end
  // because sides that have crossed can never come back in order.
  return shared.right >= shared.left && shared.bottom >= shared.top ? shared : undefined
}

/** Rectangles that only touch don't overlap. */
export const rectsOverlap = <S extends string>(a: EdgeRect<S>, b: EdgeRect<NoInfer<S>>) =>
  a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom

/**
 * Equal sides count as contained, so a rectangle contains itself.
 */
export const rectContainsRect = <S extends string>(outer: EdgeRect<S>, inner: EdgeRect<NoInfer<S>>) =>
  outer.left <= inner.left && outer.top <= inner.top && outer.right >= inner.right && outer.bottom >= inner.bottom

function shiftInto(start: number, end: number, min: number, max: number): number {
  // Too long to fit: the distance between the two middles. Moving 0 to 20 into 0 to 10 gives -5,
  // so it ends up from -5 to 15.
  if (end - start > max - min) return (min + max - start - end) / 2
  // A span that sticks out at the start moves to `min` and, as it fits, can't then pass `max`.
  // Otherwise it moves back by what sticks out at the end: 12 to 18 into 0 to 10 gives -8. The 0
  // keeps a span that already lies inside where it is.
  return start < min ? min - start : Math.min(0, max - end)
}

/** How far a rectangle must move to lie inside another; what doesn't fit stands in the middle. */
export const offsetInto = <S extends string>(rect: EdgeRect<S>, outer: EdgeRect<NoInfer<S>>): Point<S> => ({
  x: shiftInto(rect.left, rect.right, outer.left, outer.right),
  y: shiftInto(rect.top, rect.bottom, outer.top, outer.bottom),
})

/**
 * All four sides belong to the rectangle, unlike in `rectsOverlap`.
 */
export const rectContainsPoint = <S extends string>(rect: EdgeRect<S>, { x, y }: Point<NoInfer<S>>) =>
  rect.left <= x && x <= rect.right && rect.top <= y && y <= rect.bottom

/** On the outline, for a point inside too. */
export const closestPointOnRect = <S extends string>(rect: EdgeRect<S>, p: Point<NoInfer<S>>): Point<S> =>
  closestPointOnSegments<S>(p, rectEdges(rect)) ?? rectTopLeft(rect)

/**
 * The test for containment has to come first, because the closest point lies on the outline and
 * would give inner points a distance above 0.
 */
export const distanceToRect = <S extends string>(rect: EdgeRect<S>, p: Point<NoInfer<S>>) =>
  rectContainsPoint(rect, p) ? 0 : pointDistance<string>(p, closestPointOnRect(rect, p))

/** Negative inside. */
export function signedDistanceToRect<S extends string>(
  { left, top, right, bottom }: EdgeRect<S>,
  { x, y }: Point<NoInfer<S>>,
) {
  // The distance to the nearest side, positive only for points strictly inside.
  const inside = Math.min(x - left, right - x, y - top, bottom - y)
  if (inside > 0) return -inside
  // Along each axis at most one of the differences is positive, and 0 stands for lying between the
  // sides. A point beyond a corner thus gets the diagonal distance, one beside an edge the
  // straight one, and one on the outline 0.
  return Math.hypot(Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom))
}

export function segmentRectCrossings<S extends string>(segment: Segment<S>, rect: EdgeRect<NoInfer<S>>): Point<S>[] {
  const crossings: Point<S>[] = []
  for (const edge of rectEdges<S>(rect)) {
    // `lineIntersection` treats both as endless lines, so `segmentsCross` first has to establish
    // that they really meet. Passing the edge first interpolates along it, so a crossing on a
    // vertical edge keeps exactly that edge's x.
    const crossing = segmentsCross(edge, segment) && lineIntersection(...edge, ...segment)
    if (crossing) crossings.push(crossing)
  }
  return crossings
}
