import type { TextLine } from './text-lines'

/** Between two heights of the page. */
export interface Band {
  readonly bottom: number
  readonly top: number
}

export interface PlacedLine extends Band {
  readonly line: TextLine
  /** Where it begins, for whoever reads the page */
  readonly left: number
}

const textOf = ({ letters }: TextLine) => letters.map(({ text }) => text).join('')
const hasWord = (line: TextLine) => /\p{L}{2}/u.test(textOf(line))
/** Has Arabic or Hebrew in it */
export const hasTurned = ({ letters }: TextLine) => letters.some(({ level }) => level % 2 === 1)

// ---- what is drawn column by column ----

/** Numbers, times, or the sign between two results */
const isFigure = ({ line }: PlacedLine) => !line.letters.some(({ text }) => /[\p{L}\s]/u.test(text))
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

const WIDE_ROW = 5

/** Formulas have figures, too, but raised and lowered ones, and no words beside them. */
function isRowOfList(row: readonly PlacedLine[]): boolean {
  const [{ bottom, top } = { bottom: 0, top: 0 }] = row
  return (
    row.length > 2 &&
    (row.length >= WIDE_ROW || row.some(({ line }) => hasWord(line))) &&
    row.every((line) => Math.abs(line.bottom - bottom) < (top - bottom) / 5)
  )
}

/**
 * Some programs draw lists of results or prices column by column, but whoever marks or copies a row means the row. Columns
 * of text, and lists whose entries have several lines, keep the order of the file.
 */
export function listInRows(lines: readonly PlacedLine[]): readonly PlacedLine[] {
  const half = lines.length / 2
  if (lines.filter(isFigure).length < half || lines.some(({ line }) => hasTurned(line))) return lines
  const areColumns = lines.filter((line, index) => index > 0 && isBelow(line, lines[index - 1] ?? line)).length >= half
  if (!areColumns) return lines
  const rows = toRows(lines)
  const ofList = rows.filter(isRowOfList)
  return ofList.length > 1 && ofList.flat().length >= 0.75 * lines.length ? rows.flat() : lines
}

// ---- signs ----

export const startOf = ({ letters }: TextLine) => letters[0]?.start ?? 0
export const endOf = ({ letters }: TextLine) => letters.at(-1)?.end ?? 0
const middleOf = ({ bottom, top }: TextLine) => (bottom + top) / 2

const LIST_SIGN = /^([•◦▪▫●○■□‣⁃☐☑☒✓✔➢➤►▶]|\d{1,2}\.)$/
const isListSign = (line: TextLine) => line.letters.length <= 3 && LIST_SIGN.test(textOf(line))

/** In sizes of the sign */
const WIDEST_INDENT = 4
/** Maps and plans are strewn with dots. */
const MOST_SIGNS = 200

function isItemOf(sign: TextLine, line: TextLine | undefined): boolean {
  if (!line || line.matrix[0] !== sign.matrix[0] || line.matrix[1] !== sign.matrix[1]) return false
  const indent = startOf(line) - endOf(sign)
  const isLevel = line.bottom < middleOf(sign) && middleOf(sign) < line.top
  return isLevel && indent >= 0 && indent < WIDEST_INDENT * sign.size
}

/** Some programs draw the signs of a list after all of its items: who marks an item from its sign means just that. */
export function placeListSigns(lines: readonly TextLine[]): readonly TextLine[] {
  const strays = lines.filter((line, index) => isListSign(line) && !isItemOf(line, lines[index + 1]))
  if (!strays.length || strays.length > MOST_SIGNS) return lines
  const signs = new Map<TextLine, TextLine>()
  for (const sign of strays) {
    const item = lines.find((line) => isItemOf(sign, line) && hasWord(line))
    if (item && !signs.has(item)) signs.set(item, sign)
  }
  const placed = new Set(signs.values())
  return lines.flatMap((line) => {
    const sign = signs.get(line)
    if (placed.has(line)) return []
    return sign ? [sign, line] : line
  })
}

// ---- contents ----

const PAGE_NUMBER = /^(\d{1,4}|[ivxlc]+)$/
const LEADER = /(\. ?){4}$/

function isEntryOf(number: TextLine, line: TextLine | undefined): boolean {
  if (!line || line.matrix[0] !== number.matrix[0] || line.matrix[1] !== number.matrix[1]) return false
  const gap = startOf(number) - endOf(line)
  const isLevel = line.bottom < middleOf(number) && middleOf(number) < line.top
  return isLevel && Math.abs(gap) < WIDEST_INDENT * number.size && LEADER.test(textOf(line))
}

/** Some programs draw the page numbers of the contents before or after all entries: who marks one means its line. */
export function placePageNumbers(lines: readonly TextLine[]): readonly TextLine[] {
  const entries = lines.filter((line) => LEADER.test(textOf(line)))
  if (!entries.length) return lines
  const numbers = new Map<TextLine, TextLine>()
  for (const [index, line] of lines.entries()) {
    if (line.letters.length > 5 || !PAGE_NUMBER.test(textOf(line)) || isEntryOf(line, lines[index - 1])) continue
    const entry = entries.find((other) => isEntryOf(line, other))
    if (entry && !numbers.has(entry)) numbers.set(entry, line)
  }
  const placed = new Set(numbers.values())
  return lines.flatMap((line) => {
    const number = numbers.get(line)
    if (placed.has(line)) return []
    return number ? [line, number] : line
  })
}
