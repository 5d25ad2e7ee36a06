import { UnexpectedError } from '@/core/errors'
import { rotatePoint } from '@/core/geometry/angles'
import { type PathCommand, pathCommands } from '@/core/geometry/path-commands'
import { type Point, pointBeyond, pointDistance } from '@/core/geometry/points'

const { MVec2, LVec2, AVec2, Z } = pathCommands

/** Half the opening of an arrow head. */
const ARROW_ANGLE = Math.PI / 6

export interface LineEndOptions {
  /** Measurements keep the full head on a short line: it stands for the measured point, not for a direction. */
  readonly preventShrinking?: boolean
}

/** How an end lies on its line: at the point, pushed out by a stroke width, or pulled in by one. */
export type LineEndMode = 'normal' | 'flipped' | 'none'

/** The commands of a cap and the point where the line has to stop so that it meets the cap cleanly. */
export type LineEnd = [commands: PathCommand[], lineStop: Point]

type LineEndShape = (from: Point, at: Point, width: number, options?: LineEndOptions) => LineEnd

function arrowHeadLength(width: number, length: number, options?: LineEndOptions): number {
  return options?.preventShrinking ? 8 * width : Math.min(8 * width, 0.4 * length)
}

export function arrowHeadHeight(width: number, length: number, options?: LineEndOptions): number {
  return arrowHeadLength(width, length, options) * Math.cos(ARROW_ANGLE)
}

export function arrowHeadHalfWidth(width: number, length: number, options?: LineEndOptions): number {
  return arrowHeadLength(width, length, options) * Math.sin(ARROW_ANGLE)
}

const headLength = (from: Point, at: Point, width: number, options?: LineEndOptions) =>
  arrowHeadLength(width, pointDistance(from, at), options)

const back = (from: Point, at: Point, distance: number) => pointBeyond(at, from, -distance)
const ahead = (from: Point, at: Point, distance: number) => pointBeyond(at, from, distance)

/** A straight stroke through the end point, turned by the angle against the line. */
function strokeThrough(from: Point, at: Point, length: number, angle: number): PathCommand[] {
  const tip = ahead(from, at, length / 2)
  return [MVec2(rotatePoint(tip, angle, at)), LVec2(rotatePoint(tip, angle + Math.PI, at))]
}

/** Two arms that meet in `tip` and reach back along the line, or ahead of it for a reversed head. */
function arrowArms(from: Point, at: Point, length: number, angle: number, tip = at): PathCommand[] {
  const tail = back(from, at, length)
  return [MVec2(rotatePoint(tail, -angle, at)), LVec2(tip), LVec2(rotatePoint(tail, angle, at))]
}

const bar =
  (factor: number): LineEndShape =>
  (from, at, width, options) => [
    strokeThrough(from, at, headLength(from, at, width, options) * factor, Math.PI / 2),
    at,
  ]

const slash =
  (angle: number): LineEndShape =>
  (from, at, width, options) => [strokeThrough(from, at, headLength(from, at, width, options) * Math.SQRT2, angle), at]

const openArrow: LineEndShape = (from, at, width, options) => [
  arrowArms(from, at, headLength(from, at, width, options), ARROW_ANGLE),
  at,
]

const reversedOpenArrow: LineEndShape = (from, at, width, options) => [
  arrowArms(from, at, headLength(from, at, width, options), Math.PI - ARROW_ANGLE),
  at,
]

/** An open arrow that stops short of the bar in front of it, so that the tip doesn't poke through. */
const arrowBehindBar: LineEndShape = (from, at, width, options) => [
  arrowArms(from, at, headLength(from, at, width, options), ARROW_ANGLE, back(from, at, (width * 2) / 3)),
  at,
]

/** Each shape starts where the one before it lets the line stop. */
const combine =
  (...shapes: LineEndShape[]): LineEndShape =>
  (from, at, width, options) =>
    shapes.reduce<LineEnd>(
      ([commands, stop], shape) => {
        const [more, next] = shape(from, stop, width, options)
        return [[...commands, ...more], next]
      },
      [[], at],
    )

const none: LineEndShape = (_from, at) => [[], at]

export const LINE_END_SHAPES = {
  none,
  butt: bar(1),
  openArrow,
  closedArrow(from, at, width, options) {
    const length = 0.9 * headLength(from, at, width, options)
    return [[...arrowArms(from, at, length, ARROW_ANGLE), Z()], back(from, at, length * Math.cos(ARROW_ANGLE))]
  },
  reversedOpenArrow,
  reversedClosedArrow(from, at, width, options) {
    const [arms, stop] = reversedOpenArrow(from, at, width, options)
    return [[...arms, Z()], stop]
  },
  circle(from, at, width, options) {
    const radius = (headLength(from, at, width, options) / 4) * 1.1
    const centre = back(from, at, radius)
    const far = back(from, at, 2 * radius)
    const arcTo = (point: Point) => AVec2(point, radius)
    return [
      [
        MVec2(at),
        arcTo(rotatePoint(at, -Math.PI / 2, centre)),
        arcTo(far),
        arcTo(rotatePoint(at, Math.PI / 2, centre)),
        arcTo(at),
        Z(),
      ],
      far,
    ]
  },
  diamond(from, at, width, options) {
    const radius = (headLength(from, at, width, options) / 4) * 1.333
    const centre = back(from, at, radius)
    const far = back(from, at, 2 * radius)
    return [
      [
        MVec2(at),
        LVec2(rotatePoint(at, -Math.PI / 2, centre)),
        LVec2(far),
        LVec2(rotatePoint(at, Math.PI / 2, centre)),
        Z(),
      ],
      far,
    ]
  },
  square(from, at, width, options) {
    const radius = headLength(from, at, width, options) / 4
    const centre = back(from, at, radius)
    const corner = ahead(from, centre, radius * Math.SQRT2)
    const turned = (quarterTurns: number) => rotatePoint(corner, (quarterTurns * Math.PI) / 4, centre)
    return [[MVec2(turned(1)), LVec2(turned(3)), LVec2(turned(-3)), LVec2(turned(-1)), Z()], back(from, at, 2 * radius)]
  },
  slash: slash((2 * Math.PI) / 7),
  measurement: combine(bar(1), arrowBehindBar),
  measurementSlash: combine(bar(1.5), slash(Math.PI / 4)),
  measurementButt: bar(1.5),
} satisfies Record<string, LineEndShape>

type LineEndShapeName = keyof typeof LINE_END_SHAPES

/** What records carry: files and older records also hold 0, nothing, or names that nobody draws. */
export type LineEndStyle = LineEndShapeName | (string & {}) | 0 | null | undefined

const isShapeName = (style: LineEndStyle): style is LineEndShapeName =>
  typeof style === 'string' && Object.hasOwn(LINE_END_SHAPES, style)

export function drawLineEnd(
  from: Point,
  at: Point,
  width: number,
  style: LineEndStyle,
  options?: LineEndOptions,
): LineEnd {
  return LINE_END_SHAPES[isShapeName(style) ? style : 'none'](from, at, width, options)
}

function shiftLineEnd(point: Point, other: Point, width: number, mode: LineEndMode): Point {
  if (mode === 'normal') return point
  return pointBeyond(point, other, mode === 'flipped' ? width : -width)
}

type EndPoint = Extract<PathCommand, { type: 'M' | 'L' }>

const isEndPoint = (command: PathCommand): command is EndPoint => command.type === 'M' || command.type === 'L'

/** The last point of a path. A line can only end in a straight piece: its cap would not know its direction otherwise. */
function getPathEnd(path: readonly PathCommand[]): EndPoint | undefined {
  const last = path.at(-1)
  const end = last?.type === 'Z' && path.length > 1 ? path.at(-2) : last
  if (!end || isEndPoint(end)) return end
  throw new UnexpectedError(`IMPOSSIBLE: Got end with type ${end.type}, path line will be ill-formed`).withData({
    end,
    n: path.length,
  })
}

export interface LineDrawable {
  readonly line: PathCommand[]
  readonly startCap: PathCommand[]
  readonly endCap: PathCommand[]
  readonly ends: PathCommand[]
  /** Short pieces outside the line that lead to arrows which point inwards. */
  readonly stubs: PathCommand[]
  readonly full: PathCommand[]
}

export interface LineEndSettings extends LineEndOptions {
  readonly startStyle?: LineEndStyle
  readonly endStyle?: LineEndStyle
  readonly startMode?: LineEndMode
  readonly endMode?: LineEndMode
}

/** A straight line with a cap at each end. */
export function lineWithEnds(path: readonly PathCommand[], width: number, settings: LineEndSettings): LineDrawable {
  const [startPoint] = path
  const endPoint = getPathEnd(path)
  if (!startPoint || startPoint.type === 'Z' || !endPoint) {
    throw new UnexpectedError('IMPOSSIBLE - path points are undefined, path line will be ill-formed').withData({
      startPoint,
      endPoint,
      path,
    })
  }
  const { startStyle, endStyle, startMode = 'normal', endMode = 'normal' } = settings
  const start = shiftLineEnd(startPoint, endPoint, width, startMode)
  const end = shiftLineEnd(endPoint, startPoint, width, endMode)
  const [startCap, lineStart] = drawLineEnd(end, start, width, startStyle, settings)
  const [endCap, lineEnd] = drawLineEnd(start, end, width, endStyle, settings)
  const line = [MVec2(lineStart), LVec2(lineEnd)]

  const stubLength = 2 * arrowHeadHeight(width, pointDistance(lineStart, lineEnd), settings) - width
  const stubs: PathCommand[] = []
  if (startMode === 'flipped') stubs.push(MVec2(pointBeyond(start, lineEnd, stubLength)), LVec2(lineStart))
  if (endMode === 'flipped') stubs.push(MVec2(pointBeyond(end, lineStart, stubLength)), LVec2(lineEnd))

  return { line, startCap, endCap, ends: [...startCap, ...endCap], stubs, full: [...startCap, ...line, ...endCap] }
}
