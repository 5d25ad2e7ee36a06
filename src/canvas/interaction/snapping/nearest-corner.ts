import { type PagePoint, pointDistance } from '@/core/geometry/points'
import { type EdgeRect, intersectRects, rectContainsPoint, squareAroundPoint } from '@/core/geometry/rectangles'
import { closestPointOnSegment } from '@/core/geometry/segments'
import type { DrawnCorner } from '@/pdf-worker/contract'
import { CORNER_DISTANCE, type ContentTargets } from './content-points'
import type { MovingPoint } from './snap-points'

/** Screen pixels. Hatches, dashes and symbols have thousands of corners, but their lines are shorter. */
const LONG_LINE = 20
/** Screen pixels. Walls come in pieces, between doors and windows. */
const WALL_PIECE = 14
/** By so many screen pixels, some corners count as nearer than others. */
const LEADS = {
  /** Two long lines meet: rooms and axes. */
  long: 2,
  /** The other side of a wall */
  wall: 1,
  /** Two short ones end in each other: columns, not hatches. */
  bend: 0.5,
  /** What fills a wall ends everywhere along it: anything else is meant rather. */
  hatch: -2,
  /** Whatever else the drawing offers: middles of lines, also of what fills a wall, and ends beside narrow gaps */
  other: -3,
}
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

interface Corner {
  readonly at: PagePoint
  /** In screen pixels */
  readonly lead: number
}

/** Where lines from the starts meet walls at right angles: so thick is a wall. */
function rightAngles({ drawn, starts, isLine, scale }: Aim): Corner[] {
  const walls = isLine ? drawn.lines.filter((line) => pointDistance(...line) * scale >= WALL_PIECE) : []
  return starts.flatMap((start) =>
    walls.flatMap((line) => {
      const at = closestPointOnSegment<'page'>(line, start)
      // Beside the line, that is its end.
      if (line.includes(at)) return []
      return { at, lead: pointDistance(start, at) * scale < LONG_LINE ? LEADS.wall : 0 }
    }),
  )
}

function leadOf({ length, isBend, isOfHatch }: DrawnCorner, scale: number): number {
  const ofHatch = isOfHatch ? LEADS.hatch : 0
  if (length * scale >= LONG_LINE) return LEADS.long + ofHatch
  return ofHatch + (isBend ? LEADS.bend : 0)
}

const isCorner = ({ isCenter, type }: MovingPoint) => !isCenter && type !== 'middle' && type !== 'caption'

/** How far around the pointer all corners of the drawing are known: it has gone on since they were looked for. */
const knownAround = ({ pointer, drawn, scale }: Aim): number =>
  CORNER_DISTANCE / scale -
  Math.min(...drawn.searched.map(({ x, y }) => Math.max(Math.abs(x - pointer.x), Math.abs(y - pointer.y))))

/** The corner at which the pointer aims: within the limit along both axes */
export function nearestCorner(
  markupPoints: readonly MovingPoint[],
  aim: Aim,
  view: EdgeRect<'page'>,
  limit: number,
): PagePoint | undefined {
  const { pointer, drawn, starts, scale } = aim
  const within = (distance: number) => {
    const reach = distance >= 0 && intersectRects(view, squareAroundPoint<'page'>(pointer, 2 * distance))
    return ({ at }: Corner) => reach && rectContainsPoint(reach, at)
  }
  const ofMarkups = markupPoints.filter(isCorner).map((at) => ({ at, lead: 0 }))
  const ofDrawing: Corner[] = [
    ...drawn.corners.map((at) => ({ at, lead: leadOf(at, scale) })),
    ...rightAngles(aim),
    ...drawn.points.map((at) => ({ at, lead: LEADS.other })),
  ]
  // Else quick hands would get one that they have passed.
  const known = Math.min(limit, knownAround(aim))
  let nearest: PagePoint | undefined
  let least = Number.POSITIVE_INFINITY
  for (const { at, lead } of [...ofMarkups.filter(within(limit)), ...ofDrawing.filter(within(known))]) {
    const distance = pointDistance(at, pointer) * scale - lead
    if (distance >= least || starts.some((start) => pointDistance(start, at) * scale < SAME_PLACE)) continue
    nearest = at
    least = distance
  }
  return nearest
}
