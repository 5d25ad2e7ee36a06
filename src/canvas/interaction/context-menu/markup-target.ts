import { flattenIfReference, isMeasurementAnnotation } from '@/annotations/records'
import type { PagePoint } from '@/core/geometry/points'
import type { PageKey } from '@/core/values/document-keys'
import type { AnnotationMap } from '@/documents/annotations/collection'
import { layerIdOf } from '@/documents/store/layers'
import { defaultLeaderLengthOf, isLength } from '../annotation-flags'
import { canGroupAnnotations, isGroupedAnnotation, unitsOf } from '../group-rules'
import { canJoinStamp } from '../stamps'

type Ids = readonly string[]

interface MarkupTargetOptions {
  readonly pageKey: PageKey
  /** All that the menu is about */
  readonly ids: Ids
  /** Those of them that the user may change */
  readonly editableIds: Ids
  readonly canMarkup: boolean
  readonly canPaste: boolean
  /** Asked when something is pasted */
  readonly pastePoint: () => PagePoint | undefined
}

/** What the commands of a menu work on, and what they need to know of it: with thousands of markups, looked up once. */
export interface MarkupTarget extends MarkupTargetOptions {
  readonly hasGroups: boolean
  readonly canGroup: boolean
  readonly canStamp: boolean
  readonly isOnSeveralLayers: boolean
  readonly isLocked: boolean
  /** More than one, where a group counts as one */
  readonly hasMany: boolean
  readonly hasMeasurements: boolean
  readonly hasLengths: boolean
  readonly hasMovedCaptions: boolean
  readonly hasMovedLeaders: boolean
  readonly hasOwnScales: boolean
}

export function describeMarkups(onPage: AnnotationMap, options: MarkupTargetOptions): MarkupTarget {
  const markups = options.ids.flatMap((id) => onPage[id] ?? [])
  const measurements = markups.filter(isMeasurementAnnotation).map(flattenIfReference)
  const lengths = measurements.filter(isLength)
  return {
    ...options,
    hasGroups: options.editableIds.some((id) => onPage[id] && isGroupedAnnotation(onPage[id])),
    canGroup: canGroupAnnotations(options.editableIds, onPage),
    canStamp: markups.every(canJoinStamp),
    isOnSeveralLayers: new Set(markups.map((markup) => layerIdOf(markup))).size > 1,
    isLocked: markups.length > 0 && markups.every(({ isLocked }) => isLocked),
    hasMany: unitsOf(markups).length > 1,
    hasMeasurements: measurements.length > 0,
    hasLengths: lengths.length > 0,
    hasMovedCaptions: measurements.some(
      ({ captionOffset, captionAngle, segmentCaptionOffsets }) =>
        captionOffset || typeof captionAngle === 'number' || segmentCaptionOffsets,
    ),
    hasMovedLeaders: lengths.some(
      (length) => length.lengthOffset !== undefined && length.lengthOffset !== defaultLeaderLengthOf(length),
    ),
    hasOwnScales: measurements.some(({ scaleId }) => scaleId),
  }
}
