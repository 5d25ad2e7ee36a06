import { lineWidthOf } from '@/annotations/appearance'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import type { AnnotationRecord } from '@/annotations/records'
import { BadInputError } from '@/core/errors'
import { curveBounds } from '@/core/geometry/curves'
import { type EdgeRect, unionRects } from '@/core/geometry/rectangles'
import { name } from '@/engine/objects/values'
import type { Sheet } from './appearances'
import { lineEndName } from './keys'
import {
  boxOf,
  drawnBox,
  type Markup,
  type OfType,
  pagePath,
  pointsOf,
  putLook,
  setAppearance,
  sideDistances,
  verticesOf,
} from './markup'
import { drawArea, drawLength, drawPolyLength } from './measurement-drawing'
import { type MeasurementRecord, writeMeasurementAnnotation } from './measurements'

/** Other programs know no measured rectangle that is turned or slanted. */
export const isTurned = ({ matrix: [a, b, c, d] }: AnnotationRecord) =>
  Math.min(Math.abs(b) + Math.abs(c), Math.abs(a) + Math.abs(d)) > 1e-6

async function writeMeasured(
  markup: Markup,
  record: MeasurementRecord,
  box: EdgeRect,
  draw: (sheet: Sheet) => Promise<void>,
) {
  putLook(markup.annotation, { ...record, strokeWidth: lineWidthOf(record) || 1 })
  writeMeasurementAnnotation(markup.annotation, record)
  await setAppearance(markup, box, draw)
}

export async function writeLength(markup: Markup<'length'>) {
  const { annotation, record } = markup
  const [start, end] = pointsOf(pagePath(record))
  if (!start || !end) throw new BadInputError('BAD_INPUT_ANNOTATION_LENGTH_PATH', 'Not a line')
  // Measured lines always end in a mark.
  const ends = [record.startStyle, record.endStyle].map((style) => (!style || style === 'none' ? 'butt' : style))
  annotation.assign({
    L: [start.x, start.y, end.x, end.y],
    LE: ends.map((style) => name(lineEndName(style) ?? 'None')),
  })
  await writeMeasured(markup, record, boxOf(record), (sheet) => drawLength(sheet, record))
}

export async function writeMeasuredShape(markup: Markup<'polyLength' | 'area' | 'rectangleArea'>) {
  const { annotation, record } = markup
  const geometry = getAnnotationGeometry(record)
  const path = pagePath(record)
  const box = unionRects(drawnBox(record, path), geometry.selectionBoundingBox?.() ?? boxOf(record))
  if (record.type === 'rectangleArea' && !isTurned(record)) {
    annotation.set('RD', sideDistances(box, curveBounds(path)))
  } else annotation.set('Vertices', verticesOf(path))
  await writeMeasured(markup, record, box, (sheet) =>
    record.type === 'polyLength'
      ? drawPolyLength(sheet, record as OfType<'polyLength'>)
      : drawArea(sheet, record as OfType<'area'>),
  )
}
