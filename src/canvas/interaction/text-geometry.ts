import { memoizeLast } from '@/core/async/calls'
import type { Radians } from '@/core/geometry/angles'
import { rotationMatrix, scaleMatrix, transformPoint } from '@/core/geometry/matrices'
import { type Path, pointsToPath } from '@/core/geometry/path-commands'
import { type PagePoint, type Point, pointDistance, roundPoint } from '@/core/geometry/points'
import {
  type Quad,
  quadAngle,
  quadArea,
  quadCenter,
  quadContainsPoint,
  quadEdges,
  quadToPoints,
  quadToRect,
  segmentQuadCrossings,
  transformQuad,
} from '@/core/geometry/quads'
import {
  type EdgeRect,
  rectContainsPoint,
  rectEdges,
  rectFromPoints,
  rectsOverlap,
  rectTopLeft,
} from '@/core/geometry/rectangles'
import { closestPointOnSegments, lineIntersection, segmentsIntersect } from '@/core/geometry/segments'
import { orderRunsByLevel } from '@/core/text/bidi'
import { clamp } from '@/core/values/numbers'
import type { PageTextCharacter, PageTextLine, PageTextResult } from '@/pdf-worker/contract'

/** Selected text of one line, and where it stands */
export interface TextQuad extends Quad {
  readonly text: string
}

const SEPARATORS: ReadonlySet<string | undefined> = new Set([' ', '\n'])

// ---- from a point ----

const distanceToQuad = (quad: Quad, point: Point): number => {
  if (quadContainsPoint(quad, point)) return 0
  const closest = closestPointOnSegments(point, quadEdges(quad))
  return closest ? pointDistance(closest, point) : Number.POSITIVE_INFINITY
}

/** The first of equally near ones. */
function nearestIndex(quads: Iterable<readonly [number, Quad]>, point: Point): number | null {
  let nearest: number | null = null
  let smallest = Number.POSITIVE_INFINITY
  for (const [index, quad] of quads) {
    const distance = distanceToQuad(quad, point)
    if (distance < smallest) [nearest, smallest] = [index, distance]
  }
  return nearest
}

function* glyphsOf({ rects }: PageTextResult, { startIndex, endIndex }: PageTextLine) {
  for (let index = startIndex; index <= endIndex; index++) {
    const glyph = rects[index]
    if (glyph) yield [index, glyph] as const
  }
}

const heightOf = ({ topLeft, bottomLeft }: Quad) => pointDistance(topLeft, bottomLeft)

/** Of its letters: the signs of a formula reach far beyond them. */
function sizeOf(line: PageTextLine): number {
  const letterWidth = pointDistance(line.topLeft, line.topRight) / (line.endIndex - line.startIndex + 1)
  return Math.min(heightOf(line), 2 * letterWidth)
}

const liesOver = (line: Quad, large: Quad) =>
  quadContainsPoint(large, line.topLeft) ||
  quadEdges(line).some(([a, b]) => segmentQuadCrossings(a, b, large).length > 0)

/** In sizes of the lines over it */
const BACKGROUND_SIZE = 2
const LINES_OVER_BACKGROUND = 2
/** Headings and initials touch the lines beside them with their edges. */
const MIDDLE = 2 / 3
/** Maps are strewn with words of all sizes, none of which is meant to stand behind the others. */
const MOST_LINES = 3000

/** Whoever points at a text doesn't mean a word that stands large behind it, such as "Draft". */
const findLinesInFront = memoizeLast(({ lines }: PageTextResult): readonly PageTextLine[] => {
  if (lines.length > MOST_LINES) return lines
  const usual = lines.map(sizeOf).toSorted((a, b) => a - b)[lines.length >> 1] ?? 0
  const isLarge = (line: PageTextLine) => sizeOf(line) > BACKGROUND_SIZE * usual
  const large = lines.filter(isLarge)
  if (large.length === 0) return lines
  const small = lines.filter((line) => !isLarge(line)).map((line) => ({ line, box: quadToRect(line) }))
  const isBehind = (word: PageTextLine) => {
    const middle = transformQuad(word, scaleMatrix(MIDDLE, MIDDLE, quadCenter(word)))
    const box = quadToRect(middle)
    const over = small.filter((other) => rectsOverlap(other.box, box) && liesOver(other.line, middle))
    return over.length >= LINES_OVER_BACKGROUND
  }
  const behind = new Set(large.filter(isBehind))
  return behind.size > 0 ? lines.filter((line) => !behind.has(line)) : lines
})

export const lineAtPoint = (text: PageTextResult, point: PagePoint): readonly [PageTextLine] | null => {
  const isAt = (line: PageTextLine) => quadContainsPoint(line, point)
  const line = findLinesInFront(text).find(isAt) ?? text.lines.find(isAt)
  return line ? [line] : null
}

/** Nothing between the lines. */
export function glyphAtPoint(text: PageTextResult, point: PagePoint): number | null {
  const [line] = lineAtPoint(text, point) ?? []
  return line ? nearestIndex(glyphsOf(text, line), point) : null
}

export function wordAtPoint(text: PageTextResult, point: PagePoint): readonly TextQuad[] | null {
  const at = glyphAtPoint(text, point)
  const line = text.lines.find(({ startIndex, endIndex }) => at !== null && startIndex <= at && at <= endIndex)
  if (at === null || !line) return null
  let [from, to] = [at, at]
  while (from > line.startIndex && !SEPARATORS.has(text.rects[from - 1]?.text)) from--
  while (to < line.endIndex && !SEPARATORS.has(text.rects[to + 1]?.text)) to++
  return partsOfLine(text, line, from, to)
}

/** Made when it is first wanted: the browser takes a while for it. */
let sentences: Intl.Segmenter | undefined

/** In proportion to the line before: headings are written larger, and notes smaller. */
const SAME_SIZE = 1.15

/** In heights of a line: words of a plan and cells of a table stand farther apart than the lines of a text. */
const WIDEST_GAP = 1.5

function goesOn(before: Quad, line: Quad): boolean {
  const change = heightOf(line) / heightOf(before)
  // Either of them may be indented.
  const gap = Math.min(distanceToQuad(line, before.bottomLeft), distanceToQuad(before, line.topLeft))
  return Math.max(change, 1 / change) <= SAME_SIZE && gap <= WIDEST_GAP * heightOf(line)
}

export function sentenceAtPoint(text: PageTextResult, point: PagePoint): readonly TextQuad[] | null {
  const at = glyphAtPoint(text, point)
  if (at === null) return null
  const starts: number[] = []
  let written = ''
  for (const [index, line] of text.lines.entries()) {
    const before = text.lines[index - 1]
    // Sentences end at a break, but not at the end of each line.
    if (before) written += goesOn(before, line) ? ' ' : '\n'
    for (const [glyph, { text: letter }] of glyphsOf(text, line)) {
      starts[glyph] = written.length
      written += letter === '\n' ? ' ' : letter
    }
  }
  sentences ??= new Intl.Segmenter(undefined, { granularity: 'sentence' })
  const sentence = sentences.segment(written).containing(starts[at])
  if (!sentence) return null
  const end = sentence.index + sentence.segment.trimEnd().length
  const first = starts.findIndex((start) => start >= sentence.index)
  const last = starts.findLastIndex((start) => start < end)
  return quadsBetween(text, first, last)
}

// ---- between two points ----

function touches(quad: Quad, rect: EdgeRect): boolean {
  if (quadContainsPoint(quad, rectTopLeft(rect)) || rectContainsPoint(rect, quad.topLeft)) return true
  const sides = rectEdges(rect)
  return quadEdges(quad).some(([a, b]) => sides.some(([c, d]) => segmentsIntersect(a, b, c, d)))
}

interface PlacedLine {
  readonly line: PageTextLine
  readonly box: EdgeRect
}

/** As whoever reads one of them sees them: nearly all lines of a page are turned alike. */
const placeLines = memoizeLast((lines: readonly PageTextLine[], angle: Radians): readonly PlacedLine[] => {
  const toUpright = rotationMatrix(-angle)
  return lines.map((line) => ({ line, box: quadToRect(transformQuad(line, toUpright)) }))
})

/**
 * The line whose height the pointer is at, among those of the same column that a drag has passed. Beside a short line, a
 * longer one above may be nearer.
 */
function lineAtHeight(lines: readonly PageTextLine[], nearest: PageTextLine, at: PagePoint, other: PagePoint) {
  const toUpright = rotationMatrix(-quadAngle(nearest))
  const column = quadToRect(transformQuad(nearest, toUpright))
  const [{ y }, { y: otherY }] = [transformPoint(at, toUpright), transformPoint(other, toUpright)]
  const distances = placeLines(lines, quadAngle(nearest)).flatMap(({ line, box: { left, top, right, bottom } }) => {
    const isPassed = top <= Math.max(y, otherY) && bottom >= Math.min(y, otherY)
    if (!isPassed || right < column.left || left > column.right) return []
    return { line, height: Math.abs(y - clamp(y, top, bottom)), distance: distanceToQuad(line, at) }
  })
  return distances.toSorted((a, b) => a.height - b.height || a.distance - b.distance)[0]?.line ?? nearest
}

/** Lines that are read before and after one of prose stand above and below it. */
const LINES_AROUND = 3
const LEAST_FILLED = 0.7
const SEVERAL_WORDS = /\S\s+\S+\s+\S|[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]{6}/u

/** Whether lines of several words that fill their column stand around it: those of tables and forms end anywhere. */
function isProse(lines: readonly PlacedLine[], line: PlacedLine): boolean {
  const index = lines.indexOf(line)
  const column = lines
    .slice(Math.max(0, index - LINES_AROUND), index + LINES_AROUND + 1)
    .filter(({ box }) => box.left < line.box.right && box.right > line.box.left)
  const widest = Math.max(...column.map(({ box }) => box.right - box.left))
  const filled = column.filter(
    ({ box, line: { text } }) => box.right - box.left > LEAST_FILLED * widest && SEVERAL_WORDS.test(text),
  )
  return column.length > LINES_AROUND && filled.length > column.length / 2
}

/** In heights of a line */
const LEVEL = 0.3
const CLOSEST_ROW = 0.9
const WIDEST_LEADING = 0.8
const TALLEST_ROW = 12

const middleOf = ({ box }: PlacedLine) => (box.top + box.bottom) / 2

const unevenness = (a: PlacedLine, b: PlacedLine) => Math.abs(middleOf(a) - middleOf(b)) / heightOf(b.line)

/** Lines of one cell */
const areStacked = (a: PlacedLine, b: PlacedLine | undefined) =>
  b !== undefined &&
  a.box.left < b.box.right &&
  b.box.left < a.box.right &&
  Math.max(a.box.top - b.box.bottom, b.box.top - a.box.bottom) < WIDEST_LEADING * heightOf(a.line)

/**
 * Whether the lines of a row are read one after the other, with what belongs to them: the signs of a formula, and further
 * lines of its cells. Where a table is drawn column by column, other rows are read in between.
 */
function isReadAsRow(row: readonly PlacedLine[], lines: readonly PlacedLine[]): boolean {
  const [left, right] = [row[0], row.at(-1)]
  if (!left || !right) return false
  const read = lines.slice(lines.indexOf(left), lines.indexOf(right) + 1)
  const others = read.filter((line) => !row.includes(line))
  if (!others.length || row.some((line) => !read.includes(line))) return false
  const isTall = others.some((line) => unevenness(line, left) > TALLEST_ROW)
  const margin = Math.min(heightOf(left.line), ...[left, right].map(({ box }) => box.right - box.left)) / 2
  const areBetween = others.every(
    ({ box }) => box.left > left.box.right - margin && box.right < right.box.left + margin,
  )
  // Beside the end of a column, the next one is read from its top.
  if (isTall && !areBetween) return false
  // But both ends of a frame have its numbers.
  if (areBetween && !isTall) return true
  const isInCell = (line: PlacedLine, index: number) =>
    row.includes(line) || areStacked(line, read[index - 1]) || areStacked(line, read[index + 1])
  const isBeside = (line: PlacedLine) =>
    line.box.left < right.box.right &&
    line.box.right > left.box.left &&
    others.some((other) => unevenness(line, other) < LEVEL)
  return read.every(isInCell) && !lines.some((line) => !read.includes(line) && isBeside(line))
}

/**
 * What stands side by side where a drag begins and ends on the same height: a row of a table or a form. Files may draw it
 * in any order. Whoever pulls from one column of prose into the next one means all that is read in between.
 */
function rowBetween(text: PageTextResult, a: number, b: number): TextQuad[] | null {
  const [first, last] = [a, b].map((index) => text.lines[text.rects[index]?.lineIndex ?? -1])
  if (!first || !last || first === last || quadAngle(first) !== quadAngle(last)) return null
  const lines = placeLines(findLinesInFront(text), quadAngle(first))
  const [start, end] = [first, last].map((line) => lines.find((placed) => placed.line === line))
  if (!start || !end) return null
  if (unevenness(end, start) >= LEVEL) return null

  const [left, right, from, to] = start.box.left < end.box.left ? [start, end, a, b] : [end, start, b, a]
  const between = lines.filter(
    (line) => line.box.left > left.box.left && line.box.left < right.box.left && unevenness(line, start) < CLOSEST_ROW,
  )
  // Fractions and limits reach into the line on which their formula stands.
  if (between.some((line) => unevenness(line, start) >= LEVEL)) return null
  const cells = between.filter(({ line }) => quadAngle(line) === quadAngle(first))
  const row = [left, ...cells.toSorted((one, other) => one.box.left - other.box.left), right]
  const isTurned = row.some(({ line }) => [...glyphsOf(text, line)].some(([, { level }]) => level % 2 === 1))
  if (isTurned || row.filter((line) => isProse(lines, line)).length > 1 || isReadAsRow(row, lines)) return null
  return row.flatMap((cell) =>
    quadsOfLine(text, cell.line, cell === left ? from : 0, cell === right ? to : cell.line.endIndex),
  )
}

/** One quad for each line from the letter nearest to one point to the letter nearest to the other. */
export function textSelectionQuads(text: PageTextResult, from: PagePoint, to: PagePoint): readonly TextQuad[] | null {
  const rect = rectFromPoints(from, to)
  const touchedOf = (lines: readonly PageTextLine[]) => [...lines.entries()].filter(([, line]) => touches(line, rect))
  const front = findLinesInFront(text)
  const inFront = touchedOf(front)
  const isBehind = inFront.length === 0 && front !== text.lines
  const [lines, touched] = isBehind ? [text.lines, touchedOf(text.lines)] : [front, inFront]
  const glyphAt = (point: PagePoint, other: PagePoint) => {
    const nearest = lines[nearestIndex(touched, point) ?? -1]
    if (!nearest) return null
    const line = lineAtHeight(lines, nearest, point, other)
    const glyphs = [...glyphsOf(text, line)]
    return nearestIndex(touches(line, rect) ? glyphs.filter(([, glyph]) => touches(glyph, rect)) : glyphs, point)
  }
  const [a, b] = [glyphAt(from, to), glyphAt(to, from)]
  if (a === null || b === null) return null
  return rowBetween(text, a, b) ?? quadsBetween(text, Math.min(a, b), Math.max(a, b))
}

function quadsBetween(text: PageTextResult, first: number, last: number): TextQuad[] {
  return text.lines
    .filter(({ startIndex, endIndex }) => endIndex >= first && startIndex <= last)
    .flatMap((line) => quadsOfLine(text, line, first, last))
}

function quadsOfLine(text: PageTextResult, line: PageTextLine, first: number, last: number): readonly TextQuad[] {
  const [start, end] = [Math.max(first, line.startIndex), Math.min(last, line.endIndex)]
  const isWhole = start === line.startIndex && end === line.endIndex
  return isWhole ? [line] : partsOfLine(text, line, start, end)
}

// ---- joining letters ----

const cornersOf = ({ topLeft, topRight, bottomRight, bottomLeft }: Quad): Quad => ({
  topLeft,
  topRight,
  bottomRight,
  bottomLeft,
})

/**
 * Where the line a–b meets the edge from `anchor` to `corner` beyond the corner: there the other quad is taller. Else the
 * corner itself.
 */
function reachBeyond(a: Point, b: Point, anchor: Point, corner: Point): Point {
  const meeting = lineIntersection(a, b, anchor, corner)
  if (!meeting) return corner
  const axis = anchor.x === corner.x ? 'y' : 'x'
  const isBeyond = (meeting[axis] - corner[axis]) * (corner[axis] - anchor[axis]) > 0
  return isBeyond ? meeting : corner
}

/** Around both, as high as the taller one at its top and as deep as the deeper one at its bottom. */
export function mergeTextQuads(one: Quad, other: Quad): Quad {
  if (quadArea(other) === 0) return one
  if (quadArea(one) === 0) return cornersOf(other)
  const isOneLeft = pointDistance(one.topLeft, other.topRight) > pointDistance(one.topRight, other.topLeft)
  const [left, right] = isOneLeft ? [one, other] : [other, one]
  return {
    topLeft: reachBeyond(right.topLeft, right.topRight, left.bottomLeft, left.topLeft),
    topRight: reachBeyond(left.topLeft, left.topRight, right.bottomRight, right.topRight),
    bottomRight: reachBeyond(left.bottomLeft, left.bottomRight, right.topRight, right.bottomRight),
    bottomLeft: reachBeyond(right.bottomLeft, right.bottomRight, left.topLeft, left.bottomLeft),
  }
}

/**
 * The letters of a line from one to the other, both included. Those that follow each other may stand apart where a line is
 * read both ways: then the first part has all of their text.
 */
function partsOfLine({ rects }: PageTextResult, line: PageTextLine, from: number, to: number): TextQuad[] {
  const letters = rects.slice(line.startIndex, line.endIndex + 1)
  const marked = new Set(rects.slice(from, to + 1))
  const parts: PageTextCharacter[][] = [[]]
  for (const letter of orderRunsByLevel(letters)) {
    if (marked.has(letter)) parts.at(-1)?.push(letter)
    else parts.push([])
  }
  const text = Array.from(marked, (letter) => letter.text).join('')
  return parts
    .flatMap(([first, ...others]) => (first ? others.reduce<Quad>(mergeTextQuads, cornersOf(first)) : []))
    .map((quad, index) => ({ ...quad, text: index === 0 ? text.normalize('NFC') : '' }))
}

/** The shape and the words of a markup over selected text */
export const textLinesToMarkup = (quads: readonly TextQuad[]): { geometry: Path; content: string } => ({
  geometry: quads.flatMap((quad) =>
    pointsToPath(
      quadToPoints(quad).map((point) => roundPoint(point)),
      true,
    ),
  ),
  // Whole lines bring their break along.
  content: quads.flatMap(({ text }) => (text ? text.replace(/\n$/, '') : [])).join('\n'),
})
