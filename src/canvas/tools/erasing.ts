import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { hitAnnotations } from '@/annotations/geometry/hit-test'
import { type AnnotationRecord, flattenIfReference, getAnnotationType } from '@/annotations/records'
import { clipperDifference } from '@/core/geometry/clipper'
import { IDENTITY_MATRIX, invertMatrix } from '@/core/geometry/matrices'
import { transformPathRaw } from '@/core/geometry/path-commands'
import { type Polygons, polygonsToPath } from '@/core/geometry/polygons'
import type { RecordChange } from '@/documents/annotations/change-intents'
import { withGroupMembers } from '../interaction/group-rules'
import { strokeAsFill } from '../interaction/new-annotations'
import { withComputedBounds } from '../renderers/annotation-bounds'

/** What the rubbed area takes: parts of ink, or whole markups with their groups. */
export function findErased(
  area: Polygons,
  erasable: readonly AnnotationRecord[],
  isPartial: boolean,
): readonly AnnotationRecord[] {
  const hits = hitAnnotations(area)(erasable)
  if (isPartial) return hits.filter((annotation) => getAnnotationType(annotation) === 'ink')
  return withGroupMembers(hits, erasable)
}

/** Cuts the area out of a stroke of ink. Nothing is left of one that lies inside it. */
export function cutInk(before: AnnotationRecord, area: Polygons): RecordChange {
  const rest = clipperDifference(getAnnotationGeometry(before).polygon(), area)
  if (rest.length === 0) return { before }
  const ink = flattenIfReference(before)
  const { matrix = IDENTITY_MATRIX } = ink
  // A stroke that was a line becomes the area that it covered.
  const look = ink.strokeOpacity ? strokeAsFill(ink) : {}
  const geometry = transformPathRaw(polygonsToPath(rest), invertMatrix(matrix))
  return { before, after: withComputedBounds({ ...ink, ...look, geometry }) }
}
