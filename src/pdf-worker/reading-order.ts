import { transformXY } from '@/core/geometry/matrices'
import { dot, type Point } from '@/core/geometry/points'
import { paragraphDirection, runBidiClass } from '@/core/text/bidi'
import { groupedBy } from '@/core/values/lists'
import type { EnginePage } from '@/engine/page'
import { readTextLines, type TextLine } from './text-lines'

/** Between two heights of the page. */
interface Band {
  readonly bottom: number
  readonly top: number
}

interface PlacedLine extends Band {
  readonly line: TextLine
  /** Where it begins, for whoever reads the page */
  readonly left: number
}

/** The side of the page that is up for whoever reads most of its letters. */
function findUp(lines: readonly TextLine[]): Point {
  let [x, y] = [0, 0]
  for (const { matrix, letters } of lines) {
    x += matrix[0] * letters.length
    y += matrix[1] * letters.length
  }
  return Math.abs(x) >= Math.abs(y) ? { x: 0, y: x < 0 ? -1 : 1 } : { x: y < 0 ? 1 : -1, y: 0 }
}

function bandOf({ matrix, bottom, top, letters }: TextLine, up: Point): Band {
  const ends = [letters[0]?.start ?? 0, letters.at(-1)?.end ?? 0]
  const heights = ends.flatMap((x) => [bottom, top].map((y) => dot(up, transformXY(x, y, matrix))))
  return { bottom: Math.min(...heights), top: Math.max(...heights) }
}

const isAbove = (a: Band, b: Band) => a.bottom >= b.top

/** For each band, what it and all before it cover. */
function growing(bands: readonly Band[]): Band[] {
  let all: Band = { bottom: Infinity, top: -Infinity }
  return bands.map(({ bottom, top }) => {
    all = { bottom: Math.min(all.bottom, bottom), top: Math.max(all.top, top) }
    return all
  })
}

const hasTurned = ({ letters }: TextLine) => letters.some(({ level }) => level % 2 === 1)
/** Numbers, times, or the sign between two results */
const isFigure = ({ line }: PlacedLine) => !line.letters.some(({ text }) => /[\p{L}\s]/u.test(text))
const hasWord = ({ line }: PlacedLine) => /\p{L}{2}/u.test(line.letters.map(({ text }) => text).join(''))

const isBelow = (line: Band, above: Band) => (line.top + line.bottom) / 2 < above.bottom

function toRows(lines: readonly PlacedLine[]): PlacedLine[][] {
  const rows: PlacedLine[][] = []
  for (const line of lines.toSorted((a, b) => b.top + b.bottom - a.top - a.bottom)) {
    const row = rows.at(-1)
    if (row?.[0] && !isBelow(line, row[0])) row.push(line)
    else rows.push([line])
  }
  return rows.map((row) => row.sort((a, b) => a.left - b.left))
}

/** Formulas have figures, too, but raised and lowered ones, and no words beside them. */
function isRowOfList(row: readonly PlacedLine[]): boolean {
  const [{ bottom, top } = { bottom: 0, top: 0 }] = row
  return row.length > 2 && row.some(hasWord) && row.every((line) => Math.abs(line.bottom - bottom) < (top - bottom) / 5)
}

/**
 * Some programs draw lists of results or prices column by column, but whoever marks or copies a row means the row. Columns
 * of text, and lists whose entries have several lines, keep the order of the file.
 */
function listInRows(lines: readonly PlacedLine[]): readonly PlacedLine[] {
  const half = lines.length / 2
  if (lines.filter(isFigure).length < half || lines.some(({ line }) => hasTurned(line))) return lines
  const areColumns = lines.filter((line, index) => index > 0 && isBelow(line, lines[index - 1] ?? line)).length >= half
  if (!areColumns) return lines
  const rows = toRows(lines)
  const ofList = rows.filter(isRowOfList)
  return ofList.length > 1 && ofList.flat().length >= 0.75 * lines.length ? rows.flat() : lines
}

/** A page has a head, a text, notes and a foot. Words that are strewn about could be parted for ever. */
const MOST_ROUNDS = 6

interface Order {
  /** Parts that the file draws from the bottom to the top stay so. */
  readonly isOfFile: boolean
}

/** Parts the lines wherever all before stand above all that follow, or below: then the upper ones go first. */
function sortParts(lines: readonly PlacedLine[], order: Order, rounds = MOST_ROUNDS): readonly PlacedLine[] {
  if (lines.length < 2 || rounds === 0) return lines
  const before = growing(lines)
  const after = growing(lines.toReversed()).reverse()
  const parts: PlacedLine[][] = []
  let areUpsideDown = false
  for (const [index, line] of lines.entries()) {
    const [above, below] = [before[index - 1], after[index]]
    const isUpsideDown = above && below && isAbove(below, above)
    if (!above || !below || isUpsideDown || isAbove(above, below)) parts.push([])
    if (isUpsideDown) areUpsideDown = true
    parts.at(-1)?.push(line)
  }
  if (parts.length === 1) return listInRows(lines)
  if (areUpsideDown && !order.isOfFile) parts.reverse()
  return parts.flatMap((part) => sortParts(part, order, rounds - 1))
}

const classesOf = (lines: readonly TextLine[]) =>
  lines.flatMap(({ letters }) => letters.map(({ text }) => runBidiClass(text)))

/**
 * What stands apart in a row comes from left to right. Where it is in two languages, the page says how it is read: the
 * words of a list would change sides from row to row.
 */
function orderRows(lines: readonly TextLine[]): readonly TextLine[] {
  // Most documents have neither Arabic nor Hebrew, and a search reads all their pages.
  if (!lines.some(hasTurned)) return lines
  const isPageTurned = paragraphDirection(classesOf(lines)) === 'rtl'
  // Parts of a row share its matrix.
  const rows = groupedBy(lines, ({ matrix }) => matrix)
  return Array.from(rows.values()).flatMap((parts) => {
    if (parts.length < 2) return parts
    const classes = new Set(classesOf(parts))
    const isTurned = (classes.has('R') || classes.has('AL')) && (isPageTurned || !classes.has('L'))
    return isTurned ? parts.toReversed() : parts
  })
}

function sortLines(lines: readonly TextLine[], order: Order): TextLine[] {
  const up = findUp(lines)
  const right = { x: up.y, y: -up.x }
  const leftOf = ({ matrix, letters }: TextLine) => dot(right, transformXY(letters[0]?.start ?? 0, 0, matrix))
  const placed = lines.map((line) => ({ line, left: leftOf(line), ...bandOf(line, up) }))
  return sortParts(placed, order).map(({ line }) => line)
}

/**
 * The lines of a page as somebody reads them. Many programs draw the foot of a page before its text, or the head after it.
 * What stands side by side, such as columns, keeps the order of the file.
 */
export const readLinesInOrder = (page: EnginePage): TextLine[] =>
  sortLines(orderRows(readTextLines(page)), { isOfFile: false })

/** In the order of the file, but for lists that it draws column by column. @public */
export const readLinesAndRows = (page: EnginePage): TextLine[] => sortLines(readTextLines(page), { isOfFile: true })
