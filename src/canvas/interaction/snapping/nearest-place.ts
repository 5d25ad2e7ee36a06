import { type PagePoint, pointDistance } from '@/core/geometry/points'
import { type EdgeRect, intersectRects, rectContainsPoint, squareAroundPoint } from '@/core/geometry/rectangles'
import { closestPointOnSegment, type Segment } from '@/core/geometry/segments'
import { lerp, nearlyEqual } from '@/core/values/numbers'
import type { DrawnCorner } from '@/pdf-worker/contract'
import { CORNER_DISTANCE, type ContentTargets } from './content-points'
import type { MovingPoint } from './snap-points'
import type { Axis } from './snap-result'

/** Screen pixels. Hatches, dashes and symbols have thousands of corners, but their lines are shorter. */
const LONG_LINE = 20

/**
 * Screen pixels. People aim at some kinds of places more often than at others: each kind lies so deep below the drawing,
 * and the place that is nearest to the pointer is meant. Where long lines meet, and at corners of markups, that is 0.
 */
const DEPTHS = {
  /** Two short lines end in each other: columns, not hatches. */
  bend: 1.3,
  corner: 1.7,
  gap: 2.5,
  middle: 2.5,
  /** Anywhere on a line: widths are measured from wall to wall, also where there is no corner. */
  line: 2.8,
}

/** Screen pixels. A line that passes farther away isn't meant: the point stays where the hand is. */
const LINE_REACH = 3.5

/** Screen pixels. Whoever hits a line that near to a corner on it means the corner. */
const CORNER_REACH = 6

/** In points of the page: drawings are never quite exact. */
const SAME_LINE = 0.05

/** Screen pixels. Nobody can aim at two places that are nearer to each other. */
const SAME_PLACE = 1

/** What a single point may be meant to hit, beside the corners of markups */
export interface Aim {
  readonly pointer: PagePoint
  readonly drawn: ContentTargets
  /** From where the shape leads to the point. None of them is a corner for it, else thin walls would measure nothing. */
  readonly starts: readonly PagePoint[]
  /** The shape is a line there. */
  readonly isLine: boolean
  /** The shape is a box: both its sides end there. */
  readonly isBox: boolean
  /** The shape is an arrow: it may point at any place on a line. */
  readonly isArrow: boolean
  /** Screen pixels to a point of the page */
  readonly scale: number
}

export interface Place {
  readonly at: PagePoint
  /** Along these it holds the point. A line that is level or upright leaves it free along the other one. */
  readonly axes: readonly Axis[]
  /** From the pointer, as far as it counts; in screen pixels */
  readonly distance: number
}

const BOTH_AXES: readonly Axis[] = ['x', 'y']

const placeAt = (at: PagePoint, depth: number, { pointer, scale }: Aim): Place => ({
  at,
  axes: BOTH_AXES,
  distance: Math.hypot(pointDistance(at, pointer) * scale, depth),
})

const isOfLongLines = ({ length }: Pick<DrawnCorner, 'length'>, scale: number) => length * scale >= LONG_LINE

/** Where a line is nearest to the point; nothing beside the line, where that is its end. */
function footOn(line: Segment<'page'>, point: PagePoint): PagePoint | undefined {
  const at = closestPointOnSegment<'page'>(line, point)
  return line.includes(at) ? undefined : at
}

/** Whether a point can be hit there */
type CanHit = (at: PagePoint) => boolean

/** Where a slanting line is level with a start, or right above or below it, nearest to the pointer */
function levelOn([from, to]: Segment<'page'>, { pointer, starts }: Aim, canHit: CanHit): PagePoint | undefined {
  const levels = starts.flatMap((start) =>
    BOTH_AXES.map((axis) => (start[axis] - from[axis]) / (to[axis] - from[axis]))
      .filter((part) => part > 0 && part < 1)
      .map((part): PagePoint => ({ x: lerp(from.x, to.x, part), y: lerp(from.y, to.y, part) })),
  )
  return levels.filter(canHit).sort((a, b) => pointDistance(a, pointer) - pointDistance(b, pointer))[0]
}

/** The corner that is meant by whoever hits a line there */
function cornerOn(line: Segment<'page'>, at: PagePoint, aim: Aim, canHit: CanHit): PagePoint | undefined {
  const { drawn, starts, isBox, isArrow, scale } = aim
  // Where a line begins, it may as well be meant to begin beside the corner.
  const reach = isBox || (starts.length > 0 && !isArrow) ? CORNER_REACH : LINE_REACH
  const distanceTo = (corner: PagePoint) => pointDistance(corner, at) * scale
  return drawn.corners
    .filter((corner) => isOfLongLines(corner, scale) && distanceTo(corner) <= reach && canHit(corner))
    .filter((corner) => pointDistance(closestPointOnSegment<'page'>(line, corner), corner) < SAME_LINE)
    .sort((a, b) => distanceTo(a) - distanceTo(b))[0]
}

/** Whether a line that is nearly level or upright wouldn't be, if it ended there */
const tiltsAt = (corner: PagePoint, { pointer, starts, scale }: Aim) =>
  starts.some((start) =>
    BOTH_AXES.some(
      (axis) =>
        Math.abs(start[axis] - pointer[axis]) * scale <= CORNER_REACH &&
        Math.abs(start[axis] - corner[axis]) > SAME_LINE,
    ),
  )

/** Anywhere on a line, if it passes under the pointer */
function placeUnder(line: Segment<'page'>, aim: Aim, canHit: CanHit): Place[] {
  const { pointer, isLine, isBox, scale } = aim
  const at = footOn(line, pointer)
  if (!at || pointDistance(at, pointer) * scale > LINE_REACH) return []
  const place = placeAt(at, DEPTHS.line, aim)
  const corner = cornerOn(line, at, aim, canHit)
  if (corner && (isBox || !tiltsAt(corner, aim))) return [{ ...place, at: corner }]
  const [from, to] = line
  const across = BOTH_AXES.filter((axis) => nearlyEqual(from[axis], to[axis], 0.01))
  if (across.length > 0) return [{ ...place, axes: across }]
  // What is drawn level or upright stays so.
  return [{ ...place, at: (isLine && levelOn(line, aim, canHit)) || at }]
}

/** Where lines from the starts meet a line at a right angle: so thick is a wall. */
function rightAnglesOn(line: Segment<'page'>, aim: Aim): Place[] {
  const depth = pointDistance(...line) * aim.scale >= LONG_LINE ? 0 : DEPTHS.corner
  return aim.starts.flatMap((start) => {
    const at = footOn(line, start)
    return at ? [placeAt(at, depth, aim)] : []
  })
}

const isCorner = ({ isCenter, type }: MovingPoint) => !isCenter && type !== 'middle' && type !== 'caption'

/** How far around the pointer all corners of the drawing are known: it has gone on since they were looked for. */
export const knownAround = ({ pointer, drawn, scale }: Aim): number =>
  CORNER_DISTANCE / scale -
  Math.min(...drawn.searched.map(({ x, y }) => Math.max(Math.abs(x - pointer.x), Math.abs(y - pointer.y))))

/** The place at which the pointer aims: within the limit along both axes */
export function nearestPlace(
  markupPoints: readonly MovingPoint[],
  aim: Aim,
  view: EdgeRect<'page'>,
  limit: number,
): Place | undefined {
  const { pointer, drawn, starts, scale } = aim
  const isStart = (at: PagePoint) => starts.some((start) => pointDistance(start, at) * scale < SAME_PLACE)
  const within = (distance: number): CanHit => {
    const reach = distance >= 0 ? intersectRects(view, squareAroundPoint<'page'>(pointer, 2 * distance)) : undefined
    return (at) => reach !== undefined && rectContainsPoint(reach, at) && !isStart(at)
  }
  const canHitMarkup = within(limit)
  // Else quick hands would get one that they have passed.
  const canHitDrawing = within(Math.min(limit, knownAround(aim)))
  const ofMarkups = markupPoints.filter(isCorner).map((at) => placeAt(at, 0, aim))
  const ofDrawing = [
    ...drawn.corners.map((at) => placeAt(at, isOfLongLines(at, scale) ? 0 : DEPTHS[at.kind], aim)),
    ...drawn.lines.flatMap((line) => [
      ...placeUnder(line, aim, canHitDrawing),
      ...(aim.isLine ? rightAnglesOn(line, aim) : []),
    ]),
  ]
  const places = [...ofMarkups.filter(({ at }) => canHitMarkup(at)), ...ofDrawing.filter(({ at }) => canHitDrawing(at))]
  let nearest: Place | undefined
  for (const place of places) if (!nearest || place.distance < nearest.distance) nearest = place
  return nearest
}
