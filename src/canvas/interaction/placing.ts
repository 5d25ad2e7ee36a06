import type { AnnotationRecord } from '@/annotations/records'
import { type TransformOptions, transformAnnotation } from '@/annotations/transform'
import type { QuarterTurns } from '@/core/geometry/angles'
import { composeMatrices, quarterTurnMatrix, translationMatrix, uniformScaleMatrix } from '@/core/geometry/matrices'
import type { PagePoint } from '@/core/geometry/points'
import { rectCenter } from '@/core/geometry/rectangles'
import { annotationsBoundingBox } from '../renderers/annotation-bounds'

export interface Placement extends TransformOptions {
  readonly at: PagePoint
  /** Of the page: markups that were kept upright lie upright before the reader. */
  readonly turns: QuarterTurns
  readonly scale?: number
}

/** Puts the middle of markups on a point. Nothing where they show nothing. */
export function placeUpright(
  annotations: readonly AnnotationRecord[],
  { at, turns, scale = 1, ...options }: Placement,
): AnnotationRecord[] | null {
  const box = annotationsBoundingBox(annotations)
  if (!box) return null
  const { x, y } = rectCenter(box)
  const matrix = composeMatrices(
    translationMatrix(at.x - x, at.y - y),
    uniformScaleMatrix(scale, at),
    quarterTurnMatrix(turns, at),
  )
  return annotations.map((annotation) => transformAnnotation(annotation, matrix, options))
}
