import { type PagePoint, pointDistance } from '@/core/geometry/points'
import { type EdgeRect, intersectRects, rectContainsPoint, squareAroundPoint } from '@/core/geometry/rectangles'
import { closestPointOnSegment, type Segment } from '@/core/geometry/segments'
import { nearlyEqual } from '@/core/values/numbers'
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
  /** What fills a wall ends everywhere along it. All that belongs to it lies this much deeper. */
  hatch: 3,
}

/** Screen pixels. A line that passes farther away isn't meant: the point stays where the hand is. */
const LINE_REACH = 3.5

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
  /** Screen pixels to a point of the page */
  readonly scale: number
}

export interface Place {
  readonly at: PagePoint
  /** Along these it holds the point. A line that is level or upright leaves it free along the other one. */
  readonly axes: readonly Axis[]
  /** In screen pixels */
  readonly depth: number
}

const BOTH_AXES: readonly Axis[] = ['x', 'y']

function depthOf({ kind, length, isOfHatch }: DrawnCorner, scale: number): number {
  const depth = length * scale >= LONG_LINE ? 0 : DEPTHS[kind]
  return isOfHatch ? Math.hypot(depth, DEPTHS.hatch) : depth
}

function axesAcross([from, to]: Segment<'page'>): readonly Axis[] {
  const across = BOTH_AXES.filter((axis) => nearlyEqual(from[axis], to[axis], 0.01))
  return across.length > 0 ? across : BOTH_AXES
}

/** Where a line is nearest to the point; nothing beside the line, where that is its end. */
function footOn(line: Segment<'page'>, point: PagePoint): PagePoint | undefined {
  const at = closestPointOnSegment<'page'>(line, point)
  return line.includes(at) ? undefined : at
}

/** Under the pointer, and where lines from the starts meet it at a right angle: so thick is a wall. */
function placesOn(line: Segment<'page'>, { pointer, starts, isLine, scale }: Aim): Place[] {
  const places: Place[] = []
  const under = footOn(line, pointer)
  if (under && pointDistance(under, pointer) * scale <= LINE_REACH) {
    places.push({ at: under, axes: axesAcross(line), depth: DEPTHS.line })
  }
  const depth = pointDistance(...line) * scale >= LONG_LINE ? 0 : DEPTHS.corner
  for (const start of isLine ? starts : []) {
    const at = footOn(line, start)
    if (at) places.push({ at, axes: BOTH_AXES, depth })
  }
  return places
}

const isCorner = ({ isCenter, type }: MovingPoint) => !isCenter && type !== 'middle' && type !== 'caption'

/** How far around the pointer all corners of the drawing are known: it has gone on since they were looked for. */
const knownAround = ({ pointer, drawn, scale }: Aim): number =>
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
  const within = (distance: number) => {
    const reach = distance >= 0 && intersectRects(view, squareAroundPoint<'page'>(pointer, 2 * distance))
    return ({ at }: Place) => reach && rectContainsPoint(reach, at)
  }
  const ofMarkups = markupPoints.filter(isCorner).map((at): Place => ({ at, axes: BOTH_AXES, depth: 0 }))
  const ofDrawing = [
    ...drawn.corners.map((at): Place => ({ at, axes: BOTH_AXES, depth: depthOf(at, scale) })),
    ...drawn.lines.flatMap((line) => placesOn(line, aim)),
  ]
  // Else quick hands would get one that they have passed.
  const known = Math.min(limit, knownAround(aim))
  let nearest: Place | undefined
  let least = Number.POSITIVE_INFINITY
  for (const place of [...ofMarkups.filter(within(limit)), ...ofDrawing.filter(within(known))]) {
    const distance = Math.hypot(pointDistance(place.at, pointer) * scale, place.depth)
    if (distance >= least || starts.some((start) => pointDistance(start, place.at) * scale < SAME_PLACE)) continue
    nearest = place
    least = distance
  }
  return nearest
}
