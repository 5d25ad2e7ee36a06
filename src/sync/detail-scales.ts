import { isMeasurementType } from '@/annotations/kinds'
import { type AnnotationRecord, flattenIfReference, unwrapReference } from '@/annotations/records'
import { getState } from '@/core/store/access'
import type { AnnotationChange } from '@/documents/annotations/history'
import { findDetailScale, getPageDrawings, isScaleChosen } from '@/documents/store/page-drawings'
import { getPageScale } from '@/documents/store/page-scales'

const isShownMeasurement = (record: AnnotationRecord) =>
  record.type !== 'documentDereference' && isMeasurementType(unwrapReference(record)?.type)

/**
 * What is measured in a drawing with a scale of its own gets that one, and takes the scale of where it lies when it comes
 * to another drawing. What stays in its drawing stays as it is.
 */
export function withDetailScale(change: AnnotationChange): AnnotationChange {
  const { before, after } = change
  const state = getState()
  if (!after || !isShownMeasurement(after.annotation) || !getPageDrawings(state, after.pageKey.pageId)) return change
  const { pageKey } = after
  const { pageId } = pageKey
  const { scale: brought, ...measurement } = flattenIfReference(after.annotation)
  const own = after.annotation.pageId === pageId ? brought : undefined
  // In files, each measurement says the scale of its page, too.
  const isOther = own && !own.isOfDetail && own.factor !== getPageScale(state, pageId)?.factor
  if (measurement.scaleId || isOther) return change
  const found = findDetailScale(state, pageKey, after.annotation)
  const isInPlace = before?.pageKey.pageId === pageId && findDetailScale(state, pageKey, before.annotation) === found
  if (isInPlace) return change
  const scale = own?.isOfDetail || !isScaleChosen(state, pageKey) ? found : undefined
  return { ...change, after: { ...after, annotation: { ...measurement, pageId, ...(scale && { scale }) } } }
}
