import { thinLineWidthOf } from '@/annotations/appearance'
import { getMeasurementCaptionProps } from '@/annotations/geometry/caption-props'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import type { AreaType } from '@/annotations/kinds'
import { getCaptionColor } from '@/annotations/measurement/captions'
import { drawingStyle, drawPath, drawTogether, type Sheet } from './appearances'
import type { OfType } from './markup'
import { drawCaption } from './text-drawing'

/** Line, ends and leader lines, which are half as thick, under one opacity; then the caption. */
export async function drawLength(sheet: Sheet, record: OfType<'length'>) {
  const geometry = getAnnotationGeometry(record)
  const { maskedLine, ends, leaderLinesPath } = geometry.drawable()
  const half = { isSolid: true, strokeWidth: thinLineWidthOf(record) }
  drawTogether(sheet, record.strokeOpacity, (together) => {
    const opaque = { fill: null, strokeOpacity: 1 }
    drawPath(together, maskedLine, drawingStyle(record, opaque))
    drawPath(together, ends, drawingStyle(record, { ...opaque, isSolid: true }))
    drawPath(together, leaderLinesPath, drawingStyle(record, { ...opaque, ...half }))
  })
  const { captionLines, mainCaptionHelpers } = geometry.captions()
  if (record.captionDisplay === 'Hide' || captionLines.join('') === '') return
  const { armPath } = mainCaptionHelpers
  if (armPath) drawPath(sheet, armPath, drawingStyle(record, { fill: null, strokeWidth: half.strokeWidth }))
  await drawCaption(sheet, getMeasurementCaptionProps(record))
}

export async function drawPolyLength(sheet: Sheet, record: OfType<'polyLength' | AreaType>) {
  const geometry = getAnnotationGeometry(record)
  const { strokePath, lines } = geometry.drawable()
  const { segmentCaptionHelpers, mainCaptionHelpers } = geometry.captions()
  drawPath(sheet, strokePath, drawingStyle(record, { fill: null }))
  for (const [index, line] of lines.entries()) {
    const helpers = segmentCaptionHelpers[index]
    if (!helpers) continue
    await drawCaption(sheet, {
      ...helpers.captionProps,
      fill: getCaptionColor(record) ?? null,
      opacity: record.captionOpacity ?? record.strokeOpacity,
      background: record.captionBackground,
      backgroundOpacity: record.captionBackgroundOpacity,
      fontSize: line.fontSize,
      captionLines: [line.label],
    })
  }
  if (mainCaptionHelpers) await drawCaption(sheet, getMeasurementCaptionProps(record))
}

export async function drawArea(sheet: Sheet, record: OfType<AreaType>) {
  const { path, lines } = getAnnotationGeometry(record).drawable()
  if (lines.length > 0) return drawPolyLength(sheet, record)
  drawPath(sheet, path, drawingStyle(record))
  await drawCaption(sheet, getMeasurementCaptionProps(record))
}
