import { type EdgeRect, intersectRects, rectCenter, rectHeight, unionRectList } from '@/core/geometry/rectangles'
import { groupedBy } from '@/core/values/lists'
import type { EnginePage } from '@/engine/page'
import { settleCode } from './code-lines'
import { toFigureRows } from './figure-rows'
import { mergeBoxes } from './figures'
import { joinRows, readPageLines } from './page-lines'
import {
  findFlushLines,
  isProse,
  isRightToLeft,
  type Line,
  needsBlank,
  type TextRun,
  textOf,
  toParagraphs,
} from './paragraphs'
import { findBeside, findHandwriting } from './pen-strokes'
import { type Cell, sideOf } from './table-rows'
import { addWrittenTexts, readNotes } from './written-texts'

export interface Paragraph {
  readonly kind: 'text'
  readonly runs: readonly TextRun[]
  /** In points, as all that follows */
  readonly size: number
  /** From its side */
  readonly indent: number
  readonly spaceAbove: number
  /** Where its lines have one edge: at the right, Arabic and Hebrew begin, and some addresses end. */
  readonly side: Cell['side']
  /** Of a table's row, parted by tabs. The first one begins at the indent, or behind a tab of its own. */
  readonly cells: readonly Cell[]
  /** How much further to the right than the indent all lines but the first begin, as the last cell goes on there */
  readonly hanging: number
  /** Where the underscores of its only line end, on which somebody shall write */
  readonly blanks: readonly number[]
}

/** What has to be looked at: parts of the page as it is seen that stand side by side, from left to right */
interface FigureRow {
  readonly kind: 'figures'
  readonly boxes: readonly EdgeRect<'view'>[]
  /** Its letters stand beside those of the text. */
  readonly isFormula: boolean
  readonly spaceAbove: number
}

/** What somebody wrote by pen on the text that follows */
interface Handwriting {
  readonly kind: 'handwriting'
  readonly box: EdgeRect<'view'>
  /** How far beneath the text before it begins */
  readonly down: number
}

/** What a page says and shows, in the order of reading, without the places that nobody can edit around */
interface FlowingPage {
  readonly width: number
  readonly height: number
  /** What the text keeps free at both sides */
  readonly left: number
  readonly right: number
  readonly blocks: readonly (Paragraph | FigureRow | Handwriting)[]
}

/** Paragraphs that stand side by side */
interface Band {
  readonly paragraphs: readonly Line[][]
  readonly box: EdgeRect<'view'>
  /** Where its highest line stands */
  readonly start: number
  /** Of its smallest letters */
  readonly size: number
}

function toBand(paragraph: Line[]): Band {
  const start = Math.min(...paragraph.map(({ box, isUpright }) => (isUpright ? box.bottom : box.top)))
  const size = Math.min(...paragraph.map((line) => line.size))
  return { paragraphs: [paragraph], box: unionRectList(paragraph.map(({ box }) => box)), start, size }
}

const joinBands = (bands: readonly Band[]): Band => ({
  paragraphs: bands.flatMap((band) => band.paragraphs),
  box: unionRectList(bands.map((band) => band.box)),
  start: Math.min(...bands.map((band) => band.start)),
  size: Math.min(...bands.map((band) => band.size)),
})

/** What stands above or beneath the other may reach into it with large letters, or where lines are set closely. */
function areBeside(a: Band, b: Band): boolean {
  if (a.box.top >= b.box.bottom || b.box.top >= a.box.bottom) return false
  const isApart = a.box.left >= b.box.right || b.box.left >= a.box.right
  return isApart || Math.max(a.start - b.box.bottom, b.start - a.box.bottom) < 0.4 * Math.min(a.size, b.size)
}

/**
 * Many programs write the foot of a page before its text, or its headings after it. What stands side by side, such as
 * columns, keeps its order.
 */
function inReadingOrder(paragraphs: readonly Line[][]): readonly Line[][] {
  const bands: Band[] = []
  for (const paragraph of paragraphs) {
    const added = toBand(paragraph)
    const beside = bands.findIndex((band) => areBeside(band, added))
    bands.push(beside === -1 ? added : joinBands([...bands.splice(beside), added]))
  }
  return bands.sort((a, b) => a.start - b.start).flatMap((band) => band.paragraphs)
}

/** A word that was parted at the end of a line is whole again. */
function joinRuns(lines: readonly Line[]): TextRun[] {
  const joined: { text: string; font: string; rise?: number }[] = []
  for (const { runs } of lines) {
    const last = joined.at(-1)
    const next = runs[0]?.text ?? ''
    const isParted = /\p{L}[-\u2010\u2011]$/u.test(last?.text ?? '') && /^\p{Ll}/u.test(next)
    if (last && isParted) last.text = last.text.slice(0, -1)
    else if (last && needsBlank(last.text, next)) last.text += ' '
    for (const run of runs) {
      const before = joined.at(-1)
      if (before?.font === run.font && before.rise === run.rise) before.text += run.text
      else joined.push({ ...run })
    }
  }
  return joined
}

/** Where lines of other lengths begin at the same place, one lies in the middle by chance. */
const beginsWithOthers = ({ box }: Line, lines: readonly Line[]) =>
  lines.some((other) => Math.abs(other.box.left - box.left) < 1 && Math.abs(other.box.right - box.right) > 1)

/** Also a line that stands in a table alone, as its headings and long cells do, unless it begins like the text around. */
function readCells(
  [line, next]: readonly Line[],
  rows: readonly Line[],
  page: { left: number; width: number },
): Cell[] {
  // There, tab stops would count from the right.
  if (!line?.isUpright || (next && line.cells.length === 1) || isRightToLeft(textOf(line))) return []
  const texts = textOf(line).split('\t')
  const others = rows.flatMap(({ cells }) => cells)
  const cells = line.cells.map((cell, index) => {
    const isTitle = line.cells[index + 1]?.isLed
    const hasBlank = line.blanks.some((blank) => cell.left <= blank.left && blank.right <= cell.right)
    const side = isTitle || hasBlank ? 'left' : cell.isLed ? 'right' : sideOf(cell, texts[index] ?? '', others)
    return { left: cell.left - page.left, right: cell.right - page.left, side, isLed: cell.isLed }
  })
  const [first] = cells
  // Answers stay in their column, though no others may stand there.
  const isPlaced = first?.side || (line.isWritten && !isProse(line))
  if (cells.length === 1 && (!isPlaced || (first?.left ?? 0) < page.width / 4)) return []
  return cells.map((cell) => ({ ...cell, side: cell.side ?? 'left' }))
}

/** What a paragraph's place is told by */
interface Surroundings {
  /** All single lines, and those that have cells */
  readonly lines: readonly Line[]
  readonly rows: readonly Line[]
  readonly flush: ReadonlySet<Line>
  /** What the text covers, and the room that it has */
  readonly area: EdgeRect<'view'>
  readonly room: EdgeRect<'view'>
  readonly width: number
}

function toTextBlock(
  paragraph: readonly Line[],
  spaceAbove: number,
  { lines, rows, flush, area, room, width }: Surroundings,
): Paragraph {
  const box = unionRectList(paragraph.map((line) => line.box))
  const middle = (area.left + area.right) / 2
  const cells = readCells(paragraph, rows, { left: room.left, width })
  const isCentred = paragraph.every(
    (line) =>
      cells.length === 0 &&
      !line.isCode &&
      line.box.left > area.left + 20 &&
      Math.abs(rectCenter(line.box).x - middle) < 3 &&
      !beginsWithOthers(line, lines),
  )
  const isTurned = isRightToLeft(paragraph.map(textOf).join(' '))
  const isFlush = cells.length === 0 && paragraph.every((line) => flush.has(line))
  const side = isCentred ? 'center' : isTurned || isFlush ? 'right' : 'left'
  const wanted = Math.max(0, side === 'right' ? room.right - box.right : box.left - room.left)
  const indent = isCentred || wanted > width / 4 || (cells[0] && cells[0].side !== 'left') ? 0 : wanted
  const blanks = paragraph[0]?.blanks ?? []
  return {
    kind: 'text',
    runs: joinRuns(paragraph),
    size: Math.max(...paragraph.map(({ size }) => size)),
    indent,
    spaceAbove,
    side,
    cells,
    blanks: paragraph.length === 1 && side === 'left' ? blanks.map(({ right }) => right - room.left) : [],
    hanging: paragraph.length > 1 ? Math.max(0, (cells.at(-1)?.left ?? 0) - indent) : 0,
  }
}

/** What lines say, with what the places of its paragraphs are told by */
function readText(lines: readonly Line[], paper: EdgeRect<'view'>) {
  const { right: width } = paper
  const area = intersectRects(unionRectList(lines.length ? lines.map(({ box }) => box) : [paper]), paper) ?? paper
  const room = { ...area, left: Math.min(area.left, width / 4), right: Math.max(area.right, 0.75 * width) }
  const inRows = joinRows(lines)
  const flush = findFlushLines(inRows, room)
  const joined = settleCode(inRows, flush, room)
  const rows = joined.filter(({ cells }) => cells.length > 1)
  const surroundings: Surroundings = { lines, rows, flush, area, room, width }
  return { paragraphs: toParagraphs(joined, flush, room), surroundings }
}

/** Reads a page as somebody would type it. Without figures, what is written in drawings belongs to the text. */
export function readFlowingPage(page: EnginePage, { withFigures }: { readonly withFigures: boolean }): FlowingPage {
  const { width, height } = page.view()
  const paper: EdgeRect<'view'> = { left: 0, top: 0, right: width, bottom: height }
  const printed = readPageLines(page, withFigures)
  const { figures, formulas, lines } = addWrittenTexts(printed, page, () => readText(printed.lines, paper).paragraphs)
  const { surroundings, ...text } = readText(lines, paper)
  const { room } = surroundings
  const paragraphs = inReadingOrder(text.paragraphs)

  const blocks: FlowingPage['blocks'][number][] = []
  const written = withFigures ? findHandwriting(page, paragraphs, figures) : undefined
  // Where there are no pictures, typed notes follow the paragraph beside which they stand.
  const notes = withFigures
    ? undefined
    : groupedBy(readNotes(page), (note) => findBeside(unionRectList(note.map(({ box }) => box)), paragraphs))
  const waiting = new Set(toFigureRows(mergeBoxes([...figures, ...(written?.apart ?? [])]), paragraphs))
  let bottom = 0
  for (const paragraph of paragraphs) {
    const box = unionRectList(paragraph.map((line) => line.box))
    for (const row of waiting) {
      const { left, right, bottom: end } = unionRectList(row)
      if (end > box.top + rectHeight(box) / 2 || right < box.left || left > box.right) continue
      blocks.push({ kind: 'figures', boxes: row, isFormula: false, spaceAbove: 0 })
      waiting.delete(row)
    }
    const spaceAbove = Math.min(30, Math.max(0, box.top - bottom))
    if (!paragraph[0]?.isBeneath) bottom = box.bottom
    for (const drawn of written?.onText.get(paragraph) ?? [])
      blocks.push({ kind: 'handwriting', box: drawn, down: spaceAbove + drawn.top - box.top })
    const isFormula = formulas.has(paragraph[0]?.box ?? box)
    blocks.push(
      isFormula
        ? { kind: 'figures', boxes: [box], isFormula, spaceAbove }
        : toTextBlock(paragraph, spaceAbove, surroundings),
    )
    for (const note of notes?.get(paragraph) ?? []) blocks.push(toTextBlock(note, note[0]?.size ?? 0, surroundings))
  }
  for (const boxes of waiting) blocks.push({ kind: 'figures', boxes, isFormula: false, spaceAbove: 0 })
  return { width, height, left: room.left, right: width - room.right, blocks }
}
