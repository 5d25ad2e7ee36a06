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

/** From where to where it goes in a direction */
function spanOf(line: TextLine, direction: Point): [number, number] {
  const places = [startOf(line), endOf(line)].flatMap((x) =>
    [line.bottom, line.top].map((y) => dot(direction, transformXY(x, y, line.matrix))),
  )
  return [Math.min(...places), Math.max(...places)]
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

/** A heading, a text or a table: what the file draws one after the other, and close by. */
interface Block extends Omit<PlacedLine, 'line'> {
  readonly lines: readonly PlacedLine[]
}

/** Between two texts that belong together, in heights of a line */
const WIDEST_GAP = 2
/** From the last line of a cell up to the next cell, likewise */
const HIGHEST_STEP = 3

const heightOf = ({ bottom, top }: Band) => top - bottom

function toBlocks(lines: readonly PlacedLine[]): Block[] {
  const blocks: PlacedLine[][] = []
  let before: Band = { bottom: Infinity, top: -Infinity }
  for (const line of lines) {
    const [gap, step] = [before.bottom - line.top, line.bottom - before.top]
    if (gap < WIDEST_GAP * heightOf(line) && step < HIGHEST_STEP * heightOf(line)) blocks.at(-1)?.push(line)
    else blocks.push([line])
    before = line
  }
  return blocks.map((block) => ({
    lines: block,
    left: Math.min(...block.map(({ left }) => left)),
    right: Math.max(...block.map(({ right }) => right)),
    bottom: Math.min(...block.map(({ bottom }) => bottom)),
    top: Math.max(...block.map(({ top }) => top)),
  }))
}

const standsOver = (a: Block, b: Block) => isAbove(a, b) && a.left < b.right && b.left < a.right

/** How many stand right below the one before them, as a text below its heading. */
const countFollowing = (blocks: readonly Block[]) =>
  blocks.filter((block, index) => {
    const [before, line] = [blocks[index - 1], block.lines[0]]
    if (!before || !line || !standsOver(before, block)) return false
    // A large word behind the text doesn't follow what stands above it.
    const height = Math.min(heightOf(line), 1.5 * heightOf(before.lines.at(-1) ?? line))
    return before.bottom - block.top < WIDEST_GAP * height
  }).length

/** Maps and plans are strewn with words, few of which stand right below another one. */
const MOST_LINES = 1000
const FEWEST_FOLLOWING = 1 / 4

/**
 * Browsers draw some headings after all text, and some programs the total of an invoice before it. Whatever stands over a
 * block is read before it, if that brings more texts to their headings: a watermark stays where the file has it.
 */
function readDownwards(lines: readonly PlacedLine[]): readonly PlacedLine[] {
  if (lines.length > MOST_LINES) return lines
  const blocks = toBlocks(lines)
  const rest = new Set(blocks)
  const order: Block[] = []
  const read = (block: Block) => {
    if (!rest.delete(block)) return
    for (const other of rest) if (standsOver(other, block)) read(other)
    order.push(block)
  }
  for (const block of blocks) read(block)
  const following = countFollowing(order)
  const isBetter = following > countFollowing(blocks) && following >= FEWEST_FOLLOWING * blocks.length
  return isBetter ? order.flatMap((block) => block.lines) : lines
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
  const rightwards = { x: up.y, y: -up.x }
  const placed = lines.map((line) => {
    const [[bottom, top], [left, right]] = [spanOf(line, up), spanOf(line, rightwards)]
    return { line, left, right, bottom, top }
  })
  const sorted = sortParts(placed, order)
  return (order.isOfFile ? sorted : readDownwards(sorted)).map(({ line }) => line)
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
