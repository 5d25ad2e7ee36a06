import type { TextLine } from './text-lines'

/** Between two heights of the page. */
export interface Band {
  readonly bottom: number
  readonly top: number
}

export interface PlacedLine extends Band {
  readonly line: TextLine
  /** Where it begins and ends, for whoever reads the page */
  readonly left: number
  readonly right: number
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

const areLevel = (stray: TextLine, line: TextLine) =>
  line.matrix[0] === stray.matrix[0] &&
  line.matrix[1] === stray.matrix[1] &&
  line.bottom < middleOf(stray) &&
  middleOf(stray) < line.top

function isItemOf(sign: TextLine, line: TextLine | undefined): boolean {
  if (!line || !areLevel(sign, line)) return false
  const indent = startOf(line) - endOf(sign)
  return indent >= 0 && indent < WIDEST_INDENT * sign.size
}

/** Each stray is told by the line to which it belongs. */
function placeStrays(
  lines: readonly TextLine[],
  strays: ReadonlyMap<TextLine, TextLine>,
  join: (line: TextLine, stray: TextLine) => readonly TextLine[],
): readonly TextLine[] {
  const placed = new Set(strays.values())
  return lines.flatMap((line) => {
    const stray = strays.get(line)
    if (placed.has(line)) return []
    return stray ? join(line, stray) : line
  })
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
  return placeStrays(lines, signs, (item, sign) => [sign, item])
}

// ---- contents ----

const PAGE_NUMBER = /^(\d{1,4}|[ivxlc]{1,5})$/
const LEADER = /(\. ?){4}$/
const isEntry = (line: TextLine) => line.letters.at(-1)?.text === '.' && LEADER.test(textOf(line))
const isPageNumber = (line: TextLine) => line.letters.length <= 5 && PAGE_NUMBER.test(textOf(line))

const isNumberOf = (number: TextLine, entry: TextLine) =>
  areLevel(number, entry) && Math.abs(startOf(number) - endOf(entry)) < WIDEST_INDENT * number.size

/** Some programs draw the page numbers of the contents before or after all entries: who marks one means its line. */
export function placePageNumbers(lines: readonly TextLine[]): readonly TextLine[] {
  const entries = lines.filter(isEntry)
  if (!entries.length) return lines
  const numbers = new Map<TextLine, TextLine>()
  for (const number of lines.filter(isPageNumber)) {
    const entry = entries.find((line) => isNumberOf(number, line))
    if (entry && !numbers.has(entry)) numbers.set(entry, number)
  }
  return placeStrays(lines, numbers, (entry, number) => [entry, number])
}
