// Where the letters of a text stand. Files tell how large most texts came out in their own fonts, which nobody else has:
// ours are stretched to the same size, so that lines break where they did and nothing runs into its neighbour.

import { clamp } from '@/core/values/numbers'
import { findBearings, isRightToLeft, type LetterRun, type Letters } from './letters'
import type { Color, Paragraphs, TextLine } from './records'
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

interface Piece {
  readonly runs: readonly LetterRun[]
  readonly format: Omit<TextRun, 'text' | 'stack'>
  readonly size: number
  /** With the stretch of its format, but not yet with that of the whole text */
  readonly width: number
  readonly rise: number
  /** Further pieces stand at the same place, below or above. */
  readonly advance: number
  /** The room on both sides of its strokes */
  readonly left: number
  readonly right: number
  /** Of the blanks at its end, which may stand beyond that of the line */
  readonly blank?: number
  readonly hasRule?: boolean
  readonly isTab?: boolean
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

/** From line to line, in parts of a letter's height */
const LINE_STEP = 5 / 3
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

interface Words extends ParagraphFormat {
  readonly pieces: readonly Piece[]
}

/** A line as it broke; it begins so far from the left end of its frame. */
interface BrokenLine {
  readonly paragraph: Words
  readonly pieces: readonly Piece[]
  readonly start: number
  /** It reaches to the end of its frame. */
  readonly isFull?: boolean
}

/** From the left end of its frame */
interface Line {
  readonly places: readonly { readonly piece: Piece; readonly x: number }[]
  readonly end: number
  readonly align: number | undefined
}

/** From the first stroke to the last one: so files count how wide a text is. */
function inkWidth(lines: readonly Line[], stretch: number): number {
  let [left, right] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (const { places, end } of lines) {
    const [first, last] = [places[0], places.at(-1)]
    if (!first || !last) continue
    left = Math.min(left, first.x + first.piece.left * stretch)
    right = Math.max(right, end - last.piece.right * stretch)
  }
  return Math.max(0, right - left)
}

const tallest = (pieces: readonly Piece[], usual: number) =>
  pieces.reduce((most, { format }) => Math.max(most, format.height), 0) || usual

const farthest = (lines: readonly Line[]) => lines.reduce((most, { end }) => Math.max(most, end), 0)

/** Where a tab leads to, in parts of a letter's height */
const TAB = 4

function findTab(x: number, { tabs, left }: ParagraphFormat, height: number): number {
  const next = [...tabs, left].toSorted((a, b) => a - b).find((stop) => stop > x + 0.1 * height)
  return next ?? (Math.floor(x / (TAB * height)) + 1) * TAB * height
}

const after = (x: number, piece: Piece, paragraph: Words, stretch: number) =>
  piece.isTab ? findTab(x, paragraph, piece.format.height) : x + piece.advance * stretch

/** Breaks lines between words where they grow too long, in letters so many times as wide as ours. */
function breakLines(paragraphs: readonly Words[], breadth: number, stretch: number): BrokenLine[] {
  return paragraphs.flatMap((paragraph) => {
    const { left, indent } = paragraph
    let x = left + indent
    let pieces: Piece[] = []
    const lines: BrokenLine[] = [{ paragraph, pieces, start: x }]
    for (const piece of paragraph.pieces) {
      const end = x + (piece.advance - (piece.blank ?? 0)) * stretch
      if (breadth > 0 && end > breadth * 1.001 && pieces.length > 0) {
        x = left
        pieces = []
        lines.push({ paragraph, pieces, start: x })
      }
      pieces.push(piece)
      x = after(x, piece, paragraph, stretch)
    }
    if (!paragraph.isJustified) return lines
    return lines.map((line, index) => ({ ...line, isFull: index + 1 < lines.length }))
  })
}

function placeLine({ paragraph, pieces, start }: BrokenLine, stretch: number): Line {
  let [x, end] = [start, start]
  const places = pieces.map((piece) => {
    const place = { piece, x }
    x = after(x, piece, paragraph, stretch)
    end = x - (piece.isTab ? 0 : (piece.blank ?? 0) * stretch)
    return place
  })
  return { places, end, align: paragraph.align }
}

/** Spreads the words of a line to the end of its frame. What stands before a tab stays there. */
function justify({ places, end, align }: Line, breadth: number): Line {
  const first = places.findLastIndex(({ piece }) => piece.isTab) + 1
  const gaps = places.slice(first, -1).filter(({ piece }) => piece.blank).length
  if (gaps === 0) return { places, end, align }
  let shift = 0
  const spread = places.map(({ piece, x }, index) => {
    const place = { piece, x: x + shift }
    if (index >= first && piece.blank) shift += (breadth - end) / gaps
    return place
  })
  return { places: spread, end: breadth, align }
}

/** Words end behind their blanks and hyphens; Chinese has none. */
const WORD_END = /(?<=[ -])|(?<=\t)|(?=\t)|(?<=[\u3000-\u9fff\uff00-\uffef])/

const STRETCHES = [1, 0.95, 1.05, 0.9, 1.1, 0.85, 1.15, 0.8, 1.2, 0.75, 1.3, 0.7, 1.4, 0.65, 1.5, 1.6]

/** The lines as they broke, with letters so many times as wide as ours as they were */
function findLines(text: Paragraphs, paragraphs: readonly Words[]): readonly [lines: Line[], stretch: number] {
  const { size, height, spacing, breadth, columns } = text
  const place = (broken: readonly BrokenLine[], stretch: number) => broken.map((line) => placeLine(line, stretch))
  const plain = breakLines(paragraphs, breadth, 1)
  const finish = (broken: readonly BrokenLine[], stretch: number) =>
    broken.map((line) => (line.isFull ? justify(placeLine(line, stretch), breadth) : placeLine(line, stretch)))
  if (!(size.x > 0) || !(inkWidth(place(plain, 1), 1) > 0) || columns) return [finish(plain, 1), 1]
  const step = spacing * LINE_STEP
  const rowsOff = (broken: readonly BrokenLine[]) => {
    const whole = broken.reduce((sum, { pieces }, at) => sum + tallest(pieces, height) * (at === 0 ? 1 : step), 0)
    return Math.abs(Math.round((size.y - whole) / (step * height)))
  }
  let best = { broken: plain, stretch: 1, distance: Number.POSITIVE_INFINITY }
  for (const stretch of STRETCHES) {
    const broken = stretch === 1 ? plain : breakLines(paragraphs, breadth, stretch)
    const distance = Math.abs(Math.log(size.x / inkWidth(place(broken, stretch), stretch))) + rowsOff(broken)
    if (distance < best.distance - 0.02) best = { broken, stretch, distance }
  }
  // Broken again, they might break elsewhere. Indents and tabs stay where they are, so it takes some steps.
  let { stretch } = best
  for (let step = 0; step < 4; step++) {
    const fit = size.x / inkWidth(place(best.broken, stretch), stretch)
    stretch = clamp(stretch * fit, 0.6 * best.stretch, 1.6 * best.stretch)
  }
  return [finish(best.broken, stretch), stretch]
}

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
  const heightOf = ({ places }: Line) =>
    tallest(
      places.map(({ piece }) => piece),
      height,
    )
  const frame = Math.max(breadth, farthest(lines))
  const { count = 1, gap = 0, heights = [] } = columns ?? {}
  const placed: { line: Line; column: number; y: number }[] = []
  let [column, y, lowest] = [0, 0, 0]
  for (const [index, line] of lines.entries()) {
    const isFull = y < 0 && column + 1 < count && -y + heightOf(line) > (heights[column] ?? Number.POSITIVE_INFINITY)
    if (isFull) [column, y] = [column + 1, 0]
    y -= heightOf(line) * (index === 0 || y === 0 ? 1 : spacing * LINE_STEP)
    lowest = Math.min(lowest, y)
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
