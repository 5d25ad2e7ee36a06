import { lineWidthOf } from '@/annotations/appearance'
import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { translationMatrix } from '@/core/geometry/matrices'
import { inflateRect, offsetInto, pageBoxToRect, transformRect } from '@/core/geometry/rectangles'
import type { TextRecord } from '../renderers/text/text-area'
import { textLayoutOf } from '../renderers/text/text-renderer'

/** What is written beside the page can't be seen: a box that reaches over the edge moves back. A callout's arrow stays. */
export function moveOntoPage(text: TextRecord, { crop }: Pick<PageDimensions, 'crop'>): AnnotationRecord {
  const { bounds, matrix } = textLayoutOf(text)
  const box = inflateRect(transformRect(bounds, matrix), lineWidthOf(text))
  const { x, y } = offsetInto(box, pageBoxToRect(crop))
  if (x === 0 && y === 0) return text
  if (text.type !== 'callout') return transformAnnotation(text, translationMatrix(x, y))
  const geometry = text.geometry?.map((point, index) =>
    index < 2 || point.type === 'Z' ? point : { ...point, x: point.x + x, y: point.y + y },
  )
  return { ...text, geometry }
}
