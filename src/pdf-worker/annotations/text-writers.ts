import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { calloutLineStyle } from '@/annotations/geometry/text-boxes'
import type { TextType } from '@/annotations/kinds'
import { DEFAULT_FONT_FAMILY } from '@/annotations/records'
import { inflateRect, rectFromPoints } from '@/core/geometry/rectangles'
import { parseHexColor } from '@/core/values/colors'
import { name, type PdfDictionary } from '@/engine/objects/values'
import { cornerReach, drawingStyle, drawPath, turnUpright } from './appearances'
import {
  annotationSubject,
  hasVisibleBorder,
  isVisibleColor,
  lineEndName,
  PRIVATE_KEYS,
  putBorderWidth,
  putDashStyle,
  putFillColor,
} from './keys'
import { boxOf, type Markup, type OfType, setAppearance, sideDistances } from './markup'
import { drawTextBox } from './text-drawing'
import { TEXT_ALIGNMENTS } from './text-looks'

/** A fixed font: the record's list of families is no name that a viewer could look up. */
const DEFAULT_APPEARANCE_FONT = 'Helv'

function putTextLook(annotation: PdfDictionary, record: OfType<TextType>) {
  const { fill, fillOpacity, strokeWidth = 0, stroke, strokeStyle, strokeOpacity } = record
  const { tertiaryColor, tertiarySize, tertiaryOpacity = 1 } = record
  const textColor = stroke && stroke !== 'none' ? stroke : '#000000'
  const family = (record.fontFamily ?? DEFAULT_FONT_FAMILY).replace(/[;:]/g, '')
  const borderColor = parseHexColor(isVisibleColor(tertiaryColor) ? tertiaryColor : textColor)
  putBorderWidth(annotation, tertiarySize ?? 0)
  annotation.assign({
    CA: strokeOpacity,
    Subj: annotationSubject(record.subject, record.type),
    Contents: record.content ?? '',
    DS: `font:${family} ${strokeWidth}pt;color:${textColor}`,
    DA: `${borderColor.join(' ')} rg /${DEFAULT_APPEARANCE_FONT} ${strokeWidth} Tf`,
    Q: Math.max(TEXT_ALIGNMENTS.indexOf(record.horizontalAlignment), 0) || undefined,
    [PRIVATE_KEYS.turns]: record.turns,
  })
  if (isVisibleColor(fill) && fillOpacity > 0) {
    putFillColor(annotation, fill, fillOpacity)
    // The background to programs that draw the text anew.
    annotation.set('C', parseHexColor(fill))
  }
  if (hasVisibleBorder(tertiaryColor, tertiarySize, tertiaryOpacity)) {
    putDashStyle(annotation, strokeStyle)
    annotation.set('BorderOpacity', tertiaryOpacity)
  }
}

export async function writeText(markup: Markup<'text'>) {
  const { annotation } = markup
  const { record, turn } = turnUpright(markup.record)
  putTextLook(annotation, record)
  if (record.tertiarySize) annotation.set('RD', Array(4).fill(record.tertiarySize))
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
  putBorderWidth(annotation, lines.strokeWidth ?? 0)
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
