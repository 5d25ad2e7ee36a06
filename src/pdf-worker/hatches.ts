import { nearlyEqual } from '@/core/values/numbers'
import type { LineVisitor } from './line-grid'

/** In points of the page. Lines that lie farther apart are things of their own. */
const WIDEST_SPACING = 9
/** In points of the page. So near, it is the same line: its next dash, its next piece, or all of it once more. */
const SAME_LINE = 0.2
/** Fewer spaces between lines are no hatch. */
const LEAST_SPACES = 3
/** Where a hatch meets corners and openings, some of its lines begin elsewhere. */
const REGULAR_SHARE = 0.7
/** As a part of the space between two lines: all that differs less is drawn alike. */
const TOLERANCE = 0.2
/**
 * Stairs, windows and the layers of a wall lie level with one another. A hatch does so only where it is drawn as a square
 * around the area that shows it: so many spaces long, and as many wide.
 */
const LEAST_SQUARE = 20
/** The sine of the least angle at which a line slants */
const LEAST_SLOPE = 0.02

interface DrawnLine {
  readonly x: number
  readonly y: number
  /** Its direction, as long as 1 */
  readonly dx: number
  readonly dy: number
  readonly length: number
}

function lineBetween(x: number, y: number, x2: number, y2: number): DrawnLine {
  const length = Math.sqrt((x2 - x) ** 2 + (y2 - y) ** 2)
  return { x, y, dx: (x2 - x) / (length || 1), dy: (y2 - y) / (length || 1), length }
}

const isSlanting = ({ dx, dy }: DrawnLine) => Math.min(Math.abs(dx), Math.abs(dy)) >= LEAST_SLOPE

/** Short lines are never quite parallel: their ends are rounded. */
const areParallel = (line: DrawnLine, other: DrawnLine) =>
  Math.abs(line.dx * other.dy - line.dy * other.dx) < 0.01 + 0.15 / Math.min(line.length, other.length)

/** How far beside a line another one begins */
const spaceBetween = (line: DrawnLine, { x, y }: DrawnLine) => Math.abs((x - line.x) * line.dy - (y - line.y) * line.dx)

/** How far along a line a point lies */
const along = (line: DrawnLine, x: number, y: number) => (x - line.x) * line.dx + (y - line.y) * line.dy

const isBeside = (line: DrawnLine, other: DrawnLine) =>
  isSlanting(other) && areParallel(line, other) && spaceBetween(line, other) <= WIDEST_SPACING

/** A line and its next piece, if it has come farther */
function joined(line: DrawnLine, { x, y, dx, dy, length }: DrawnLine): DrawnLine {
  const [endX, endY] = [x + length * dx, y + length * dy]
  return along(line, endX, endY) > line.length ? lineBetween(line.x, line.y, endX, endY) : line
}

/** How far the other line begins from right beside this one's end. Many programs draw every other line backwards. */
function shiftBetween(line: DrawnLine, other: DrawnLine): number {
  const isTurned = line.dx * other.dx + line.dy * other.dy < 0
  return Math.abs(along(line, other.x, other.y) - (isTurned ? line.length : 0))
}

/**
 * Hands on all lines but those of hatches. Nobody measures to these; they cross everything, and programs draw them far
 * beyond the area that shows them. They are known by how they are drawn: one after another, slanting and evenly spaced,
 * while the layers of a wall or a road are uneven.
 */
export class HatchFilter {
  /** x and y of both ends of each line in turn, for as long as they lie side by side */
  readonly #row: number[] = []
  /** Its room is kept for the next one: most rows are single lines. */
  #rowLength = 0
  #last: DrawnLine | undefined
  #spaces = 0
  #regularSpaces = 0
  /** Regular ones between long lines that lie level */
  #squareSpaces = 0
  /** The last two: some hatches are made of pairs. */
  #space = 0
  #spaceBefore = 0

  constructor(private readonly keep: LineVisitor) {}

  readonly add: LineVisitor = (x1, y1, x2, y2) => {
    const line = lineBetween(x1, y1, x2, y2)
    if (this.#last && !isBeside(this.#last, line)) this.end()
    if (!isSlanting(line)) return this.keep(x1, y1, x2, y2)
    this.#row[this.#rowLength++] = x1
    this.#row[this.#rowLength++] = y1
    this.#row[this.#rowLength++] = x2
    this.#row[this.#rowLength++] = y2
    this.#last = this.#last ? this.#goOn(this.#last, line) : line
  }

  /** Gives the line beside which the next one may lie. */
  #goOn(last: DrawnLine, line: DrawnLine): DrawnLine {
    const space = spaceBetween(last, line)
    if (space < SAME_LINE) return joined(last, line)
    const tolerance = TOLERANCE * space
    const isEven =
      this.#spaces === 0 ||
      nearlyEqual(this.#space, space, tolerance) ||
      nearlyEqual(this.#spaceBefore, space, tolerance)
    const isLevel = shiftBetween(last, line) <= tolerance
    if (isEven && !isLevel) this.#regularSpaces++
    if (isEven && isLevel && line.length > LEAST_SQUARE * space) this.#squareSpaces++
    this.#spaces++
    this.#spaceBefore = this.#space
    this.#space = space
    return line
  }

  /** To be called after the last line, too */
  end(): void {
    if (!this.#last) return
    const row = this.#row
    const regularSpaces = this.#regularSpaces + (this.#squareSpaces >= LEAST_SQUARE ? this.#squareSpaces : 0)
    const isHatch = this.#spaces >= LEAST_SPACES && regularSpaces >= REGULAR_SHARE * this.#spaces
    for (let line = 0; !isHatch && line < this.#rowLength; line += 4) {
      this.keep(row[line] ?? 0, row[line + 1] ?? 0, row[line + 2] ?? 0, row[line + 3] ?? 0)
    }
    this.#rowLength = 0
    this.#last = undefined
    this.#spaces = 0
    this.#regularSpaces = 0
    this.#squareSpaces = 0
    this.#space = 0
    this.#spaceBefore = 0
  }
}
