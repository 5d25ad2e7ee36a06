import { isMeasurementType } from '@/annotations/kinds'
import type { MeasurementScale, PageDrawings } from '@/annotations/measurement/scales'
import { drawingAt, findMeasured, withoutSheet } from '@/annotations/measurement/sheet-scales'
import { type AnnotationRecord, flattenIfReference, unwrapReference } from '@/annotations/records'
import type { Point } from '@/core/geometry/points'
import { rectContainsPoint } from '@/core/geometry/rectangles'
import { getState } from '@/core/store/access'
import type { AnnotationChange } from '@/documents/annotations/history'
import { asDetailScale, getPageDrawings, middleOfMarkup } from '@/documents/store/page-drawings'
import { getPageScale, scaleOfMeasurement } from '@/documents/store/page-scales'

const isShownMeasurement = (record: AnnotationRecord) =>
  record.type !== 'documentDereference' && isMeasurementType(unwrapReference(record)?.type)

type Drawings = PageDrawings['drawings']

const drawingAround = (drawings: Drawings, place: Point) =>
  withoutSheet(drawings).findLast(({ box }) => rectContainsPoint(box, place))

/**
 * On a page with several drawings, a measurement says by which scale it was measured. It keeps that until it lies in
 * another drawing.
 */
export function withDetailScale(change: AnnotationChange): AnnotationChange {
  const { before, after } = change
  if (!after || !isShownMeasurement(after.annotation)) return change
  const { pageId } = after.pageKey
  const state = getState()
  const { scale: own, scaleId } = unwrapReference(after.annotation) ?? {}
  const withScale = (scale: MeasurementScale | undefined): AnnotationChange => {
    const { scale: _own, ...measurement } = flattenIfReference(after.annotation)
    return { ...change, after: { ...after, annotation: { ...measurement, pageId, ...(scale && { scale }) } } }
  }

  const { drawings } = getPageDrawings(state, pageId) ?? {}
  if (!drawings?.length) {
    const isFromSheet = (own?.isOfDetail || own?.isBrought) && after.annotation.pageId !== pageId
    if (!isFromSheet) return change
    // The number stays until somebody gives the page a scale.
    const ofPage = getPageScale(state, pageId)
    const { isOfDetail: _left, ...brought } = scaleOfMeasurement(state, after.annotation)
    return withScale(ofPage && !ofPage.isImplicit ? undefined : { ...brought, isBrought: true })
  }
  // In files, each measurement says the scale of its page, too.
  const isOther = own && !own.isOfDetail && after.annotation.pageId === pageId && !findMeasured(drawings, own)
  if (scaleId || isOther) return change
  const middle = middleOfMarkup(after.annotation)
  const around = drawingAround(drawings, middle)
  const isKnownHere = before?.pageKey.pageId === pageId
  if (isKnownHere && (!around || around === drawingAround(drawings, middleOfMarkup(before.annotation)))) return change
  const drawing = around ?? (own?.isOfDetail ? findMeasured(drawings, own) : undefined) ?? drawingAt(drawings, middle)
  return withScale(drawing && asDetailScale(drawing.scale))
}
