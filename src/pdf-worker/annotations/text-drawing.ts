import { loadFontFileMeasurement } from '@/annotations/font-file-measurement'
import type { MeasurementCaptionProps } from '@/annotations/geometry/caption-props'
import { CAPTION_CORNER_RADIUS, captionFirstLine, DEFAULT_CAPTION_COLOR } from '@/annotations/measurement/captions'
import { type AnnotationRecord, DEFAULT_FONT_FAMILY } from '@/annotations/records'
import { TEXT_LAYOUT_OPTIONS, type TextLayout } from '@/annotations/text-layout'
import { setTextMeasurement, textMeasurer } from '@/annotations/text-measurement'
import { isMeasurementType } from '@/annotations/vocabulary'
import { type PlacedLetter, placeCaptionLetters } from '@/core/font-outlines'
import { composeMatrices, IDENTITY_MATRIX, translationFromPoint } from '@/core/geometry/matrices'
import { type Path, pathCommands } from '@/core/geometry/path-commands'
import { rectFromCentre } from '@/core/geometry/rectangles'
import { drawingStyle, drawPath, type Sheet } from './appearances'
import { hasVisibleBorder, isVisibleColor } from './keys'

// ---- fonts ----

/** What captions are made of besides their labels. */
const CAPTION_CHARACTERS = "0123456789.,-/=′″²³μ ADLPVWcdfhikmnpty'"

const measuredCharacters = new Set(CAPTION_CHARACTERS)
let measuring: Promise<void> | undefined

const textsOf = ({ content, placeholder, captionLabel, childAnnotations }: AnnotationRecord): string =>
  [content, placeholder, captionLabel, ...childAnnotations.map(textsOf)].join('')

const showsText = ({ type }: AnnotationRecord) =>
  type === 'text' || type === 'callout' || type === 'stamp' || isMeasurementType(type)

/**
 * Lines break and captions find their place by the width of their letters. There is one measurement for the whole
 * worker, so it only ever learns more characters.
 */
export async function prepareTextMeasurement(records: readonly AnnotationRecord[]): Promise<void> {
  const withText = records.filter(showsText)
  if (!withText.length) return
  const texts = new Set(withText.map(textsOf).join(''))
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

// ---- text boxes ----

/** Background, border and lines. A callout draws its border itself. */
export async function drawTextBox(sheet: Sheet, record: AnnotationRecord, layout: TextLayout, withBorder = true) {
  const { fill, fillOpacity, opacity, tertiaryColor, tertiarySize, tertiaryOpacity = 1 } = record
  const { content } = sheet
  content.path(layout.outer, { fill, fillOpacity: fillOpacity * opacity })
  if (withBorder && hasVisibleBorder(tertiaryColor, tertiarySize, tertiaryOpacity)) {
    const border = { fill: null, stroke: tertiaryColor, strokeOpacity: tertiaryOpacity, strokeWidth: tertiarySize ?? 0 }
    drawPath(sheet, layout.borderPath, drawingStyle(record, border))
  }
  const fontSize = Math.max(record.strokeWidth ?? 0, 1)
  const letters = { fill: record.stroke ?? '#000000', fillOpacity: record.strokeOpacity * opacity }
  const lines = await Promise.all(layout.lines.map((line) => placeCaptionLetters(line.contentString, { fontSize })))
  const drawLines = () => {
    for (const [index, { point, matrix }] of layout.lines.entries()) {
      content.letters(lines[index] ?? [], letters, composeMatrices(translationFromPoint(point), matrix))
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
export async function drawCaption({ content }: Sheet, caption: MeasurementCaptionProps) {
  const { x = 0, y = 0, width = 0, height = 0, transform = IDENTITY_MATRIX, fontSize, captionLines } = caption
  if (captionLines.join('') === '') return
  if (isVisibleColor(caption.background)) {
    const box = roundedBox(x, y, width, height, CAPTION_CORNER_RADIUS * fontSize)
    content.path(box, { fill: caption.background, fillOpacity: caption.backgroundOpacity ?? 1 }, transform)
  }
  const measure = textMeasurer(fontSize, DEFAULT_FONT_FAMILY)
  const letters: PlacedLetter[] = []
  let baseline = y + captionFirstLine(captionLines.length, height, fontSize)
  for (const line of captionLines) {
    letters.push(...(await placeCaptionLetters(line, { fontSize, x: x - measure(line).width / 2, y: baseline })))
    baseline += TEXT_LAYOUT_OPTIONS.getLineHeight(fontSize)
  }
  content.letters(letters, { fill: caption.fill ?? DEFAULT_CAPTION_COLOR, fillOpacity: caption.opacity }, transform)
}
