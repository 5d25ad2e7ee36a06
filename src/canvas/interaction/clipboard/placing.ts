import { type PageDimensions, toPagePoint } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { normalizeQuarterTurns } from '@/core/geometry/angles'
import { composeMatrices, quarterTurnMatrix, translationFromPoint } from '@/core/geometry/matrices'
import { subtractPoints } from '@/core/geometry/points'
import { type EdgeRect, rectCenter } from '@/core/geometry/rectangles'
import type { ClipboardPayload } from '@/documents/annotations/collection'

/** What is visible of a page, in pixels; the offsets say where the page begins. */
interface TargetPage {
  readonly scale: number
  readonly widthOffset?: number
  readonly heightOffset?: number
  readonly viewportWidth: number
  readonly viewportHeight: number
  readonly pageDimensions: PageDimensions
}

/** Puts copied markups into the middle of what is visible of a page, turned as the page is. */
export function placeClipboardAnnotations({
  targetPage,
  clipboard,
}: {
  readonly targetPage: TargetPage
  readonly clipboard: Pick<ClipboardPayload, 'annotations' | 'boundingBox' | 'turns'>
}): readonly AnnotationRecord[] {
  const { annotations, boundingBox, turns } = clipboard
  if (annotations.length === 0) return annotations
  const { scale, widthOffset = 0, heightOffset = 0, viewportWidth, viewportHeight, pageDimensions } = targetPage
  const middle = rectCenter(boundingBox as EdgeRect)
  const point = { x: viewportWidth / 2 - widthOffset, y: viewportHeight / 2 - heightOffset }
  const target = toPagePoint({ point, dimensions: pageDimensions, scale })
  const matrix = composeMatrices(
    quarterTurnMatrix(normalizeQuarterTurns(pageDimensions.turns - turns), middle),
    translationFromPoint(subtractPoints(target, middle)),
  )
  return annotations.map((annotation) => transformAnnotation(annotation, matrix))
}
