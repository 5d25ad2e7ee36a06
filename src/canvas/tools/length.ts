import { getLengthCaptionLines } from '@/annotations/geometry/measured-captions'
import { getLeaderLength } from '@/annotations/measurement/captions'
import type { AnnotationRecord } from '@/annotations/records'
import { pathToPoints } from '@/core/geometry/polygons'
import { getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { resolveScale } from '@/documents/store/page-scales'

/** The line of a new length stands as far from what it measures as its caption needs, unless the tool says how far. */
export function withLeaderLength(annotation: AnnotationRecord, pageKey: PageKey): AnnotationRecord {
  const scale = resolveScale(getState(), pageKey, annotation.scaleId)
  const lines = getLengthCaptionLines(annotation, pathToPoints(annotation.geometry ?? []), scale)
  return { ...annotation, lengthOffset: getLeaderLength(annotation, lines.length) }
}
