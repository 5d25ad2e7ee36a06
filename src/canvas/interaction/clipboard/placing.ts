import { type PageDimensions, toPagePoint } from '@/annotations/page-dimensions'
import { type AnnotationRecord, flattenIfReference, mapAnnotationTree } from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { normalizeQuarterTurns } from '@/core/geometry/angles'
import { composeMatrices, quarterTurnMatrix, translationFromPoint } from '@/core/geometry/matrices'
import { type PagePoint, subtractPoints } from '@/core/geometry/points'
import { rectCenter } from '@/core/geometry/rectangles'
import { annotationsBoundingBox } from '../../renderers/annotation-bounds'
import type { PastePayload } from './payload'

/** Puts markups around a point of a page, as they lay to each other, and turned as the page is. */
export function placeAround(
  { annotations, turns }: PastePayload,
  point: PagePoint,
  pageTurns: PageDimensions['turns'],
): AnnotationRecord[] {
  const box = annotationsBoundingBox(annotations)
  if (!box) return []
  const middle = rectCenter(box)
  const turn = normalizeQuarterTurns(pageTurns - turns)
  const matrix = composeMatrices(quarterTurnMatrix(turn, middle), translationFromPoint(subtractPoints(point, middle)))
  return annotations.map((annotation) =>
    // Texts and captions stay upright by it.
    mapAnnotationTree(transformAnnotation(flattenIfReference(annotation), matrix), (part) => ({
      ...part,
      turns: normalizeQuarterTurns(part.turns + turn),
    })),
  )
}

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
  readonly clipboard: PastePayload
}): AnnotationRecord[] {
  const { scale, widthOffset = 0, heightOffset = 0, viewportWidth, viewportHeight, pageDimensions } = targetPage
  const point = { x: viewportWidth / 2 - widthOffset, y: viewportHeight / 2 - heightOffset }
  const target = toPagePoint({ point, dimensions: pageDimensions, scale })
  return placeAround(clipboard, target, pageDimensions.turns)
}
