// Where the lines of a paragraph break. Files tell how wide and high most texts came out in their own fonts: ours break so that
// they take the same room.

import { clamp } from '@/core/values/numbers'
import type { Paragraphs } from '../records'
import type { LetterRun } from './letters'
import type { ParagraphFormat, TextRun } from './text-codes'

export interface Piece {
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

/** From line to line, in parts of a letter's height */
export const LINE_STEP = 5 / 3

export interface Words extends ParagraphFormat {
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
export interface Line {
  readonly places: readonly { readonly piece: Piece; readonly x: number }[]
  readonly end: number
  readonly align: number | undefined
  /** Of its largest letters; 0 without any */
  readonly height: number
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

export const farthest = (lines: readonly Line[]) => lines.reduce((most, { end }) => Math.max(most, end), 0)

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
  const height = pieces.reduce((most, { format }) => Math.max(most, format.height), 0)
  return { places, end, align: paragraph.align, height }
}

/** Spreads the words of a line to the end of its frame. What stands before a tab stays there. */
function justify(line: Line, breadth: number): Line {
  const { places, end } = line
  const first = places.findLastIndex(({ piece }) => piece.isTab) + 1
  const gaps = places.slice(first, -1).filter(({ piece }) => piece.blank).length
  if (gaps === 0) return line
  let shift = 0
  const spread = places.map(({ piece, x }, index) => {
    const place = { piece, x: x + shift }
    if (index >= first && piece.blank) shift += (breadth - end) / gaps
    return place
  })
  return { ...line, places: spread, end: breadth }
}

const STRETCHES = [1, 0.95, 1.05, 0.9, 1.1, 0.85, 1.15, 0.8, 1.2, 0.75, 1.3, 0.7, 1.4, 0.65, 1.5, 1.6]

/** The lines as they broke, with letters so many times as wide as ours as they were */
export function findLines(text: Paragraphs, paragraphs: readonly Words[]): readonly [lines: Line[], stretch: number] {
  const { size, height, spacing, breadth, columns } = text
  const place = (broken: readonly BrokenLine[], stretch: number) => broken.map((line) => placeLine(line, stretch))
  const plain = breakLines(paragraphs, breadth, 1)
  const finish = (broken: readonly BrokenLine[], stretch: number) =>
    broken.map((line) => (line.isFull ? justify(placeLine(line, stretch), breadth) : placeLine(line, stretch)))
  if (!(size.x > 0) || !(inkWidth(place(plain, 1), 1) > 0) || columns) return [finish(plain, 1), 1]
  const step = spacing * LINE_STEP
  const rowsOff = (lines: readonly Line[]) => {
    const whole = lines.reduce((sum, line, at) => sum + (line.height || height) * (at === 0 ? 1 : step), 0)
    return Math.abs(Math.round((size.y - whole) / (step * height)))
  }
  let best = { broken: plain, stretch: 1, distance: Number.POSITIVE_INFINITY }
  for (const stretch of STRETCHES) {
    const broken = stretch === 1 ? plain : breakLines(paragraphs, breadth, stretch)
    const lines = place(broken, stretch)
    const distance = Math.abs(Math.log(size.x / inkWidth(lines, stretch))) + rowsOff(lines)
    if (distance < best.distance - 0.02) best = { broken, stretch, distance }
  }
  // Broken again, they might break elsewhere. Indents and tabs stay where they are, so it takes some steps.
  let { stretch } = best
  for (let round = 0; round < 4; round++) {
    const fit = size.x / inkWidth(place(best.broken, stretch), stretch)
    stretch = clamp(stretch * fit, 0.6 * best.stretch, 1.6 * best.stretch)
  }
  return [finish(best.broken, stretch), stretch]
}
