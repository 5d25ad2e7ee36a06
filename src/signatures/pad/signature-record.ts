import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import type { Path } from '@/core/geometry/path-commands'

/** Outlines without a line around them scale, and print sharply in any reader. */
export const signatureRecord = (outline: Path, color: string): AnnotationRecord =>
  normalizeAnnotation({
    type: 'ink',
    pageId: 'stub',
    geometry: outline,
    fill: color,
    fillOpacity: 1,
    strokeOpacity: 0,
    strokeWidth: 0,
    zOrder: 0,
  })
