// Where the letters of a text stand. Files tell how large most texts came out in their own fonts, which nobody else has:
// ours are stretched to the same size, so that lines break where they did and nothing runs into its neighbour.

import type { Color, Paragraphs, TextLine } from '../records'
import { findBearings, isRightToLeft, type LetterRun, type Letters } from './letters'
import { farthest, findLines, LINE_STEP, type Line, type Piece, type Words } from './line-breaks'
import {
  isUnderlined,
  type Paragraph,
  type ParagraphFormat,
  readParagraphs,
  settleSigns,
  type TextRun,
} from './text-codes'

/** From the left end of its baseline, in the text's own place */
interface PlacedLetters {
  readonly run: LetterRun
  readonly x: number
  readonly y: number
  readonly size: number
  /** Beside their own width */
  readonly stretch: number
  readonly slant: number
  /** In place of that of the text */
  readonly color?: Color | undefined
}

export interface LaidText {
  readonly letters: readonly PlacedLetters[]
  /** Below words, and between the parts of a fraction */
  readonly rules: readonly { readonly x: number; readonly y: number; readonly length: number; readonly size: number }[]
  readonly left: number
  readonly bottom: number
  readonly right: number
  readonly top: number
}

const widthOf = (runs: readonly LetterRun[]) => runs.reduce((sum, { width }) => sum + width, 0)

const UNDERLINE = 0.2

function collect(
  pieces: readonly Piece[],
  start: { readonly x: number; readonly y: number; readonly stretch: number },
  target: { letters: PlacedLetters[]; rules: LaidText['rules'][number][] },
): void {
  let { x } = start
  for (const { runs, format, size, width, rise, advance, hasRule } of pieces) {
    const stretch = format.width * start.stretch
    let pen = x
    for (const run of runs) {
      const { slant, color } = format
      target.letters.push({ run, x: pen, y: start.y + rise, size, stretch, slant, color })
      pen += run.width * size * stretch
    }
    const length = width * start.stretch
    if (format.isUnderlined)
      target.rules.push({ x, y: start.y - UNDERLINE * format.height, length, size: format.height })
    if (hasRule) target.rules.push({ x, y: start.y + format.height / 2, length, size: format.height })
    x += advance * start.stretch
  }
}

/** Words that follow each other become one text, which programs find and copy as a line. */
function joinLetters(letters: readonly PlacedLetters[]): PlacedLetters[] {
  const joined: PlacedLetters[] = []
  for (const own of letters) {
    const last = joined.at(-1)
    const end = last && last.x + last.run.width * last.size * last.stretch
    const isNext =
      end !== undefined &&
      Math.abs(end - own.x) < 0.01 * own.size &&
      last?.run.face === own.run.face &&
      last.run.scale.x === own.run.scale.x &&
      LOOKS.every((key) => last[key] === own[key])
    if (!isNext) joined.push(own)
    else {
      const run = { ...own.run, text: last.run.text + own.run.text, width: last.run.width + own.run.width }
      joined[joined.length - 1] = { ...last, run }
    }
  }
  return joined
}

const LOOKS = ['y', 'size', 'stretch', 'slant', 'color'] as const

function sidesOf(letters: readonly PlacedLetters[]) {
  let [left, right] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (const { x, run, size, stretch } of letters) {
    left = Math.min(left, x)
    right = Math.max(right, x + run.width * size * stretch)
  }
  return { left, right }
}

/** Others are a mistake: a font that was missing, or an anchor that was never worked out. */
const isLikely = (length: number, natural: number) => length > 0.4 * natural && length < 2.5 * natural

export function layOutLine(line: TextLine, letters: Letters): LaidText {
  const { font, height, before, below, slant, width: ownWidth } = line
  const text = settleSigns(line.text)
  const size = letters.sizeFor(font, height)
  const runs = letters.runs(text, font)
  const full = widthOf(runs) * size
  const { left: bearing, right: end } = findBearings(runs)
  const ink = full - (bearing + end) * size
  const usual = Math.abs(ownWidth) * font.width
  const isKnown = isLikely(line.length, ink * usual)
  const width = isKnown ? line.length / ink : usual
  const x = isKnown || before === 0 ? line.start.x : -before * full * width
  const y = isKnown || (before === 0 && below === 0) ? line.start.y : -below * height
  const [stretch, length] = [width * Math.sign(ownWidth), full * width]
  const placed = { letters: [] as PlacedLetters[], rules: [] as LaidText['rules'][number][] }
  const format = { height, width: 1, font, slant, isUnderlined: isUnderlined(line.text) }
  const piece = { runs, format, size, width: full, rise: 0, advance: 0, left: 0, right: 0 }
  collect([piece], { x, y, stretch }, placed)
  const [left, right] = [x, x + length * Math.sign(ownWidth)].sort((a, b) => a - b) as [number, number]
  return { ...placed, left, right, bottom: y, top: y + height }
}

/** Of the numbers of a fraction, from the middle of the line */
const STACK_GAP = 0.15

/** How wide a blank is, in parts of a letter's height */
const BLANK = 0.38

function toPieces({ text, stack, ...format }: TextRun, letters: Letters): Piece[] {
  const { font, height } = format
  const size = letters.sizeFor(font, height)
  const own = format.width * font.width
  const make = (part: string, rise: number): Piece => {
    const runs = letters.runs(part, font)
    const width = widthOf(runs) * size * own
    const blank = (part.length - part.trimEnd().length) * BLANK * height * own
    const { left, right } = findBearings(runs)
    const sides = { left: left * size * own, right: right * size * own }
    return { runs, format: { ...format, width: own }, size, width, rise, advance: width, blank, ...sides }
  }
  if (text === '\t') return [{ ...make('', 0), isTab: true }]
  if (!stack) return [make(text, 0)]
  const middle = height / 2
  const parts = [make(stack.over, middle + STACK_GAP * height), make(stack.under, middle - (1 + STACK_GAP) * height)]
  const width = Math.max(...parts.map((part) => part.width))
  const [over, under] = parts as [Piece, Piece]
  return [
    { ...over, advance: 0 },
    { ...under, width: stack.hasLine ? width : under.width, advance: width, hasRule: stack.hasLine },
  ]
}

/** Words end behind their blanks and hyphens, but not in "A-101"; Chinese has none. */
const WORD_END = /(?<= |-(?!\d))|(?<=\t)|(?=\t)|(?<=[\u3000-\u9fff\uff00-\uffef])/

function settleIndents(paragraph: Paragraph, { height }: Paragraphs): ParagraphFormat {
  const { isInHeights, indent, left, tabs, align, isJustified = false } = paragraph
  const unit = isInHeights ? height : 1
  return { indent: indent * unit, left: left * unit, tabs: tabs.map((tab) => tab * unit), align, isJustified }
}

const toWords = (paragraph: Paragraph, text: Paragraphs, letters: Letters): Words => ({
  ...settleIndents(paragraph, text),
  pieces: paragraph.runs.flatMap((run) =>
    run.stack
      ? toPieces(run, letters)
      : run.text.split(WORD_END).flatMap((text) => toPieces({ ...run, text }, letters)),
  ),
})

/** Hebrew and Arabic lines begin on the right. Numbers among them keep the blank that follows on that side. */
function inReadingDirection({ places, end }: Line, stretch: number): Line['places'] {
  if (!isRightToLeft(places.flatMap(({ piece }) => piece.runs))) return places
  const turned = places.map(({ piece, x }) => {
    const blank = isRightToLeft(piece.runs) ? 0 : (piece.blank ?? 0)
    return { piece, x: end - x - (piece.advance - blank) * stretch }
  })
  return turned.reverse()
}

export function layOutParagraphs(text: Paragraphs, letters: Letters): LaidText {
  const { height, width, font, slant, anchor, spacing, breadth, columns } = text
  const paragraphs = readParagraphs(text.text, { height, width, font, slant }).map((one) => toWords(one, text, letters))
  const [lines, stretch] = findLines(text, paragraphs)
  const heightOf = (line: Line) => line.height || height
  const frame = Math.max(breadth, farthest(lines))
  const { count = 1, gap = 0, heights = [] } = columns ?? {}
  const placed: { line: Line; column: number; y: number }[] = []
  let [column, y, lowest] = [0, 0, 0]
  for (const [index, line] of lines.entries()) {
    const isFull = y < 0 && column + 1 < count && -y + heightOf(line) > (heights[column] ?? Number.POSITIVE_INFINITY)
    if (isFull) [column, y] = [column + 1, 0]
    y -= heightOf(line) * (index === 0 || y === 0 ? 1 : spacing * LINE_STEP)
    // Empty ones at its end don't count.
    if (line.places.length > 0) lowest = Math.min(lowest, y)
    placed.push({ line, column, y })
  }
  const whole = columns ? count * (breadth + gap) - gap : farthest(lines)
  const top = -lowest * anchor.y
  const out = { letters: [] as PlacedLetters[], rules: [] as LaidText['rules'][number][] }
  for (const { line, column: own, y: baseline } of placed) {
    const free = line.align === undefined || columns ? anchor.x : line.align
    const start = columns ? own * (breadth + gap) - whole * anchor.x : free * (frame - line.end) - frame * anchor.x
    const places = inReadingDirection(line, stretch)
    for (const { piece, x } of places) collect([piece], { x: start + x, y: top + baseline, stretch }, out)
  }
  const placedLetters = joinLetters(out.letters)
  return { letters: placedLetters, rules: out.rules, ...sidesOf(placedLetters), bottom: top + lowest, top }
}
