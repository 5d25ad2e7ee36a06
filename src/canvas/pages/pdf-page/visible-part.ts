import {
  type EdgeRect,
  inflateRect,
  intersectRects,
  rectHeight,
  rectRelativeTo,
  rectWidth,
} from '@/core/geometry/rectangles'
import type { SceneRect } from '../../viewport/scene'
import type { ViewportInstance } from '../../viewport/viewport-instance'

interface PagePlace {
  /** From the item's upper left corner to the page's: a page may lie on a larger sheet. */
  readonly offset: { readonly left: number; readonly top: number }
  readonly size: { readonly width: number; readonly height: number }
}

/** Where the page lies in the scene */
function pageBox(viewport: ViewportInstance, itemIndex: number, { offset, size }: PagePlace): SceneRect | undefined {
  const item = viewport.getSceneItemLayout(itemIndex)
  if (!item) return undefined
  const [left, top] = [item.left + offset.left, item.top + offset.top]
  return { left, top, right: left + size.width, bottom: top + size.height }
}

/** All of a page, or what the view shows of it with some room around: a part of the view's shorter side */
export type PageReach = 'whole' | number

/** A part of a page as seen at zoom 1. Each pixel of its picture falls on one of the screen's. */
export function findVisiblePart(
  viewport: ViewportInstance,
  itemIndex: number,
  place: PagePlace,
  reach: PageReach = 0,
): EdgeRect | null {
  const page = pageBox(viewport, itemIndex, place)
  const view = viewport.getVisibleArea()
  const room =
    reach === 'whole'
      ? 0
      : Math.min(rectWidth(view), rectHeight(view)) * reach + viewport.room / viewport.getTargetScale()
  const part = page && (reach === 'whole' ? page : intersectRects(page, inflateRect(view, room)))
  return part ? rectRelativeTo<string>(viewport.alignToPixels(part), page) : null
}
