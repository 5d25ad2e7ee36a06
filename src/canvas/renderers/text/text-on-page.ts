import { lineWidthOf } from '@/annotations/appearance'
import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { transformPoint, translationMatrix } from '@/core/geometry/matrices'
import type { PagePoint } from '@/core/geometry/points'
import {
  inflateRect,
  offsetInto,
  offsetRect,
  pageBoxToRect,
  rectFromPoints,
  transformRect,
} from '@/core/geometry/rectangles'
import type { TextRecord } from './text-area'
import { textLayoutOf } from './text-renderer'

type Sheet = Pick<PageDimensions, 'crop'>

/** What is written beside the page can't be seen: how far the box must move back from over the edge */
export function offsetOntoPage(text: TextRecord, { crop }: Sheet): PagePoint {
  const { bounds, matrix } = textLayoutOf(text)
  const sheet = pageBoxToRect(crop)
  const { x, y } = offsetInto(inflateRect(transformRect(bounds, matrix), lineWidthOf(text)), sheet)
  // A text that is larger than the page begins on it.
  const start = transformPoint({ x: bounds.left, y: bounds.bottom }, matrix)
  const back = offsetInto(rectFromPoints(start, start), offsetRect(sheet, -x, -y))
  return { x: x + back.x, y: y + back.y }
}

/** A callout's arrow stays where it points. */
export function moveOntoPage(text: TextRecord, sheet: Sheet): AnnotationRecord {
  const { x, y } = offsetOntoPage(text, sheet)
  if (x === 0 && y === 0) return text
  if (text.type !== 'callout') return transformAnnotation(text, translationMatrix(x, y))
  const geometry = text.geometry?.map((point, index) =>
    index < 2 || point.type === 'Z' ? point : { ...point, x: point.x + x, y: point.y + y },
  )
  return { ...text, geometry }
}
