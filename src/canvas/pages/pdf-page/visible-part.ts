import { type EdgeRect, intersectRects, type Sides, transformRect, ZERO_INSETS } from '@/core/geometry/rectangles'
import type { ViewportInstance } from '../../viewport/viewport-instance'

/**
 * What the view shows of an item, as seen at zoom 1 from the item's upper left corner. It begins and ends between the
 * screen's pixels, so that each pixel of its picture falls on one of the screen's.
 */
export function findVisiblePart(
  viewport: ViewportInstance,
  itemIndex: number,
  offset: Pick<Sides, 'left' | 'top'> = ZERO_INSETS,
): EdgeRect | null {
  const item = viewport.getSceneItemLayout(itemIndex)
  const onScreen = item && intersectRects(transformRect(item, viewport.getTransformation()), viewport.getViewBox())
  if (!item || !onScreen) return null
  const [scale, , , , x, y] = viewport.getTransformation()
  const down = (pixels: number) => Math.floor(pixels * devicePixelRatio) / devicePixelRatio
  const up = (pixels: number) => Math.ceil(pixels * devicePixelRatio) / devicePixelRatio
  return {
    left: (down(onScreen.left) - x) / scale - item.left - offset.left,
    top: (down(onScreen.top) - y) / scale - item.top - offset.top,
    right: (up(onScreen.right) - x) / scale - item.left - offset.left,
    bottom: (up(onScreen.bottom) - y) / scale - item.top - offset.top,
  }
}
