import {
  composeMatrices,
  flipVerticalMatrix,
  type Matrix2D,
  matrixScaleX,
  matrixScaleY,
  scaleMatrix,
  transformPoint,
} from '@/core/geometry/matrices'
import { type PathCommand, pointsToPath } from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import { type EdgeRect, inflateRect, rectCorners, rectHeight, rectWidth } from '@/core/geometry/rectangles'
import { type TextDirection, type WrittenLine, writtenLines } from '@/core/text/bidi'
import { type TextMeasurer, textMeasurer } from './text-measurement'

export interface TextLayoutOptions {
  /** Whether lines that don't fit the box are cut off when drawn. */
  readonly withClip: boolean
  /** Whether lines that don't fit the box are left out. */
  readonly clipMaxLines: boolean
  getPadding(fontSize: number): number
  /** From the top of a line to its baseline. */
  getBaseLine(fontSize: number): number
  getLineHeight(fontSize: number): number
}

/** Text boxes and captions. */
export const TEXT_LAYOUT_OPTIONS: TextLayoutOptions = {
  withClip: false,
  clipMaxLines: true,
  getPadding: () => 0,
  getBaseLine: (fontSize) => 0.879 * fontSize,
  getLineHeight: (fontSize) => 1.12 * fontSize,
}

/** The text inside a callout. */
export const TEXT_FONT_BEHAVIOR: TextLayoutOptions = {
  withClip: true,
  clipMaxLines: false,
  getPadding: (fontSize) => fontSize * 0.122 - 1.3333 / 2,
  getBaseLine: (fontSize) => 0.81 * fontSize,
  getLineHeight: (fontSize) => 1.21 * fontSize,
}

export interface TextLayoutLine {
  /** With marks that nobody sees, where letters of other lines order what it begins or ends with. */
  readonly contentString: string
  /** Of its paragraph: the line itself may begin with letters that run the other way. */
  readonly direction: TextDirection
  /** Where the baseline has its left end, in the flipped frame in which the text is drawn. */
  readonly point: Point
  /** From the flipped frame onto the page; letters keep their size in a stretched box. */
  readonly matrix: Matrix2D
}

export interface Paragraph {
  readonly text: string
  readonly lines: readonly string[]
}

export interface TextLayout {
  readonly outer: PathCommand[]
  readonly lines: readonly TextLayoutLine[]
  /** Puts lines that end elsewhere into the same box. */
  readonly placeLines: (paragraphs: readonly Paragraph[]) => TextLayoutLine[]
  readonly clip: boolean
  readonly matrix: Matrix2D
  readonly bounds: EdgeRect
  readonly scaleX: number
  readonly scaleY: number
  /** The middle of the border. */
  readonly borderPoints: readonly Point[]
  readonly borderPath: PathCommand[]
  /** The outside of the border. */
  readonly outlinePath: PathCommand[]
}

export const splitLines = (text: string) => text.split(/\r\n|\r|\n/)

export interface WrappedText {
  readonly lines: string[]
  /** The same lines, by their paragraphs */
  readonly paragraphs: readonly Paragraph[]
  /** The widest character that was measured alone: no narrower column can hold the text. */
  readonly fitWidth: number
}

/** Canvas and font files differ in the last digits, and boxes are rounded: one made to fit its text must hold it. */
const BOX_TOLERANCE = 0.01

/** A no-break space is a letter here: it must keep its neighbours on one line. */
const WORD_AND_SPACE = /^((?:\S|[\u00a0\u202f\ufeff])*)((?:(?![\u00a0\u202f\ufeff])\s)*)/

const isOneCharacter = (text: string) => text.length === ((text.codePointAt(0) ?? 0) > 0xffff ? 2 : 1)

let graphemes: Intl.Segmenter | undefined

/** As people count them: with their marks */
export function characters(text: string): string[] {
  graphemes ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' })
  return Array.from(graphemes.segment(text), ({ segment }) => segment)
}

export function wrapTextLines(
  measure: TextMeasurer,
  maxWidth: number,
  text: string,
  maxLines = Number.POSITIVE_INFINITY,
): WrappedText {
  const lines: string[] = []
  let fitWidth = Number.NEGATIVE_INFINITY

  const fits = (candidate: string) => {
    if (!candidate) return true
    const { width } = measure(candidate)
    if (isOneCharacter(candidate)) fitWidth = Math.max(fitWidth, width)
    return !(width > maxWidth + BOX_TOLERANCE)
  }

  /** Fills lines with pieces of a word that is wider than the column; the last piece is left for what follows. */
  const breakWord = (word: string) => {
    let piece = ''
    for (const character of characters(word)) {
      if (lines.length >= maxLines) return ''
      if (fits(piece + character)) {
        piece += character
        continue
      }
      if (piece) lines.push(piece)
      piece = character
      if (!fits(character)) {
        lines.push(character)
        piece = ''
      }
    }
    return piece
  }

  const placeParagraph = (paragraph: string) => {
    let line = ''
    let spacing = ''
    let rest = paragraph
    while (lines.length < maxLines) {
      const [found = '', word = '', space = ''] = WORD_AND_SPACE.exec(rest) ?? []
      const candidate = line + spacing + word
      if (fits(candidate)) {
        rest = rest.slice(found.length)
        if (!rest) {
          lines.push(candidate)
          return
        }
        line = candidate
        spacing = space
      } else if (line) {
        lines.push(line)
        line = ''
        spacing = ''
      } else {
        const lastPiece = breakWord(word)
        // After a word that ends with its line, the space belongs to that line.
        rest = lastPiece ? lastPiece + rest.slice(word.length) : rest.slice(found.length)
        spacing = ''
        if (!rest) return
      }
    }
  }

  const paragraphs = splitLines(text).map((paragraph) => {
    const first = lines.length
    placeParagraph(paragraph)
    return { text: paragraph, lines: lines.slice(first, maxLines) }
  })
  return { lines: lines.slice(0, maxLines), paragraphs, fitWidth }
}

export const textWrapper =
  (fontSize: number, fontFamily: string) =>
  (maxWidth: number, text: string, maxLines?: number): WrappedText =>
    wrapTextLines(textMeasurer(fontSize, fontFamily), maxWidth, text, maxLines)

/** A thousandth of the last line may be missing. */
const countLines = (height: number, lineHeight: number) => Math.max(1, Math.floor(height / lineHeight + 0.001))

/** Which share of the room beside a line lies before it. */
const ROOM_BEFORE_LINE: Readonly<Record<string, number | undefined>> = { Center: 0.5, Right: 1 }

export type LayoutText = (
  fontSize: number,
  fontFamily: string,
  text: string | undefined,
  bounds: EdgeRect,
  matrix: Matrix2D,
  borderWidth?: number,
  alignment?: string,
) => TextLayout

/** Page space is y-up: the first line lies at the side of the box with the larger y, its `bottom`. */
export const createTextLayout =
  (options: TextLayoutOptions): LayoutText =>
  (fontSize, fontFamily, text, bounds, matrix, borderWidth = 0, alignment = '') => {
    const lineHeight = options.getLineHeight(fontSize)
    const inner = inflateRect(bounds, -options.getPadding(fontSize))
    // Letters keep their size in a stretched box.
    const scaleX = matrixScaleX(matrix)
    const scaleY = matrixScaleY(matrix)
    const width = Math.max(lineHeight / 2, rectWidth(inner) * scaleX)
    const height = (rectHeight(inner) + BOX_TOLERANCE) * scaleY
    const maxLines = options.clipMaxLines ? countLines(height, lineHeight) : undefined
    const { paragraphs } = textWrapper(fontSize, fontFamily)(width, text ?? '', maxLines)

    const roomBefore = ROOM_BEFORE_LINE[alignment] ?? 0
    const indentOf = (line: string) =>
      roomBefore && roomBefore * (width - textMeasurer(fontSize, fontFamily)(line).width)

    const placeLine = ({ text: contentString, direction }: WrittenLine, index: number): TextLayoutLine => {
      const depth = lineHeight * index + options.getBaseLine(fontSize)
      const anchor = { x: inner.left + indentOf(contentString) / scaleX, y: inner.bottom - depth / scaleY }
      return {
        contentString,
        direction,
        point: { x: anchor.x, y: -anchor.y },
        matrix: composeMatrices(flipVerticalMatrix(), scaleMatrix(1 / scaleX, 1 / scaleY, anchor), matrix),
      }
    }
    const placeLines = (written: readonly Paragraph[]) =>
      written.flatMap((paragraph) => writtenLines(paragraph.text, paragraph.lines)).map(placeLine)

    const cornersAround = (margin: number) =>
      rectCorners(inflateRect(bounds, margin)).map((corner) => transformPoint(corner, matrix))
    const borderPoints = cornersAround(borderWidth / 2)
    return {
      outer: pointsToPath(cornersAround(0), true),
      lines: placeLines(paragraphs),
      placeLines,
      clip: options.withClip,
      matrix,
      bounds,
      scaleX,
      scaleY,
      borderPoints,
      borderPath: pointsToPath(borderPoints, true),
      outlinePath: pointsToPath(cornersAround(borderWidth), true),
    }
  }

export const layoutText = createTextLayout(TEXT_LAYOUT_OPTIONS)
