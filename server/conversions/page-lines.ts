import { multiplyMatrices, transformXY } from '@/core/geometry/matrices'
import {
  boundsOfPoints,
  type EdgeRect,
  rectCenter,
  rectContainsPoint,
  rectsOverlap,
  unionRectList,
} from '@/core/geometry/rectangles'
import { orderRunsByLevel } from '@/core/text/bidi'
import { uniqueValues } from '@/core/values/lists'
import type { EnginePage } from '@/engine/page'
import { readLinesAndRows } from '@/pdf-worker/reading-order'
import type { TextLine } from '@/pdf-worker/text-lines'
import { findEvenFonts, joinTyped, readTyped } from './code-lines'
import { readSegments } from './drawn-boxes'
import { type Parted, partFigures } from './figures'
import { fillGaps } from './filled-gaps'
import { type Line, type TextRun, textOf } from './paragraphs'
import { takeMarks, tickByFields, tickByHand } from './pen-strokes'
import { readSymbols } from './symbols'
import { partEntries, partRows, type RowPart } from './table-rows'
import { addTickBoxes, putBesideQuestions } from './tick-boxes'
import { addWriteOnLines, findRules, partCaptions } from './write-on-lines'

/** Small words that stand higher than a large one are none. */
const LONGEST_EXPONENT = 6
/** Nor are words, prices and bullets that stand by themselves beside larger letters: "☐ Yes", "Total 9.50" */
const ALONE = /^[\s\p{So}]([\u2500-\u27bf]|\p{L}[\p{L}-]|\p{Sc}\d|\d{3}|\d[\d.,]{3})\S*\s/u

function toRuns({ letters }: TextLine): TextRun[] {
  const runs: { text: string; font: string; rise: number }[] = []
  for (const { text, font, rise } of orderRunsByLevel(letters)) {
    const last = runs.at(-1)
    if (last && ((last.font === font && last.rise === rise) || text === ' ')) last.text += text
    else runs.push({ text, font, rise })
  }
  return runs.map(({ text, font, rise }, index) => {
    const [before = ' ', after = ' '] = [runs[index - 1]?.text.at(-1), runs[index + 1]?.text[0]]
    const isExponent = rise !== 0 && text.length <= LONGEST_EXPONENT && !ALONE.test(before + text + after)
    return isExponent ? { text, font, rise } : { text, font }
  })
}

function toLine(line: RowPart, page: EnginePage, evenFonts: ReadonlySet<string>): Line {
  const matrix = multiplyMatrices(line.matrix, page.view().matrix)
  const [first, last] = [line.letters[0], line.letters.at(-1)]
  const corners = [transformXY(first?.start ?? 0, line.bottom, matrix), transformXY(last?.end ?? 0, line.top, matrix)]
  const isUpright = matrix[0] > 0.99
  const box = boundsOfPoints(corners)
  // A page may have thousands, which are read much faster while they all have the same fields.
  const cell = line.isLed ? { ...box, isLed: true } : box
  const typed = isUpright ? readTyped(line, evenFonts) : undefined
  const pitch = first ? first.end - first.start : 0
  return {
    runs: toRuns(line),
    box,
    cells: [cell],
    size: line.size,
    isUpright,
    typed: typed && { runs: toRuns(typed), pitch },
    blanks: [],
    ...(line.isAnswered && { isAnswered: true }),
    ...(line.taken && { taken: line.taken }),
  }
}

/** In points. Lines to write on, and dots that lead to a number, may touch the next word. */
const TOUCHING = 1

const hasBlanks = (row: Line, line: Line) => line.blanks.length > 0 || row.blanks.length > 0

const isBeside = (row: Line, line: Line) =>
  row.isUpright &&
  line.isUpright &&
  Math.abs(row.box.bottom - line.box.bottom) < 0.4 * line.size &&
  line.box.left > row.box.right - (hasBlanks(row, line) ? TOUCHING : 0)

const PRICE = /^(\p{Sc} ?)?\d[\d.,’' ]*[.,](\d\d|[-–])( ?(\p{Sc}|EUR|CHF))?$/u
/** No number of a chapter, which has its title behind it */
const isPrice = (line: Line, next: Line | undefined) =>
  PRICE.test(textOf(line)) && !(next && isBeside(line, next) && /\p{L}/u.test(textOf(next)))

/** Mostly the last one. But prices stand beside the first line of a cell, and are drawn after all of it. */
function findRow(rows: readonly Line[], line: Line, next: Line | undefined): Line | undefined {
  const last = rows.at(-1)
  if (last && isBeside(last, line)) return last
  if (!isPrice(line, next)) return undefined
  const index = rows.findLastIndex((row) => isBeside(row, line) && /\p{L}{3}/u.test(textOf(row)))
  // Else it may stand beside the middle of a paragraph.
  const isInTable = (rows[index - 1]?.cells.length ?? 0) > 1
  return isInTable ? rows[index] : undefined
}

/** Cells of a table and what stands at the other end of a line */
export function joinRows(lines: readonly Line[]): Line[] {
  const rows: Line[] = []
  for (const [index, line] of lines.entries()) {
    const row = findRow(rows, line, lines[index + 1])
    if (row) {
      const hasBlank = hasBlanks(row, line)
      const isBlankInSentence = hasBlank && line.box.left - row.box.right < line.size
      const last = row.cells.at(-1)
      row.typed = joinTyped(row, line)
      const gap = isBlankInSentence ? { text: ' ', font: row.runs.at(-1)?.font ?? '' } : { text: '\t', font: '' }
      row.runs = [...row.runs, gap, ...line.runs]
      row.box = unionRectList([row.box, line.box])
      row.cells =
        isBlankInSentence && last
          ? [...row.cells.slice(0, -1), { ...last, right: line.box.right }]
          : [...row.cells, ...line.cells]
      row.blanks = [...row.blanks, ...line.blanks]
    } else rows.push({ ...line })
  }
  return rows
}

/** The lines of a page, with those that somebody shall write on, and what has to be looked at */
export function readPageLines(page: EnginePage, withFigures: boolean): Parted {
  const { width, height } = page.view()
  const paper: EdgeRect<'view'> = { left: 0, top: 0, right: width, bottom: height }
  const marks = takeMarks(page)
  const segments = withFigures ? readSegments(page) : []
  const { lines: printed, boxes } = addTickBoxes(readLinesAndRows(page).map(readSymbols), segments, page)
  const read = fillGaps(tickByHand(tickByFields(printed, page), marks, page), page)
  const rules = findRules(segments)
  const evenFonts = findEvenFonts(read)
  const all = partRows(partEntries(partCaptions(read, rules, page)))
    .map((line) => toLine(line, page, evenFonts))
    .filter(({ box }) => rectsOverlap(box, paper))
  if (!withFigures) return { figures: [], formulas: new Set(), lines: all }
  const parted = partFigures(page, all, boxes, segments)
  const isOutside = ({ box }: Line) => !parted.figures.some((figure) => rectContainsPoint(figure, rectCenter(box)))
  const lines = putBesideQuestions(addWriteOnLines(parted.lines, rules, width)).filter(isOutside)
  // Where a line is seen in a picture, so is what was written on it.
  const seen = all.flatMap((line) => (line.taken && !lines.includes(line) ? line.taken : []))
  if (seen.length) page.annotations = uniqueValues([...page.annotations, ...seen])
  return { ...parted, lines }
}
