/*
 * Turns SVG path text into lists of plain command objects and back, and maps, rounds, simplifies
 * and measures such lists. Coordinates are absolute throughout, and a command holds only its end,
 * so whatever needs its start takes it from the command before. Functions ending in Mut write into
 * the commands they are given, while mapping builds new ones. All closing commands made here are
 * one shared frozen object, which is why code that writes coordinates has to pass them by first.
 */
import { BadInputError, UnexpectedError } from '@/core/errors'
import { roundTo, SQRT2 } from '@/core/values/numbers'
import { type Matrix2D, transformXY } from './matrices'
import type { Point } from './points'
import { type Quad, quadToPoints } from './quads'
import { type EdgeRect, extendRectToPointsMut, makeRect, rectCorners } from './rectangles'

export interface MoveCommand {
  readonly type: 'M'
  readonly x: number
  readonly y: number
}
export interface LineCommand {
  readonly type: 'L'
  readonly x: number
  readonly y: number
}
export interface QuadraticCommand {
  readonly type: 'Q'
  readonly x1: number
  readonly y1: number
  readonly x: number
  readonly y: number
}
/**
 * The first control point shapes the departure from the previous end point, the second the arrival
 * at x, y.
 */
export interface CubicCommand {
  readonly type: 'C'
  readonly x1: number
  readonly y1: number
  readonly x2: number
  readonly y2: number
  readonly x: number
  readonly y: number
}
export interface ArcCommand {
  readonly type: 'A'
  readonly x: number
  readonly y: number
  readonly rx: number
  readonly ry: number
  /** Rotation of the x axis in degrees. */
  readonly t: number
  /** Large-arc flag. */
  readonly la: number
  /** Sweep flag. */
  readonly s: number
}
export interface CloseCommand {
  readonly type: 'Z'
}

/**
 * Everything but Z has x and y for its end point; rounding, mapping and bounds rely on that after
 * testing for Z alone.
 */
export type PathCommand = MoveCommand | LineCommand | QuadraticCommand | CubicCommand | ArcCommand | CloseCommand
export type Path = readonly PathCommand[]

/** Shorthands that only `normalizePathCommands` understands. */
export interface HorizontalCommand {
  readonly type: 'H'
  readonly x: number
}
export interface VerticalCommand {
  readonly type: 'V'
  readonly y: number
}

/**
 * Lifts readonly for the type checker only. A frozen object still throws when it is written to.
 */
type Mutable<T> = { -readonly [K in keyof T]: T[K] }

const CLOSE: CloseCommand = Object.freeze({ type: 'Z' })

const M = (x: number, y: number): MoveCommand => ({ type: 'M', x, y })
const L = (x: number, y: number): LineCommand => ({ type: 'L', x, y })
const Q = (x1: number, y1: number, x: number, y: number): QuadraticCommand => ({ type: 'Q', x1, y1, x, y })
const C = (x1: number, y1: number, x2: number, y2: number, x: number, y: number): CubicCommand => ({
  type: 'C',
  x1,
  y1,
  x2,
  y2,
  x,
  y,
})
/**
 * The end point comes first here, though SVG text puts it last. With one radius the arc is
 * circular.
 */
const A = (x: number, y: number, rx: number, ry = rx, la = 0, s = 0, t = 0): ArcCommand => ({
  type: 'A',
  x,
  y,
  rx,
  ry,
  t,
  la,
  s,
})

/**
 * These write text straight from numbers, without a command object in between and without
 * rounding.
 */
const MString = (x: number, y: number) => `M${x},${y}`
const LString = (x: number, y: number) => `L${x},${y}`
const QString = (x1: number, y1: number, x: number, y: number) => `Q${x1},${y1},${x},${y}`
const CString = (x1: number, y1: number, x2: number, y2: number, x: number, y: number) =>
  `C${x1},${y1},${x2},${y2},${x},${y}`
const ZString = () => 'Z'

/**
 * There is no default case: a new command type needs its own one here, or undefined would end up
 * in the path text.
 */
function commandToString(command: PathCommand): string {
  switch (command.type) {
    case 'M':
      return MString(command.x, command.y)
    case 'L':
      return LString(command.x, command.y)
    case 'Q':
      return QString(command.x1, command.y1, command.x, command.y)
    case 'C':
      return CString(command.x1, command.y1, command.x2, command.y2, command.x, command.y)
    case 'A': {
      // The order of SVG: radii, rotation, flags, then the end point.
      const { rx, ry, t, la, s, x, y } = command
      return `A${rx},${ry},${t},${la},${s},${x},${y}`
    }
    case 'Z':
      return ZString()
  }
}

/** Only absolute commands, and no arcs: what the application writes itself. */
function fromTypeAndValues(letter: string, values: readonly number[], previous?: PathCommand): PathCommand | undefined {
  // Has to come before the values are looked at, since closing has none.
  if (letter === 'z' || letter === 'Z') return CLOSE
  const [a, b, c, d, e, f] = values
  if (a === undefined) return undefined
  // A Z has no coordinates, so H or V directly after it finds no point to start from and yields
  // undefined.
  const from = previous && previous.type !== 'Z' ? previous : undefined
  if (letter === 'H') return from && L(a, from.y)
  if (letter === 'V') return from && L(from.x, a)
  if (b === undefined) return undefined
  if (letter === 'M') return M(a, b)
  if (letter === 'L') return L(a, b)
  if (c === undefined || d === undefined) return undefined
  if (letter === 'Q') return Q(a, b, c, d)
  if (letter === 'C' && e !== undefined && f !== undefined) return C(a, b, c, d, e, f)
  // Letters without a rule above end here, among them all lower-case ones but z. The caller turns
  // undefined into an error.
  return undefined
}

/**
 * The factor is the number of steps in a unit: with 100, 1.234 becomes 1.23. The command itself is
 * changed and returned.
 */
function roundMut(command: PathCommand, factor = 100): PathCommand {
  if (command.type === 'Z') return command
  // The same object under a writable type, so that what is assigned below lands in the command.
  const target: Mutable<typeof command> = command
  target.x = roundTo(target.x, factor)
  target.y = roundTo(target.y, factor)
  if (target.type === 'Q' || target.type === 'C') {
    target.x1 = roundTo(target.x1, factor)
    target.y1 = roundTo(target.y1, factor)
  }
  if (target.type === 'C') {
    target.x2 = roundTo(target.x2, factor)
    target.y2 = roundTo(target.y2, factor)
  }
  // Rotation and flags stay as they are; only lengths and positions are rounded.
  if (target.type === 'A') {
    target.rx = roundTo(target.rx, factor)
    target.ry = roundTo(target.ry, factor)
  }
  return command
}

/**
 * Mapping the control points maps the whole curve exactly, as the matrix is affine. Apart from the
 * shared Z the result is a new object, so callers may round it in place.
 */
function transform(command: PathCommand, matrix: Matrix2D): PathCommand {
  if (command.type === 'Z') return command
  const { x, y } = transformXY(command.x, command.y, matrix)
  switch (command.type) {
    case 'M':
      return M(x, y)
    case 'L':
      return L(x, y)
    case 'Q': {
      const control = transformXY(command.x1, command.y1, matrix)
      return Q(control.x, control.y, x, y)
    }
    case 'C': {
      const first = transformXY(command.x1, command.y1, matrix)
      const second = transformXY(command.x2, command.y2, matrix)
      return C(first.x, first.y, second.x, second.y, x, y)
    }
    case 'A':
      return { ...command, x, y }
  }
}

export const pathCommands = {
  M,
  MVec2: (p: Point) => M(p.x, p.y),
  MString,
  L,
  LVec2: (p: Point) => L(p.x, p.y),
  LString,
  Q,
  QString,
  C,
  CString,
  A,
  AVec2: (p: Point, rx: number, ry = rx, la = 0, s = 0, t = 0) => A(p.x, p.y, rx, ry, la, s, t),
  Z: () => CLOSE,
  ZString,
  LFromH: (h: HorizontalCommand, current: Point) => L(h.x, current.y),
  LFromV: (v: VerticalCommand, current: Point) => L(current.x, v.y),
  /** The same curve with two control points. */
  CFromQ: ({ x1, y1, x, y }: QuadraticCommand, current: Partial<Point>) =>
    C(((current.x ?? 0) + 2 * x1) / 3, ((current.y ?? 0) + 2 * y1) / 3, (x + 2 * x1) / 3, (y + 2 * y1) / 3, x, y),
  toString: commandToString,
  fromTypeAndValues,
  // Copies before rounding, so the given command stays unchanged.
  round: (command: PathCommand, factor = 100) => (command.type === 'Z' ? command : roundMut({ ...command }, factor)),
  roundMut,
  /** An arc keeps its radii and rotation: turn it into curves first where the matrix scales or turns. */
  transform,
}

export function pathToString(path: Path | string): string {
  if (typeof path === 'string') return path
  let text = ''
  for (const command of path) text += commandToString(command)
  return text
}

/**
 * A letter and all that follows up to the next one. The e isn't among the letters, so that an
 * exponent as in 1e1 stays with its number.
 */
const COMMAND_GROUP = /([astvzqmhlc])([^astvzqmhlc]*)/gi
/**
 * A sign or a second decimal point begins a new number: 1e1-2 gives 10 and -2, and .5.25 gives 0.5
 * and 0.25.
 */
const NUMBER = /-?\d*\.?\d+(?:e[-+]?\d+)?/gi

export function parseSvgPath(text: string): PathCommand[] {
  const commands: PathCommand[] = []
  for (const [group, letter = '', values = ''] of text.matchAll(COMMAND_GROUP)) {
    // The previous command is passed as already converted: in M0 0 H5 V7, H5 has become a line to
    // (5, 0), from which V7 takes its x.
    const command = fromTypeAndValues(letter, values.match(NUMBER)?.map(Number) ?? [], commands.at(-1))
    // One unreadable command rejects the whole text; no partial path is returned.
    if (!command) throw new Error(`Invalid SVG command or not enough arguments: "${group}"`)
    commands.push(command)
  }
  return commands
}

export const roundPath = (path: Path, factor = 100): PathCommand[] =>
  path.map((command) => pathCommands.round(command, factor))

/**
 * Commands that another path also holds change there too. Use `roundPath` where the original must
 * survive.
 */
export function roundPathMut<P extends Path>(path: P, factor = 100): P {
  for (const command of path) roundMut(command, factor)
  return path
}

/** Rounded to a hundredth: what is stored and drawn. */
export const transformPath = (path: Path, matrix: Matrix2D): PathCommand[] =>
  path.map((command) => roundMut(transform(command, matrix)))

/**
 * Keeps full precision, so several mappings in a row don't add up rounding errors.
 */
export const transformPathRaw = (path: Path, matrix: Matrix2D): PathCommand[] =>
  path.map((command) => transform(command, matrix))

type LooseCommand = PathCommand | HorizontalCommand | VerticalCommand | { readonly type: 'z' }

/** Moves, lines and cubic curves only; closing becomes a line back to the start. */
export function normalizePathCommands(path: readonly LooseCommand[]): (MoveCommand | LineCommand | CubicCommand)[] {
  // A path that doesn't begin with a move is measured from the origin.
  let start = { x: 0, y: 0 }
  let current = start
  return path.map((command) => {
    // The command must be resolved before `current` moves on, because Q, H and V depend on the end
    // of the one before.
    const normalized = normalizeCommand(command, current, start)
    current = { x: normalized.x, y: normalized.y }
    // Closing leaves the start alone: after M(1, 1) and later a z, drawing goes on from (1, 1).
    if (normalized.type === 'M') start = current
    return normalized
  })
}

function normalizeCommand(command: LooseCommand, current: Point, start: Point) {
  switch (command.type) {
    case 'M':
    case 'L':
    case 'C':
      // Handed on as the same object, not a copy: changing the result in place would change the
      // input as well.
      return command
    case 'z':
    case 'Z':
      return L(start.x, start.y)
    case 'Q':
      return pathCommands.CFromQ(command, current)
    case 'H':
      return pathCommands.LFromH(command, current)
    case 'V':
      return pathCommands.LFromV(command, current)
    // Arcs end up here, as do types that the declarations don't allow but data may contain.
    default:
      throw new BadInputError('BAD_INPUT_PATH_COMMAND', `Unknown command "${command.type}"`)
  }
}

/**
 * Yields the commands themselves, which serve as points through their x and y.
 */
function* endPoints(path: Path): Generator<Point> {
  for (const command of path) if (command.type !== 'Z') yield command
}

/** Of the end points: control points don't count. An empty path has infinite bounds. */
export const pathBounds = (path: Path): EdgeRect =>
  extendRectToPointsMut(
    makeRect(Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY),
    endPoints(path),
  )

/**
 * Without `moveFirst` the list begins with a line and can be appended to a path already begun. An
 * empty list stays empty even when closed.
 */
export function pointsToPath(points: readonly Point[], closed = false, moveFirst = true): PathCommand[] {
  const path: PathCommand[] = points.map(({ x, y }, index) => (index === 0 && moveFirst ? M(x, y) : L(x, y)))
  if (closed && path.length > 0) path.push(CLOSE)
  return path
}

export const rectToPath = (rect: EdgeRect, closed = true) => pointsToPath(rectCorners(rect), closed)
export const quadToPath = (quad: Quad, closed = true) => pointsToPath(quadToPoints(quad), closed)

/** From x0, y0, x1, y1, … */
export function verticesToPath(vertices: readonly number[], closed = true, moveFirst = true): PathCommand[] {
  if (vertices.length % 2 !== 0) throw new BadInputError('BAD_INPUT_VERTICES', 'Vertices must be even')
  const points: Point[] = []
  for (let i = 0; i < vertices.length; i += 2) points.push({ x: vertices[i] ?? 0, y: vertices[i + 1] ?? 0 })
  return pointsToPath(points, closed, moveFirst)
}

/**
 * Two cubic curves, the right half and the left half. Their control points lie 4/3 of the half width away from the
 * middle, so that halfway along each curve just touches the side of the box.
 */
export function ellipsePath(a: Point, b: Point, inscribed = true): PathCommand[] {
  // Inscribed, the ellipse touches the sides of the box. Otherwise both axes grow by √2, which
  // takes it through the corners.
  const growth = inscribed ? 1 : SQRT2
  const width = Math.abs(b.x - a.x)
  const height = Math.abs(b.y - a.y)
  const middle = Math.min(a.x, b.x) + width / 2
  const centreY = Math.min(a.y, b.y) + height / 2
  // Two thirds of the width is 4/3 of its half: a width of 30 gives 20, and a curve gets 3/4 of
  // that far, 15.
  const reach = ((width * 2) / 3) * growth
  const mid = roundTo(middle)
  const left = roundTo(middle - reach)
  const right = roundTo(middle + reach)
  const top = roundTo(centreY - (height / 2) * growth)
  const bottom = roundTo(centreY + (height / 2) * growth)
  // `ellipseCornersFromPath` depends on this order: right half first, running from top to bottom,
  // then the left half back up.
  return [M(mid, top), C(right, top, right, bottom, mid, bottom), C(left, bottom, left, top, mid, top), CLOSE]
}

/** The box of an `ellipsePath`; a path of another form is reported and gives two zero points. */
export function ellipseCornersFromPath(path: Path): [Point, Point] {
  const [start, right, left] = path
  // Only the kinds of the first three commands are tested, which also catches paths that are too
  // short.
  if (start?.type !== 'M' || right?.type !== 'C' || left?.type !== 'C') {
    new UnexpectedError('Invalid ellipse path structure').withData(path).captureInSentry()
    return [
      { x: 0, y: 0 },
      { x: 0, y: 0 },
    ]
  }
  // Undoes the 4/3 of `ellipsePath`: control points at 35 around a middle of 15 give (35 - 15) · 3
  // / 4 = 15, so the box runs from 0 to 30.
  const halfWidth = ((right.x1 - start.x) * 3) / 4
  // The right curve leaves at the top and the left one at the bottom, so their first control
  // points carry the two heights.
  return [
    { x: roundTo(start.x - halfWidth), y: roundTo(right.y1) },
    { x: roundTo(start.x + halfWidth), y: roundTo(left.y1) },
  ]
}
