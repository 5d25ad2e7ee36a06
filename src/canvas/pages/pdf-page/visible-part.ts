import { type EdgeRect, intersectRects, rectRelativeTo } from '@/core/geometry/rectangles'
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

/** What the view shows of a page, or all of it, as seen at zoom 1; each pixel of its picture falls on one of the screen's. */
export function findVisiblePart(
  viewport: ViewportInstance,
  itemIndex: number,
  place: PagePlace,
  isWhole = false,
): EdgeRect | null {
  const page = pageBox(viewport, itemIndex, place)
  const part = page && (isWhole ? page : intersectRects(page, viewport.getVisibleArea()))
  return part ? rectRelativeTo<string>(viewport.alignToPixels(part), page) : null
}
