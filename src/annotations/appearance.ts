import { isSameColor, isVisibleColor } from '@/core/values/colors'
import { isTextType, type TextType } from './kinds'
import type { AnnotationRecord } from './records'
import { type BorderStyle, CLOUD_RADIUS_FACTOR } from './vocabulary'

// How a markup's line, border and letters are drawn. Fields of a record have other meanings in some kinds: the stroke's
// width is the size of a text's letters, and finished ink has none. So whoever needs them asks here.

type Look = Pick<AnnotationRecord, 'strokeWidth' | 'tertiaryColor' | 'tertiaryOpacity' | 'tertiarySize'>

/** Of the letters in a text box or callout */
export const fontSizeOf = ({ strokeWidth = 0 }: Look): number => strokeWidth

/** Without a width of their own, the lines of a callout follow its letters. */
export const getCalloutLineWidth = (fontSize: number, tertiarySize: number | undefined): number =>
  tertiarySize || fontSize / 12

const TEXT_LINE_WIDTHS: Readonly<Record<TextType, (fontSize: number, tertiarySize: number | undefined) => number>> = {
  text: (_fontSize, tertiarySize = 0) => tertiarySize,
  callout: getCalloutLineWidth,
}

/** Of the line that a markup consists of, or that runs around it */
export function lineWidthOf({ type, strokeOpacity, strokeWidth = 0, tertiarySize }: AnnotationRecord): number {
  if (isTextType(type)) return TEXT_LINE_WIDTHS[type](strokeWidth, tertiarySize)
  // Finished strokes of a pen are filled outlines.
  return (type === 'ink' || type === 'tape') && !strokeOpacity ? 0 : strokeWidth
}

/** Leader lines, and the arm of a caption */
export const thinLineWidthOf = (annotation: AnnotationRecord): number => lineWidthOf(annotation) / 2

type Range = readonly [min: number, max: number]

const FONT_SIZES: Readonly<Record<TextType, Range>> = { text: [0.5, 256], callout: [8, 4096] }
const LINE_WIDTHS: Range = [0.5, 128]

/** What `strokeWidth` may become when a markup is scaled */
export const strokeWidthRange = ({ type }: AnnotationRecord): Range =>
  isTextType(type) ? FONT_SIZES[type] : LINE_WIDTHS

// ---- borders ----

interface TextBorder {
  readonly color: string
  readonly opacity: number
  readonly width: number
}

/** Nothing where no border is seen */
export function textBorderOf({ tertiaryColor, tertiaryOpacity = 1, tertiarySize = 0 }: Look): TextBorder | null {
  const isSeen = isVisibleColor(tertiaryColor) && tertiaryOpacity > 0 && tertiarySize > 0
  return isSeen ? { color: tertiaryColor, opacity: tertiaryOpacity, width: tertiarySize } : null
}

/** A callout as the shape that its lines are: its own stroke is the colour of the letters. */
export function calloutLineStyle(annotation: AnnotationRecord): AnnotationRecord {
  const { stroke, strokeOpacity, tertiaryColor, tertiaryOpacity } = annotation
  const width = lineWidthOf(annotation)
  return {
    ...annotation,
    fill: 'none',
    fillOpacity: 0,
    stroke: isVisibleColor(tertiaryColor) ? tertiaryColor : stroke,
    strokeOpacity: tertiaryOpacity || strokeOpacity,
    strokeWidth: width,
    tertiarySize: width,
  }
}

/** Whether the border of a shape is plain or a cloud, whichever of the two ways to say so its record uses */
export function borderStyleOf({ type, borderStyle = 0 }: AnnotationRecord): BorderStyle {
  if (type === 'cloud') return 1
  return type === 'hyperlink' || type === 'ellipse' ? 0 : borderStyle
}

/** How far a border reaches beyond its path, in widths of its line */
export const borderReach = (style: BorderStyle): number => (style === 0 ? 0.5 : CLOUD_RADIUS_FACTOR + 0.5)

// ---- colours ----

export interface ShownColor {
  readonly of: 'stroke' | 'fill' | 'textBorder'
  readonly color: string
  readonly opacity: number
}

/** The colours of a markup itself, each once, and none that isn't seen. Captions have their own. */
export function shownColorsOf(annotation: AnnotationRecord): readonly ShownColor[] {
  const { stroke, strokeOpacity, fill, fillOpacity, tertiaryColor, tertiaryOpacity = 0 } = annotation
  const found: ShownColor[] = []
  const add = (of: ShownColor['of'], color: string | null | undefined, opacity: number) => {
    if (!isVisibleColor(color) || !(opacity > 0)) return
    if (!found.some((other) => isSameColor(other.color, color))) found.push({ of, color, opacity })
  }
  add('stroke', stroke, strokeOpacity)
  add('fill', fill, fillOpacity)
  add('textBorder', tertiaryColor, tertiaryOpacity)
  return found
}
