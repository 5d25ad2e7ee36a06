import { UnexpectedError } from '@/core/errors'
import { angleBetween, normalizeRadians, rotatePoint } from '@/core/geometry/angles'
import { type Path, type PathCommand, pathCommands } from '@/core/geometry/path-commands'
import { cross, type Point, pointBeyond, pointDistance, roundPoint, subtractPoints } from '@/core/geometry/points'

const { MVec2, AVec2 } = pathCommands

/** Bumps overlap a little: their centres stand about 5/6 of a diameter apart. */
const SPACING = 5 / 6
/** Each bump runs on into the next one by this angle. */
const CURL_ANGLE = (2 * Math.PI) / 16

/**
 * The centres of the bumps along the edges, beginning with the edge that closes the shape. Each edge spreads its bumps
 * evenly, or the last one would be squeezed into the corner.
 */
function bumpCentres(corners: readonly PathCommand[], radius: number): Point[] {
  const spacing = 2 * radius * SPACING
  const centres: Point[] = []
  let from = corners.at(-1)
  for (const to of corners) {
    if (!from || from.type === 'Z' || to.type === 'Z') throw new UnexpectedError('Invalid cloud path')
    const length = pointDistance(from, to)
    // Up to a tenth more than the usual distance, neighbours still overlap well.
    const count = Math.ceil(length / spacing - 0.1)
    for (let index = 0; index < count; index++) {
      centres.push(roundPoint(pointBeyond(from, to, (-length * index) / count)))
    }
    from = to
  }
  return centres
}

/** Where the circles around two neighbours cross, to the left of the way from a to b. */
function bumpCrossing(a: Point, b: Point, radius: number): Point {
  const distance = pointDistance(a, b)
  const height = Math.sqrt(Math.max(0, radius ** 2 - (distance / 2) ** 2))
  return roundPoint({
    x: (a.x + b.x) / 2 - (height * (b.y - a.y)) / distance,
    y: (a.y + b.y) / 2 + (height * (b.x - a.x)) / distance,
  })
}

/**
 * Replaces the edges of a closed shape by arcs. They bulge to the left of the way along the edges: outwards for a shape
 * that runs clockwise in page space (y up), as the tools make them.
 */
export function cloudPath(path: Path, radius: number): PathCommand[] {
  const corners = path.at(-1)?.type === 'Z' ? path.slice(0, -1) : path
  const centres = bumpCentres(corners, radius)
  const outline: PathCommand[] = []
  const curls: PathCommand[] = []
  centres.forEach((centre, index) => {
    const previous = centres.at(index - 1) ?? centre
    const next = centres[(index + 1) % centres.length] ?? centre
    const start = bumpCrossing(previous, centre, radius)
    const end = bumpCrossing(centre, next, radius)
    // Where the outline turns inwards, the neighbours may cover the bump: what is left of it is a short link.
    const bulges = cross(subtractPoints(centre, previous), subtractPoints(next, centre)) < 0
    const sweptAngle = normalizeRadians(angleBetween(centre, start) - angleBetween(centre, end))
    if (index === 0) outline.push(MVec2(start))
    outline.push(AVec2(end, radius, radius, bulges && sweptAngle > Math.PI ? 1 : 0))
    curls.push(MVec2(end), AVec2(rotatePoint(end, -CURL_ANGLE, centre), radius))
  })
  return [...outline, ...curls]
}
