import { calloutLineStyle, fontSizeOf, lineWidthOf, textBorderOf } from '@/annotations/appearance'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import type { TextType } from '@/annotations/kinds'
import { DEFAULT_FONT_FAMILY } from '@/annotations/records'
import { inflateRect, rectFromPoints } from '@/core/geometry/rectangles'
import { isVisibleColor, parseHexColor } from '@/core/values/colors'
import { name, type PdfDictionary } from '@/engine/objects/values'
import { cornerReach, drawingStyle, drawPath, turnUpright } from './appearances'
import { annotationSubject, lineEndName, PRIVATE_KEYS, putBorderWidth, putDashStyle, putFillColor } from './keys'
import { boxOf, type Markup, type OfType, setAppearance, sideDistances } from './markup'
import { drawTextBox } from './text-drawing'
import { TEXT_ALIGNMENTS } from './text-looks'

/** A fixed font: the record's list of families is no name that a viewer could look up. */
const DEFAULT_APPEARANCE_FONT = 'Helv'

function putTextLook(annotation: PdfDictionary, record: OfType<TextType>) {
  const { fill, fillOpacity, stroke, strokeStyle, strokeOpacity, tertiaryColor } = record
  const fontSize = fontSizeOf(record)
  const border = textBorderOf(record)
  const textColor = isVisibleColor(stroke) ? stroke : '#000000'
  const family = (record.fontFamily ?? DEFAULT_FONT_FAMILY).replace(/[;:]/g, '')
  const borderColor = parseHexColor(isVisibleColor(tertiaryColor) ? tertiaryColor : textColor)
  putBorderWidth(annotation, lineWidthOf(record))
  annotation.assign({
    CA: strokeOpacity,
    Subj: annotationSubject(record.subject, record.type),
    Contents: record.content ?? '',
    DS: `font:${family} ${fontSize}pt;color:${textColor}`,
    DA: `${borderColor.join(' ')} rg /${DEFAULT_APPEARANCE_FONT} ${fontSize} Tf`,
    Q: Math.max(TEXT_ALIGNMENTS.indexOf(record.horizontalAlignment), 0) || undefined,
    [PRIVATE_KEYS.turns]: record.turns,
  })
  if (isVisibleColor(fill) && fillOpacity > 0) {
    putFillColor(annotation, fill, fillOpacity)
    // The background to programs that draw the text anew.
    annotation.set('C', parseHexColor(fill))
  }
  if (border) {
    putDashStyle(annotation, strokeStyle)
    annotation.set('BorderOpacity', border.opacity)
  }
}

export async function writeText(markup: Markup<'text'>) {
  const { annotation } = markup
  const { record, turn } = turnUpright(markup.record)
  putTextLook(annotation, record)
  const borderWidth = lineWidthOf(record)
  if (borderWidth) annotation.set('RD', Array(4).fill(borderWidth))
  const layout = getAnnotationGeometry(record).drawable()
  await setAppearance(markup, boxOf(record), (sheet) => drawTextBox(sheet, record, layout), turn)
}

export async function writeCallout(markup: Markup<'callout'>) {
  const { annotation, record } = markup
  const { text, stroke, arrowHead, elbow, join, edge1, edge2 } = getAnnotationGeometry(record).drawable()
  if (join.type === 'Z') throw new RangeError('A callout needs a place where its line meets the box')
  const lines = calloutLineStyle(record)
  const box = inflateRect(boxOf(record), cornerReach(lines.strokeWidth))
  putTextLook(annotation, record)
  annotation.assign({
    IT: name('FreeTextCallout'),
    LE: name(lineEndName(record.startStyle || 'openArrow') ?? 'None'),
    CL: [arrowHead, elbow, join].flatMap(({ x, y }) => [x, y]),
    RD: sideDistances(box, rectFromPoints(edge1, edge2)),
  })
  await setAppearance(markup, box, async (sheet) => {
    drawPath(sheet, stroke, drawingStyle(lines))
    await drawTextBox(sheet, record, text, false)
  })
}
