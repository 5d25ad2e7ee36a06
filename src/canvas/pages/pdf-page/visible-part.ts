import { type EdgeRect, intersectRects, type Sides, transformRect, ZERO_INSETS } from '@/core/geometry/rectangles'
import type { ViewportInstance } from '../../viewport/viewport-instance'

interface PartOptions {
  /** From the item's upper left corner to the page's */
  readonly offset?: Pick<Sides, 'left' | 'top'>
  /** All of the item, whether it is in view or not */
  readonly isWhole?: boolean
}

/**
 * What the view shows of an item, as seen at zoom 1. It begins and ends between the screen's pixels, so that each pixel
 * of its picture falls on one of the screen's.
 */
export function findVisiblePart(
  viewport: ViewportInstance,
  itemIndex: number,
  { offset = ZERO_INSETS, isWhole = false }: PartOptions = {},
): EdgeRect | null {
  const item = viewport.getSceneItemLayout(itemIndex)
  if (!item) return null
  const matrix = viewport.getTransformation()
  const whole = transformRect(item, matrix)
  const onScreen = isWhole ? whole : intersectRects(whole, viewport.getViewBox())
  if (!onScreen) return null
  const [scale, , , , x, y] = matrix
  const down = (pixels: number) => Math.floor(pixels * devicePixelRatio) / devicePixelRatio
  // The worker leaves out a pixel that is not whole: a little more than wanted makes up for rounding.
  const up = (pixels: number) => (Math.ceil(pixels * devicePixelRatio) + 0.01) / devicePixelRatio
  return {
    left: (down(onScreen.left) - x) / scale - item.left - offset.left,
    top: (down(onScreen.top) - y) / scale - item.top - offset.top,
    right: (up(onScreen.right) - x) / scale - item.left - offset.left,
    bottom: (up(onScreen.bottom) - y) / scale - item.top - offset.top,
  }
}
