import {
  type EdgeRect,
  intersectRects,
  offsetRect,
  rectRelativeTo,
  type Sides,
  ZERO_INSETS,
} from '@/core/geometry/rectangles'
import type { ViewportInstance } from '../../viewport/viewport-instance'

interface PartOptions {
  /** From the item's upper left corner to the page's */
  readonly offset?: Pick<Sides, 'left' | 'top'>
  /** All of the item, whether it is in view or not */
  readonly isWhole?: boolean
}

/** What the view shows of an item, as seen at zoom 1; each pixel of its picture falls on one of the screen's. */
export function findVisiblePart(
  viewport: ViewportInstance,
  itemIndex: number,
  { offset = ZERO_INSETS, isWhole = false }: PartOptions = {},
): EdgeRect | null {
  const item = viewport.getSceneItemLayout(itemIndex)
  if (!item) return null
  const box = isWhole ? item : intersectRects(item, viewport.getVisibleArea())
  if (!box) return null
  return offsetRect<string>(rectRelativeTo(viewport.alignToPixels(box), item), -offset.left, -offset.top)
}
