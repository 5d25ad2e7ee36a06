import { clipperDifference, clipperInflate, clipperUnion, EndType, JoinType } from './clipper'
import {
  type ArcCommand,
  type CloseCommand,
  type CubicCommand,
  type LineCommand,
  type MoveCommand,
  type Path,
  pathCommands,
} from './path-commands'
import { type Point, pointDistance, pointsEqual } from './points'
import { type Polygons, type Ring, sampleCubic, toFixedPoint, toFixedPointPoint } from './polygons'
import { boundsOfPoints, type EdgeRect } from './rectangles'

const { C, L } = pathCommands

/** An arc as cubic curves, each at most a quarter turn. */
function arcToCurves(from: Point, arc: ArcCommand): (CubicCommand | LineCommand)[] {
  let { rx, ry } = arc
  const phi = (arc.t * Math.PI) / 180
  const [cos, sin] = [Math.cos(phi), Math.sin(phi)]
  const dx = (from.x - arc.x) / 2
  const dy = (from.y - arc.y) / 2
  if ((!dx && !dy) || !rx || !ry) return [L(arc.x, arc.y)]
  const x = cos * dx + sin * dy
  const y = cos * dy - sin * dx
  // Radii too short to reach from end to end grow until they do.
  const stretch = Math.sqrt(Math.max(1, (x * x) / (rx * rx) + (y * y) / (ry * ry)))
  rx = Math.abs(rx) * stretch
  ry = Math.abs(ry) * stretch
  const rest = (rx * ry) ** 2 - (rx * y) ** 2 - (ry * x) ** 2
  const factor = (arc.la === arc.s ? -1 : 1) * Math.sqrt(Math.max(0, rest / ((rx * y) ** 2 + (ry * x) ** 2)))
  const centreX = (factor * rx * y) / ry
  const centreY = (-factor * ry * x) / rx
  const start = Math.atan2((y - centreY) / ry, (x - centreX) / rx)
  let sweep = Math.atan2((-y - centreY) / ry, (-x - centreX) / rx) - start
  if (arc.s && sweep < 0) sweep += 2 * Math.PI
  if (!arc.s && sweep > 0) sweep -= 2 * Math.PI
  const steps = Math.max(1, Math.ceil(Math.abs(sweep) / (Math.PI / 2) - 1e-9))
  const step = sweep / steps
  const handle = (4 / 3) * Math.tan(step / 4)
  const place = (px: number, py: number) =>
    [
      cos * (px * rx + centreX) - sin * (py * ry + centreY) + (from.x + arc.x) / 2,
      sin * (px * rx + centreX) + cos * (py * ry + centreY) + (from.y + arc.y) / 2,
    ] as const
  return Array.from({ length: steps }, (_, index) => {
    const a = start + index * step
    const b = a + step
    return C(
      ...place(Math.cos(a) - handle * Math.sin(a), Math.sin(a) + handle * Math.cos(a)),
      ...place(Math.cos(b) + handle * Math.sin(b), Math.sin(b) - handle * Math.cos(b)),
      ...place(Math.cos(b), Math.sin(b)),
    )
  })
}

/** The same path without quadratic curves and arcs, which not every file format knows. */
export function toCubicPath(path: Path): (MoveCommand | LineCommand | CubicCommand | CloseCommand)[] {
  let from: Point = { x: 0, y: 0 }
  return path.flatMap((command) => {
    const start = from
    if (command.type !== 'Z') from = command
    if (command.type === 'A') return arcToCurves(start, command)
    return command.type === 'Q' ? pathCommands.CFromQ(command, start) : command
  })
}

/** Where a curve's coordinate turns round, as shares of the way along it. */
function turningPoints(a: number, b: number, c: number, d: number): number[] {
  const square = d - a + 3 * (b - c)
  const linear = 2 * (a - 2 * b + c)
  const constant = b - a
  if (Math.abs(square) < 1e-9) return linear ? [-constant / linear] : []
  const root = Math.sqrt(linear * linear - 4 * square * constant)
  return [(-linear + root) / (2 * square), (-linear - root) / (2 * square)]
}

const pointOnCurve = (from: Point, { x1, y1, x2, y2, x, y }: CubicCommand, t: number): Point => {
  const u = 1 - t
  const [a, b, c, d] = [u * u * u, 3 * t * u * u, 3 * t * t * u, t * t * t]
  return { x: a * from.x + b * x1 + c * x2 + d * x, y: a * from.y + b * y1 + c * y2 + d * y }
}

/** Of all that lies on the path, where `pathBounds` looks at the ends of its curves only. */
export function curveBounds(path: Path): EdgeRect {
  const points: Point[] = []
  let from: Point = { x: 0, y: 0 }
  for (const command of toCubicPath(path)) {
    if (command.type === 'Z') continue
    if (command.type === 'C') {
      const { x1, y1, x2, y2, x, y } = command
      for (const t of [...turningPoints(from.x, x1, x2, x), ...turningPoints(from.y, y1, y2, y)]) {
        if (t > 0 && t < 1) points.push(pointOnCurve(from, command, t))
      }
    }
    points.push(command)
    from = command
  }
  return boundsOfPoints(points)
}

/** Flat to a few hundredths of a point at any size. The ring of a closed part ends where it begins. */
function flatten(path: Path): Polygons {
  const rings: Ring[] = []
  let from: Point = { x: 0, y: 0 }
  for (const command of toCubicPath(path)) {
    if (command.type === 'M') rings.push([])
    const ring = rings.at(-1)
    if (command.type === 'Z') {
      if (ring?.[0]) ring.push(ring[0])
      continue
    }
    if (command.type === 'C') {
      const { x1, y1, x2, y2 } = command
      const length = pointDistance(from, { x: x1, y: y1 }) + pointDistance({ x: x1, y: y1 }, { x: x2, y: y2 })
      const points = sampleCubic<Point[]>([from], command, 1, Math.ceil(3 * Math.sqrt(length)) + 1)
      ring?.push(...points.slice(2).map(toFixedPointPoint))
    } else ring?.push(toFixedPointPoint(command))
    from = command
  }
  return rings.filter((ring) => ring.length > 2)
}

function isOpen(ring: Ring): boolean {
  const [first, last] = [ring[0], ring.at(-1)]
  return first !== undefined && last !== undefined && !pointsEqual(first, last)
}

/** What a stroke of this width along a closed path leaves free inside it. */
export function insideOfStroke(path: Path, strokeWidth: number, miterLimit: number): Polygons {
  const rings = flatten(path)
  const half = toFixedPoint(strokeWidth / 2)
  // Joined first: rings that run round in opposite ways would grow where others shrink.
  const inside = clipperInflate(clipperUnion(rings), -half, JoinType.Miter, EndType.Polygon, miterLimit)
  // Between its bumps, the line of a cloud curls into the shape.
  const curls = rings.filter(isOpen)
  return curls.length ? clipperDifference(inside, clipperInflate(curls, half, JoinType.Round, EndType.Round)) : inside
}
