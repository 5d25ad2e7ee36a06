import { rotationMatrix } from '@/core/geometry/matrices'
import { type Quad, quadAngle, quadToRect, transformQuad } from '@/core/geometry/quads'

/** Selected text of one line, and where it stands. Whole lines bring their break along. */
export interface SelectedText extends Quad {
  readonly text: string
}

/** As whoever reads it sees it, with y growing downwards */
interface Cell {
  /** More than one where its words are wrapped */
  readonly lines: string[]
  readonly left: number
  readonly right: number
  readonly top: number
  readonly bottom: number
}
type Row = readonly Cell[]
/** Where the cells of all rows stand that are below each other */
type Column = Pick<Cell, 'left' | 'right'>

function toCells(pieces: readonly SelectedText[]): Cell[] {
  // Further parts of a line have no text.
  const [first, ...others] = pieces.filter(({ text }) => text)
  if (!first) return []
  const toUpright = rotationMatrix(-quadAngle(first))
  return [first, ...others].map((piece) => {
    const { left, right, top, bottom } = quadToRect(transformQuad(piece, toUpright))
    return { lines: [piece.text.replace(/\n$/, '')], left, right, top: -bottom, bottom: -top }
  })
}

// ---- rows ----

const overlap = (a: Column, b: Column) => a.left < b.right && b.left < a.right

/** In heights of a cell. Parts of formulas stand closer, or higher and lower than each other. */
const NARROWEST_GAP = 0.2
const MOST_UNEVEN = 0.3

function isNextCell(cell: Cell, row: Row): boolean {
  const [first, last] = [row[0], row.at(-1)]
  if (!first || !last) return false
  const height = Math.min(first.bottom - first.top, cell.bottom - cell.top)
  return cell.left - last.right > NARROWEST_GAP * height && Math.abs(cell.bottom - first.bottom) < MOST_UNEVEN * height
}

const MOST_WRAPPED = 8

/** How many of the next lines belong to the last cell of a row: in the row above, too, another cell stands beside it. */
function countWrapped(next: readonly Cell[], row: Row, above: Row | undefined): number {
  const last = row.at(-1)
  const index = next.findIndex((cell) => isNextCell(cell, row))
  const beside = next[index]
  if (!last || !beside || !above?.some((cell) => overlap(cell, beside) && !overlap(cell, last))) return 0
  return next.slice(0, index).every((cell) => overlap(cell, last) && cell.top > last.top) ? index : 0
}

function toRows(cells: readonly Cell[]): Row[] {
  const rows: Cell[][] = []
  // A row that is copied alone has none above it.
  const above = cells.slice(-1).some((cell) => isNextCell(cell, cells.slice(0, 1))) ? cells : undefined
  for (let index = 0; index < cells.length; index++) {
    const cell = cells[index] as Cell
    const row = rows.at(-1)
    if (row && isNextCell(cell, row)) {
      row.push(cell)
      continue
    }
    const wrapped = row ? countWrapped(cells.slice(index, index + MOST_WRAPPED), row, rows.at(-2) ?? above) : 0
    row?.at(-1)?.lines.push(...cells.slice(index, index + wrapped).flatMap(({ lines }) => lines))
    if (wrapped) index += wrapped - 1
    else rows.push([cell])
  }
  return rows
}

// ---- tables ----

const textOf = ({ lines }: Cell) => lines.join(' ')

/** From the left to the right. Headings over several columns don't count. */
function findColumns(rows: readonly Row[]): Column[] {
  const isHeading = (cell: Cell) => rows.some((row) => row.filter((other) => overlap(cell, other)).length > 1)
  const columns: Column[] = []
  for (const { left, right } of rows
    .flat()
    .sort((a, b) => a.left - b.left)
    .filter((cell) => !isHeading(cell))) {
    const last = columns.at(-1)
    if (last && left < last.right) columns[columns.length - 1] = { left: last.left, right: Math.max(last.right, right) }
    else columns.push({ left, right })
  }
  return columns
}

/** Figures stand at the right of their column, and a short heading above them at its left, or in its middle. */
function isOverFigures(heading: Column, figures: Column, rows: readonly Row[]): boolean {
  const hasFigures = (cell: Cell) => /\d/.test(textOf(cell))
  // Headings over both
  const single = rows.map((row) => row.filter((cell) => !(overlap(cell, heading) && overlap(cell, figures))))
  const cellsIn = (column: Column) => single.map((row) => row.filter((cell) => overlap(cell, column)))
  const [above, beside] = [cellsIn(heading), cellsIn(figures)]
  const isFilled = (cells: Row) => cells.length > 0
  const start = Math.max(0, above.findIndex(isFilled))
  // A heading over several columns may stand above one of them only.
  const [higher, below] = [beside.slice(0, start), beside.slice(start)]
  const areParted = above.findLastIndex(isFilled) < start + below.findIndex(isFilled)
  return areParted && ![...above, ...higher].flat().some(hasFigures) && below.flat().every(hasFigures)
}

function joinHeadings(columns: readonly Column[], rows: readonly Row[]): Column[] {
  const joined: Column[] = []
  for (const column of columns) {
    const last = joined.at(-1)
    const isSame = last && (isOverFigures(last, column, rows) || isOverFigures(column, last, rows))
    if (isSame) joined.splice(-1, 1, { left: last.left, right: column.right })
    else joined.push(column)
  }
  return joined
}

/** Before the items of a list, headings and lines of a program */
const ITEM_NUMBER = /^([•◦▪▫●○■□‣⁃–-]|§? ?\(?(\d{1,3}|[a-z]|[ivx]+)([.)]\d*)*)$/i
const EQUATION_NUMBER = /^\([A-Z]?\.?\d+(\.\d+)*[a-z]?\)$/
/** To a page number, or to write on */
const LEADER = /([^\p{L}\d\s])( ?\1){3}/u
const SAYS_SOMETHING = /\p{L}{2}|\d/u
/** Of diagrams and equations. Minus signs, and the likes of "≤ 5", stand in tables, too. */
const FORMULA = /[\u2200-\u2211\u2213-\u2217\u2220-\u2263\u2266-\u22ff\u{1d400}-\u{1d7ff}]/u
const LIST_SIGN = /^[•◦▪]/
const LONG = 22
/** Plans are strewn with words. */
const MOST_CELLS = 3000

const isMost = <T>(list: readonly T[], test: (entry: T) => boolean) => list.filter(test).length > list.length / 2

/** Tables of contents without leaders: the last column never falls. */
const areInOrder = (numbers: readonly string[]) =>
  numbers.every((text, index) => Number(text) >= Number(numbers[index - 1] ?? 0))

const withoutNumbers = (row: readonly string[]) =>
  row.slice(ITEM_NUMBER.test(row[0] ?? '') ? 1 : 0, EQUATION_NUMBER.test(row.at(-1) ?? '') ? -1 : undefined)

/** Words that are stretched over a line stand apart, too, but below no others. */
const areShared = (columns: readonly Column[], rows: readonly Row[]) =>
  isMost(columns, (column) => rows.filter((row) => row.some((cell) => overlap(cell, column))).length > 1)

const IS_FIGURE = /^[^\p{L}\s\d]*\d[^\p{L}\s]*$/u
const FIGURES = /^[^\p{L}\s\d]*\d[^\p{L}\s]*( [^\p{L}\s\d]*\d[^\p{L}\s]*| [%\p{Sc}])+$/u
/** "€" and "%" may stand apart, but belong to the figure before them. */
const BETWEEN_FIGURES = / (?![%\p{Sc}](?: |$))/u
/** As above, where "12 500" is one, but not "12,500 250" */
const BETWEEN_THOUSANDS = / (?!(?<=(?<![\d.,])(?:[1-9]|\d{2,3}) )\d{3}(?!\d)|[%\p{Sc}](?: |$))/u
/** Those of narrow columns are read as one line. */
function figuresOf(cell: Cell): readonly string[] {
  const text = textOf(cell)
  return FIGURES.test(text) ? text.split(BETWEEN_FIGURES) : [text]
}

/** What else stands side by side: prose in columns, formulas, contents, headings, and the blanks of a form */
function isTable(rows: readonly Row[], isAll: boolean): boolean {
  const inCells = rows.filter((row) => row.length > 1).map((row) => row.flatMap(figuresOf))
  const wide = inCells.map(withoutNumbers).filter((row) => row.length > 1)
  const width = Math.max(...wide.map((row) => row.length))
  const needed = (width > 2 ? 2 : 3) - (isAll ? 1 : 0)
  if (rows.flat().length > MOST_CELLS || wide.length < needed || wide.length <= inCells.length / 2) return false
  if (width === 2 && areInOrder(wide.map((row) => row.at(-1) ?? ''))) return false
  if (isMost(wide, (row) => isMost(row, (text) => text.length > LONG))) return false
  if (wide.some(([, ...others]) => others.some((text) => LIST_SIGN.test(text)))) return false
  const texts = wide.flat()
  if (texts.filter((text) => FORMULA.test(text)).length > texts.length / 4) return false
  return !texts.some((text) => LEADER.test(text)) && isMost(texts, (text) => SAYS_SOMETHING.test(text))
}

/** Each word below its own column, as far as that can be told: not all letters are equally wide. */
function areInColumns(words: readonly string[], { left, right }: Cell, columns: readonly Column[]): boolean {
  const letter = (right - left) / words.join(' ').length
  let start = left
  return words.every((word, index) => {
    const middle = start + (word.length / 2) * letter
    start += (word.length + 1) * letter
    const column = columns[index]
    return column !== undefined && column.left < middle && middle < column.right
  })
}

/** In points */
const SAME_PLACE = 0.5

/** "Heating and water 1,500": long entries reach up to their figure, which ends where others of its column do. */
function partEntry(
  cell: Cell,
  columns: readonly Column[],
  rows: readonly Row[],
  isFirst: boolean,
): readonly string[] | undefined {
  const text = textOf(cell)
  const figure = text.split(' ').at(-1) ?? ''
  const entry = text.slice(0, -figure.length - 1)
  // "Copies 12 500" may be 12,500 copies, or 500 of 12.
  if (text.split(BETWEEN_THOUSANDS).at(-1) !== figure) return undefined
  const last = columns.at(-1)
  const endsAlike = (other: Cell) =>
    last && overlap(other, last) && IS_FIGURE.test(textOf(other)) && Math.abs(other.right - cell.right) < SAME_PLACE
  // "VAT 19%" ends there, too, but belongs to the amount beside it.
  const startsAlike = (other: Cell) =>
    last && !overlap(other, last) && /\p{L}/u.test(textOf(other)) && Math.abs(other.left - cell.left) < SAME_PLACE
  if (columns.length > 2 || !IS_FIGURE.test(figure) || !/\p{L}.*[^,]$/u.test(entry)) return undefined
  // Entries that are centred start each at another place, the longest ones first. "Total of floor 2" stands at the right.
  const [first] = columns
  const startsFirst = ({ left }: Cell) => !!first && left - first.left < SAME_PLACE
  // Where those beside their figures end below each other, so do the others.
  const beside = rows.flat().filter((other) => first && last && overlap(other, first) && !overlap(other, last))
  const endBelow = isMost(beside, ({ right }) => !!first && first.right - right < SAME_PLACE)
  const isPlaced = isFirst && (startsFirst(cell) || (endBelow && !isMost(beside, startsFirst)))
  const isCentred = isPlaced && !/%$/.test(figure) && !/ [\d.,]+$/.test(entry)
  return rows.flat().some(endsAlike) && (isCentred || rows.flat().some(startsAlike)) ? [entry, figure] : undefined
}

/** Words and figures of narrow columns are read as one line: each goes into its own. */
function partWords(
  cell: Cell,
  columns: readonly Column[],
  above: readonly Row[],
  rows: readonly Row[],
): readonly string[] | undefined {
  const text = textOf(cell)
  const covered = columns.filter((column) => overlap(cell, column))
  if (covered.length < 2) return [text]
  if (FIGURES.test(text)) {
    const parted = [figuresOf(cell), text.split(BETWEEN_THOUSANDS)]
    return parted.find((figures) => figures.length === covered.length)
  }
  const words = text.split(' ')
  // Before any cells stand side by side there, it is their common heading.
  const isHeading = !above.some((row) => row.filter((other) => overlap(cell, other)).length > 1)
  if (words.length === covered.length && !isHeading && areInColumns(words, cell, covered)) return words
  return partEntry(cell, covered, rows, covered[0] === columns[0]) ?? [text]
}

/** The row as spreadsheets take it, each cell in its column. Nothing where that isn't certain. */
function placeCells(row: Row, columns: readonly Column[], above: readonly Row[], rows: readonly Row[]) {
  const placed: string[] = []
  for (const cell of row) {
    const column = columns.findIndex((other) => overlap(cell, other))
    const texts = partWords(cell, columns, above, rows)
    if (column < placed.length || !texts) return undefined
    while (placed.length < column) placed.push('')
    placed.push(...texts)
  }
  return placed.join('\t')
}

function placeRows(rows: readonly Row[], columns: readonly Column[]): readonly string[] | undefined {
  if (rows.length > 1 && !areShared(columns, rows)) return undefined
  const lines = rows.flatMap((row, index) => placeCells(row, columns, rows.slice(0, index), rows) ?? [])
  return lines.length === rows.length ? lines : undefined
}

/** The rows of a table as spreadsheets take them. Nothing where it may be something else. */
function toTable(rows: readonly Row[], isAll: boolean): readonly string[] | undefined {
  if (!isTable(rows, isAll)) return undefined
  const columns = findColumns(rows)
  return placeRows(rows, joinHeadings(columns, rows)) ?? placeRows(rows, columns)
}

/** Between the rows of a table, a heading or the next line of a cell may stand alone. */
const MOST_ALONE = 2
/** In heights of a line */
const WIDEST_SPACE = 4

function areApart([above]: Row, [below]: Row): boolean {
  return !above || !below || below.top - above.bottom > WIDEST_SPACE * (below.bottom - below.top)
}

/** Where the rows end that may form a table with this one: the last one in which cells stand side by side */
function endOfTable(rows: readonly Row[], start: number): number {
  let end = start + 1
  if (rows[start]?.length === 1) return end
  for (let index = end; index < rows.length; index++) {
    const row = rows[index] ?? []
    if (index > end + MOST_ALONE || areApart(rows[index - 1] ?? [], row)) break
    if (row.length > 1) end = index + 1
  }
  return end
}

const isBeside = (cell: Cell, { left, top, bottom }: Cell) =>
  left > cell.right && cell.top < (top + bottom) / 2 && (top + bottom) / 2 < cell.bottom

/** The rows of figures that the file draws column by column, such as coordinates on a plan. Lists of words are read so. */
function rowsOfColumns(cells: readonly Cell[]): readonly Row[] | undefined {
  if (!isMost(cells, (cell) => IS_FIGURE.test(textOf(cell)))) return undefined
  const columns: Cell[][] = []
  for (const cell of cells) {
    const last = columns.at(-1)?.at(-1)
    if (last && overlap(cell, last) && cell.top > last.top) columns.at(-1)?.push(cell)
    else columns.push([cell])
  }
  const [first = []] = columns
  if (first.length < 3 || columns.length < 2 || columns.some(({ length }) => length !== first.length)) return undefined
  const rows = first.map((_, index) => columns.flatMap((column) => column[index] ?? []))
  const isRow = ([start, ...others]: Row) => start && others.every((cell) => isBeside(start, cell))
  return rows.every(isRow) && isTable(rows, true) ? rows : undefined
}

/** Lines below each other; where they are the rows of a table, tabs part their cells. */
export function joinSelectedText(pieces: readonly SelectedText[]): string {
  const cells = toCells(pieces)
  const rows = rowsOfColumns(cells) ?? toRows(cells)
  const lines: string[] = []
  for (let start = 0, end = 0; start < rows.length; start = end) {
    end = endOfTable(rows, start)
    const part = rows.slice(start, end)
    lines.push(...(toTable(part, part.length === rows.length) ?? part.flat().flatMap((cell) => cell.lines)))
  }
  return lines.join('\n') + (pieces.findLast(({ text }) => text)?.text.endsWith('\n') ? '\n' : '')
}
