import { type EdgeRect, rectCenter, rectHeight } from '@/core/geometry/rectangles'
import type { PdfDictionary } from '@/engine/objects/values'
import type { TextLine } from '@/pdf-worker/text-lines'

/** One part of a row, in points from where the page's text begins */
export interface Cell {
  readonly left: number
  readonly right: number
  /** What it has in common with the cells above and beneath it */
  readonly side: 'left' | 'right' | 'center'
  /** Dots lead to it. */
  readonly isLed?: boolean
}

/** A line, or one part of a row */
export interface RowPart extends TextLine {
  readonly isLed?: boolean
  /** It ends where somebody has answered. */
  readonly isAnswered?: boolean
  /** What was taken off the page, for the line says it */
  readonly taken?: readonly PdfDictionary[]
}

/** "•", "☐", "1.", "b)" */
export const LIST_ITEM = /^([•▪◦–●■□☐☑☒▶►❑❖➢✓-]|\d{1,2}[.)]|[a-z]\))\s/

const NUMBER = /^[^\p{L}]*\d[^\p{L}]*$/u
/** "2.1", "(a)", "§ 4": what follows is a text, and may go on in the next line */
const CLAUSE = /^(§ ?)?\(?(\d{1,3}(\.\d{1,3})*|[a-z]{1,3}|[IVX]+)[.)]?$/

/** Between two words, or two parts of a row that stand far from each other */
interface Gap {
  readonly line: TextLine
  readonly start: number
  readonly end: number
  /** Its place among the letters */
  readonly index?: number
}

// In parts of the letters' size
/** Justified text has hardly any as wide. */
const CELL_GAP = 0.7
/** How far a table's next rows are */
const NEAR = 5

const isSameWay = (a: TextLine, b: TextLine) => a.matrix.every((value, index) => value === b.matrix[index])
const isBeside = (a: TextLine, b: TextLine | undefined) =>
  b !== undefined && Math.abs(a.bottom - b.bottom) < 0.4 * a.size && isSameWay(a, b)

const areColumn = (a: Gap, b: Gap) =>
  a.line !== b.line &&
  a.start < b.end &&
  b.start < a.end &&
  Math.abs(a.line.bottom - b.line.bottom) < NEAR * a.line.size &&
  !isBeside(a.line, b.line) &&
  isSameWay(a.line, b.line)

/** That between most words of a justified line. Others have none, or a narrow one inside of their cells. */
function usualGap(widths: readonly number[], size: number): number {
  const middle = [...widths].sort((a, b) => a - b)[widths.length >> 1] ?? 0
  const alike = widths.filter((width) => Math.abs(width - middle) < 0.03 * size)
  return alike.length > Math.max(1, widths.length / 2) ? middle : 0
}

/** Those between cells: far wider than the line's other gaps, or parting numbers */
function findGaps(line: TextLine, isAlone: boolean): { readonly gap: Gap; readonly isClear: boolean }[] {
  if (line.letters.some(({ level }) => level % 2 === 1)) return []
  const gaps = line.letters.flatMap(({ text, start, end }, index) =>
    text === ' ' ? [{ line, index, start, end }] : [],
  )
  const widths = gaps.map(({ start, end }) => end - start)
  const narrowest = Math.min(...widths)
  const text = line.letters.map((letter) => letter.text[0]).join('')
  const words = text.split(' ')
  const areNumbers = words.filter((word) => NUMBER.test(word)).length >= words.length / 2
  // Cells that say the same, such as dashes between numbers, are no list, and have gaps alike, too.
  const areAlike = new Set(words).size <= words.length / 2
  const least = Math.max(CELL_GAP * line.size, areNumbers || areAlike ? 0 : 1.5 * usualGap(widths, line.size))
  return gaps.flatMap((gap, word) => {
    const [width, before] = [gap.end - gap.start, text.slice(0, gap.index)]
    // After one, justified text has the widest gaps.
    const isSentence = word > 2 && /[.:!?]$/.test(before) && /^\p{Lu}/u.test(words[word + 1] ?? '')
    const isItem = !areAlike && LIST_ITEM.test(`${before} `)
    if (width < (isSentence ? 2 : 1) * least || isItem || (isAlone && CLAUSE.test(before))) return []
    const isNumber = [words[word], words[word + 1]].some((one) => NUMBER.test(one ?? ''))
    return [{ gap, isClear: width > 2.2 * narrowest || (areNumbers && isNumber) }]
  })
}

/** Dots of any kind, also such as no program can name. Other signs may stand for a hidden number. */
const LEADER = /(([.·․‥・‧⋅])(\s*\2){3,}|[…\ufffd](\s*[…\ufffd])+)\s*$/
/** Forms have words and units behind their dots, some of which would be Roman numbers above 39: "cm", "l". */
const PAGE_NUMBERS =
  /((\p{L}{1,2}[-.–]?|\p{Sc}\s?)?\p{N}+([-.–,'’]\s?\p{N}+)*(\s?\p{Sc})?|(?=[xvi])x{0,3}(i[xv]|v?i{0,3}))$/iu
/** Longer lines are none that anybody reads, and would take minutes to search. */
const LONGEST = 500

/** "Preface . . . . . xi", "Trials and Appeals ........ 131-151", "Coffee ..... 3.50 €" */
export function findEntry(text: string): { readonly title: string; readonly pages: string } | undefined {
  const [pages] = (text.length < LONGEST && PAGE_NUMBERS.exec(text)) || []
  const before = pages ? text.slice(0, -pages.length) : ''
  const leader = LEADER.exec(before)
  return pages && leader ? { title: before.slice(0, leader.index).trimEnd(), pages } : undefined
}

const textOf = ({ letters }: TextLine) => letters.map(({ text }) => text[0]).join('')

/**
 * The title and the pages of such an entry are two cells, and the dots between them none. Each of the three may be a line
 * of its own already.
 */
export function partEntries(lines: readonly TextLine[]): RowPart[] {
  /** Where a line ends in dots, and the pages are the next one */
  const titleBefore = (line: TextLine | undefined, next: TextLine | undefined) => {
    const entry = line && next && isBeside(line, next) ? findEntry(textOf(line) + textOf(next)) : undefined
    return next && entry?.pages === textOf(next) ? entry.title : ''
  }
  return lines.flatMap((line, index): RowPart[] => {
    if (line.letters.some(({ level }) => level % 2 === 1)) return [line]
    const [before, next] = [lines[index - 1], lines[index + 1]]
    if (titleBefore(before, line)) return [{ ...line, isLed: true }]
    const entry = findEntry(textOf(line))
    const title = entry?.title || titleBefore(line, next)
    const first = title ? [{ ...line, letters: line.letters.slice(0, title.length) }] : []
    if (!entry || (!title && !isBeside(line, before))) return title ? first : [line]
    return [...first, { ...line, letters: line.letters.slice(-entry.pages.length), isLed: true }]
  })
}

/** At these gaps among its letters */
export function partAt(line: RowPart, gaps: readonly number[]): RowPart[] {
  const ends = [...gaps, line.letters.length]
  return ends.map((end, at) => ({ ...line, letters: line.letters.slice(at && (ends[at - 1] ?? 0) + 1, end) }))
}

/** Cells of a narrow table read as one line: they are parted where such gaps stand above each other. */
export function partRows(lines: readonly RowPart[]): RowPart[] {
  const found = lines.flatMap((line, index) =>
    findGaps(line, !isBeside(line, lines[index - 1]) && !isBeside(line, lines[index + 1])),
  )
  const wide = lines.flatMap((line, index): Gap[] => {
    const [next, start] = [lines[index + 1], line.letters.at(-1)?.end ?? 0]
    return next && isBeside(line, next) ? [{ line, start, end: next.letters[0]?.start ?? start }] : []
  })
  const clear = [...wide, ...found.flatMap(({ gap, isClear }) => (isClear ? [gap] : []))]
  const places = new Map<TextLine, number[]>()
  for (const { gap } of found)
    if (clear.some((other) => areColumn(gap, other)))
      places.set(gap.line, [...(places.get(gap.line) ?? []), gap.index ?? 0])
  return lines.flatMap((line) => partAt(line, places.get(line) ?? []))
}

type Box = EdgeRect<'view'>

/** The edge that most cells of its column share. Numbers of one length share both. */
export function sideOf(cell: Box, text: string, others: readonly Box[]): Cell['side'] | undefined {
  const column = others.filter(
    (other) =>
      other !== cell &&
      other.left < cell.right &&
      cell.left < other.right &&
      Math.abs(other.top - cell.top) < 2 * NEAR * rectHeight(cell),
  )
  const count = (place: (box: Box) => number) =>
    column.filter((other) => Math.abs(place(other) - place(cell)) < 1).length
  const [left, right] = [count((box) => box.left), count((box) => box.right)]
  const center = count((box) => rectCenter(box).x)
  if (left + right + center === 0) return undefined
  if (center > Math.max(left, right)) return 'center'
  return right > left || (right === left && NUMBER.test(text)) ? 'right' : 'left'
}
