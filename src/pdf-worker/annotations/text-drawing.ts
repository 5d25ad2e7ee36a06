import { fontSizeOf, textBorderOf } from '@/annotations/appearance'
import { loadFontFileMeasurement, needsCanvas } from '@/annotations/font-file-measurement'
import type { MeasurementCaptionProps } from '@/annotations/geometry/caption-props'
import { isMeasurementType, isTextType } from '@/annotations/kinds'
import { CAPTION_CORNER_RADIUS, captionFirstLine, DEFAULT_CAPTION_COLOR } from '@/annotations/measurement/captions'
import { type AnnotationRecord, DEFAULT_FONT_FAMILY } from '@/annotations/records'
import { TEXT_LAYOUT_OPTIONS, type TextLayout } from '@/annotations/text-layout'
import { setTextMeasurement, textMeasurer } from '@/annotations/text-measurement'
import {
  composeMatrices,
  IDENTITY_MATRIX,
  type Matrix2D,
  translationFromPoint,
  translationMatrix,
} from '@/core/geometry/matrices'
import { type Path, pathCommands } from '@/core/geometry/path-commands'
import { rectFromCentre } from '@/core/geometry/rectangles'
import { isCanvasReadable } from '@/core/images/canvas-pixels'
import type { TextDirection } from '@/core/text/bidi'
import { placeCaptionLetters } from '@/core/text/font-outlines'
import { isVisibleColor } from '@/core/values/colors'
import { drawingStyle, drawPath, type Sheet } from './appearances'
import { drawTextPicture } from './text-pictures'

// ---- fonts ----

/** What captions are made of besides their labels. */
const CAPTION_CHARACTERS = "0123456789.,-/=′″²³μ ADLPVWcdfhikmnpty'"

const measuredCharacters = new Set(CAPTION_CHARACTERS)
let measuring: Promise<void> | undefined

const textsOf = ({ content, placeholder, captionLabel, childAnnotations }: AnnotationRecord): string =>
  [content, placeholder, captionLabel, ...childAnnotations.map(textsOf)].join('')

const showsText = ({ type }: AnnotationRecord) => isTextType(type) || isMeasurementType(type) || type === 'stamp'

/**
 * Lines break and captions find their place by the width of their letters. There is one measurement for the whole
 * worker, so it only ever learns more characters.
 */
export async function prepareTextMeasurement(records: readonly AnnotationRecord[]): Promise<void> {
  const withText = records.filter(showsText)
  if (!withText.length) return
  const texts = new Set(withText.map(textsOf).join('').normalize())
  const fresh = [...texts].filter((character) => !measuredCharacters.has(character))
  if (measuring && fresh.length === 0) return measuring
  for (const character of fresh) measuredCharacters.add(character)
  const before = measuring
  const next = (async () => {
    await before?.catch(() => undefined)
    setTextMeasurement(await loadFontFileMeasurement([...measuredCharacters].join('')))
  })()
  measuring = next
  // The next markup with a text tries again.
  next.catch(() => {
    if (measuring === next) measuring = undefined
  })
  return next
}

/** Loads the font and all code that a text needs; letters of further alphabets bring their fonts when they are written. */
export async function prepareTexts(): Promise<void> {
  await placeCaptionLetters('x', { fontSize: 1 })
}

// ---- lines ----

/** Prepares one line; what it answers draws it from the start of its baseline. Y grows downwards. */
async function prepareLine(
  { content, objects }: Sheet,
  text: string,
  fontSize: number,
  look: { readonly fill: string; readonly fillOpacity: number | undefined },
  direction?: TextDirection,
): Promise<(matrix: Matrix2D) => void> {
  // Else boxes stand for signs that no font has, but the words stay.
  if (isVisibleColor(look.fill) && (await needsCanvas(text)) && isCanvasReadable()) {
    const drawn = drawTextPicture(objects, text, fontSize, look.fill, direction)
    return (matrix) => content.picture(drawn.picture, composeMatrices(drawn.matrix, matrix), look.fillOpacity)
  }
  const letters = await placeCaptionLetters(text, { fontSize, direction })
  return (matrix) => content.letters(letters, look, matrix)
}

// ---- text boxes ----

/** Background, border and lines. A callout draws its border itself. */
export async function drawTextBox(sheet: Sheet, record: AnnotationRecord, layout: TextLayout, withBorder = true) {
  const { fill, fillOpacity, opacity } = record
  const { content } = sheet
  content.path(layout.outer, { fill, fillOpacity: fillOpacity * opacity })
  const border = withBorder && textBorderOf(record)
  if (border) {
    const { color: stroke, opacity: strokeOpacity, width: strokeWidth } = border
    drawPath(sheet, layout.borderPath, drawingStyle(record, { fill: null, stroke, strokeOpacity, strokeWidth }))
  }
  const fontSize = Math.max(fontSizeOf(record), 1)
  const look = { fill: record.stroke ?? '#000000', fillOpacity: record.strokeOpacity * opacity }
  const lines = await Promise.all(
    layout.lines.map((line) => prepareLine(sheet, line.contentString, fontSize, look, line.direction)),
  )
  const drawLines = () => {
    for (const [index, { point, matrix }] of layout.lines.entries()) {
      lines[index]?.(composeMatrices(translationFromPoint(point), matrix))
    }
  }
  if (layout.clip) content.clipped(layout.outer, drawLines)
  else drawLines()
}

// ---- captions of measurements ----

const { AVec2, LVec2, MVec2, Z } = pathCommands

function roundedBox(x: number, y: number, width: number, height: number, radius: number): Path {
  const { left, top, right, bottom } = rectFromCentre({ x, y }, width, height)
  const r = Math.min(radius, width / 2, height / 2)
  const corner = (cx: number, cy: number) => AVec2({ x: cx, y: cy }, r, r, 0, 1)
  return [
    MVec2({ x: left + r, y: top }),
    LVec2({ x: right - r, y: top }),
    corner(right, top + r),
    LVec2({ x: right, y: bottom - r }),
    corner(right - r, bottom),
    LVec2({ x: left + r, y: bottom }),
    corner(left, bottom - r),
    LVec2({ x: left, y: top + r }),
    corner(left + r, top),
    Z(),
  ]
}

/** The lines of a caption, centred on its background. */
export async function drawCaption(sheet: Sheet, caption: MeasurementCaptionProps) {
  const { x = 0, y = 0, width = 0, height = 0, transform = IDENTITY_MATRIX, fontSize, captionLines } = caption
  if (captionLines.join('') === '') return
  if (isVisibleColor(caption.background)) {
    const box = roundedBox(x, y, width, height, CAPTION_CORNER_RADIUS * fontSize)
    sheet.content.path(box, { fill: caption.background, fillOpacity: caption.backgroundOpacity ?? 1 }, transform)
  }
  const measure = textMeasurer(fontSize, DEFAULT_FONT_FAMILY)
  const look = { fill: caption.fill ?? DEFAULT_CAPTION_COLOR, fillOpacity: caption.opacity }
  let baseline = y + captionFirstLine(captionLines.length, height, fontSize)
  for (const line of captionLines) {
    const draw = await prepareLine(sheet, line, fontSize, look)
    draw(composeMatrices(translationMatrix(x - measure(line).width / 2, baseline), transform))
    baseline += TEXT_LAYOUT_OPTIONS.getLineHeight(fontSize)
  }
}
