import type { Point } from '@/core/geometry/points'
import { type EdgeRect, inflateRect, rectContainsPoint, squareAroundPoint } from '@/core/geometry/rectangles'
import type { Segment } from '@/core/geometry/segments'
import type { DrawnCorner, DrawnCorners } from './contract'
import type { LineGrid } from './line-grid'

/** In points of the page. Many programs write each dash as a line of its own: it goes on over gaps up to this. */
const WIDEST_GAP = 5
/** Drawings are never quite exact: so near, lines lie on one another, or meet. */
const [SAME_LINE, TOUCH] = [0.05, 0.5]
/** The sine of the least angle between lines that cross. Between smaller ones, the place would be anywhere. */
const LEAST_TURN = 0.02
/** Where more pass by, the shorter ones are but a grey surface on the screen. */
const MOST_LINES = 60

interface DrawnLine extends Point {
  /** Its direction, as long as 1 */
  readonly dx: number
  readonly dy: number
  readonly length: number
  /** How far it is drawn along its direction, or goes on over gaps */
  from: number
  to: number
}

/** The lines that pass near the box, or begin behind a gap; the longest of them, where they are too many. */
function linesNear(grid: LineGrid, box: EdgeRect): DrawnLine[] {
  const lines: DrawnLine[] = []
  grid.eachNear(inflateRect(box, WIDEST_GAP), (x, y, x2, y2) => {
    const length = Math.sqrt((x2 - x) ** 2 + (y2 - y) ** 2)
    const dx = (x2 - x) / (length || 1)
    const dy = (y2 - y) / (length || 1)
    lines.push({ x, y, dx, dy, length, from: 0, to: length })
  })
  if (lines.length <= MOST_LINES) return lines
  const [least = 0] = Float64Array.from(lines, ({ length }) => length)
    .sort()
    .slice(-MOST_LINES)
  return lines.filter(({ length }) => length >= least).slice(0, MOST_LINES)
}

const pointAlong = ({ x, y, dx, dy }: DrawnLine, distance: number): Point => ({
  x: x + distance * dx,
  y: y + distance * dy,
})

/** How far beside a line a point lies */
const besides = (line: DrawnLine, x: number, y: number) => Math.abs((x - line.x) * line.dy - (y - line.y) * line.dx)

/** The sine of the angle from one to the other */
const turnBetween = (line: DrawnLine, other: DrawnLine) => line.dx * other.dy - line.dy * other.dx

/** Lets a line reach over a gap behind which a parallel one goes on. */
function reachOverGap(line: DrawnLine, other: DrawnLine): void {
  if (other.length === 0 || besides(line, other.x, other.y) > SAME_LINE) return
  const { x, y } = pointAlong(other, other.length)
  if (besides(line, x, y) > SAME_LINE) return
  const start = (other.x - line.x) * line.dx + (other.y - line.y) * line.dy
  const end = (x - line.x) * line.dx + (y - line.y) * line.dy
  const [ahead, behind] = [Math.min(start, end) - line.length, -Math.max(start, end)]
  if (ahead > SAME_LINE && ahead <= WIDEST_GAP) line.to = Math.max(line.to, line.length + ahead)
  if (behind > SAME_LINE && behind <= WIDEST_GAP) line.from = Math.min(line.from, -behind)
}

const isDrawnAt = ({ from, to }: DrawnLine, distance: number) => distance >= from - TOUCH && distance <= to + TOUCH

const isEndAt = ({ length }: DrawnLine, distance: number) => distance < TOUCH || distance > length - TOUCH

/** Always of one form: there are thousands, and spreading points into them takes ten times as long. */
const cornerAt = (
  { x, y, dx, dy }: DrawnLine,
  distance: number,
  kind: DrawnCorner['kind'],
  length = 0,
): DrawnCorner => ({ x: x + distance * dx, y: y + distance * dy, kind, length })

/** Where two lines cross, or nearly meet */
function crossingOf(line: DrawnLine, other: DrawnLine): DrawnCorner | undefined {
  const turn = turnBetween(line, other)
  if (Math.abs(turn) < LEAST_TURN) return undefined
  const acrossX = other.x - line.x
  const acrossY = other.y - line.y
  const distance = (acrossX * other.dy - acrossY * other.dx) / turn
  if (!isDrawnAt(line, distance)) return undefined
  const otherDistance = (acrossX * line.dy - acrossY * line.dx) / turn
  if (!isDrawnAt(other, otherDistance)) return undefined
  const isBend = isEndAt(line, distance) && isEndAt(other, otherDistance)
  return cornerAt(line, distance, isBend ? 'bend' : 'corner', Math.min(line.length, other.length))
}

function reachOverGaps(lines: readonly DrawnLine[]): void {
  for (const line of lines) {
    for (const other of lines) {
      if (other === line) break
      if (Math.abs(turnBetween(line, other)) > LEAST_TURN) continue
      reachOverGap(line, other)
      reachOverGap(other, line)
    }
  }
}

function cornersOf(lines: readonly DrawnLine[], box: EdgeRect): DrawnCorner[] {
  const corners: DrawnCorner[] = []
  for (const line of lines) {
    for (const other of lines) {
      if (other === line) break
      const crossing = crossingOf(line, other)
      if (crossing) corners.push(crossing)
    }
  }
  for (const line of lines) {
    const { from, to, length } = line
    corners.push(cornerAt(line, 0, from === 0 ? 'corner' : 'gap'))
    if (length === 0) continue
    corners.push(cornerAt(line, length, to === length ? 'corner' : 'gap'))
    corners.push(cornerAt(line, length / 2, 'middle'))
  }
  return corners.filter((corner) => rectContainsPoint(box, corner))
}

/** Corners within reach of the points, along both axes, and the lines that pass there. */
export function findCorners(grid: LineGrid, points: readonly Point[], reach: number): DrawnCorners {
  const around = points.map((point) => {
    const box = squareAroundPoint(point, 2 * reach)
    const lines = linesNear(grid, box)
    reachOverGaps(lines)
    return { corners: cornersOf(lines, box), lines }
  })
  return {
    corners: around.flatMap(({ corners }) => corners),
    lines: around.flatMap(({ lines }) =>
      lines
        .filter(({ length }) => length > 0)
        .map((line): Segment<'page'> => [pointAlong(line, line.from), pointAlong(line, line.to)]),
    ),
  }
}
