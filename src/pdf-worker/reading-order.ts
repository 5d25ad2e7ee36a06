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

/** Parts the lines wherever all before stand above all that follow, or below: then the upper ones go first. */
function sortParts<Placed extends Band>(lines: readonly Placed[], rounds = MOST_ROUNDS): readonly Placed[] {
  if (lines.length < 2 || rounds === 0) return lines
  const before = growing(lines)
  const after = growing(lines.toReversed()).reverse()
  const parts: Placed[][] = []
  let areUpsideDown = false
  for (const [index, line] of lines.entries()) {
    const [above, below] = [before[index - 1], after[index]]
    const isBelow = above && below && isAbove(below, above)
    if (!above || !below || isBelow || isAbove(above, below)) parts.push([])
    if (isBelow) areUpsideDown = true
    parts.at(-1)?.push(line)
  }
  if (parts.length === 1) return lines
  if (areUpsideDown) parts.reverse()
  return parts.flatMap((part) => sortParts(part, rounds - 1))
}

const classesOf = (lines: readonly TextLine[]) =>
  lines.flatMap(({ letters }) => letters.map(({ text }) => runBidiClass(text)))

/**
 * What stands apart in a row comes from left to right. Where it is in two languages, the page says how it is read: the
 * words of a list would change sides from row to row.
 */
function orderRows(lines: readonly TextLine[]): readonly TextLine[] {
  // Most documents have neither Arabic nor Hebrew, and a search reads all their pages.
  const hasTurned = lines.some(({ letters }) => letters.some(({ level }) => level % 2 === 1))
  if (!hasTurned) return lines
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

/**
 * The lines of a page as somebody reads them. Many programs draw the foot of a page before its text, or the head after it.
 * What stands side by side, such as columns, keeps the order of the file.
 */
export function readLinesInOrder(page: EnginePage): TextLine[] {
  const lines = orderRows(readTextLines(page))
  const up = findUp(lines)
  return sortParts(lines.map((line) => ({ line, ...bandOf(line, up) }))).map(({ line }) => line)
}
