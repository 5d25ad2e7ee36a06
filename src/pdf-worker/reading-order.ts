import { transformXY } from '@/core/geometry/matrices'
import { dot, type Point } from '@/core/geometry/points'
import { quadToRect, transformRectToQuad } from '@/core/geometry/quads'
import { type EdgeRect, pageBoxToRect, rectsOverlap } from '@/core/geometry/rectangles'
import { paragraphDirection, runBidiClass } from '@/core/text/bidi'
import { groupedBy } from '@/core/values/lists'
import type { EnginePage } from '@/engine/page'
import { type LineLetter, readTextLines, type TextLine } from './text-lines'
import {
  type Band,
  endOf,
  hasTurned,
  listInRows,
  type PlacedLine,
  placeListSigns,
  placePageNumbers,
  startOf,
} from './text-lists'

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

/** Slides that show their lines one by one draw those to come beside the page; cropped pages keep what was cut off. */
function isSeen(line: TextLine, page: EdgeRect<'page'>): boolean {
  const box = { left: startOf(line), top: line.bottom, right: endOf(line), bottom: line.top }
  return rectsOverlap(quadToRect(transformRectToQuad<string, 'page'>(box, line.matrix)), page)
}

/** Tall brackets and arrows are put together of these, which no other program knows. */
const isBracketPart = ({ text }: LineLetter) => text >= '\uf8e6' && /^[\uf8e6\uf8e7\uf8eb-\uf8fe]$/.test(text)

function withoutBracketParts(line: TextLine): TextLine[] {
  if (!line.letters.some(isBracketPart)) return [line]
  const letters: LineLetter[] = []
  for (const letter of line.letters) {
    const isSpare = letter.text === ' ' && (letters.at(-1)?.text ?? ' ') === ' '
    if (!isSpare && !isBracketPart(letter)) letters.push(letter)
  }
  if (letters.at(-1)?.text === ' ') letters.pop()
  return letters.length ? [{ ...line, letters }] : []
}

function sortLines(lines: readonly TextLine[], order: Order): TextLine[] {
  const up = findUp(lines)
  const right = { x: up.y, y: -up.x }
  const leftOf = (line: TextLine) => dot(right, transformXY(startOf(line), 0, line.matrix))
  const placed = lines.map((line) => ({ line, left: leftOf(line), ...bandOf(line, up) }))
  return sortParts(placed, order).map(({ line }) => line)
}

/**
 * The lines of a page as somebody reads them. Many programs draw the foot of a page before its text, or the head after it.
 * What stands side by side, such as columns, keeps the order of the file.
 */
export function readLinesInOrder(page: EnginePage): TextLine[] {
  const paper = pageBoxToRect(page.cropBox)
  const seen = readTextLines(page)
    .flatMap(withoutBracketParts)
    .filter((line) => isSeen(line, paper))
  return sortLines(placePageNumbers(placeListSigns(orderRows(seen))), { isOfFile: false })
}

/** In the order of the file, but for lists that it draws column by column. */
export const readLinesAndRows = (page: EnginePage): TextLine[] =>
  sortLines(placeListSigns(readTextLines(page)), { isOfFile: true })
