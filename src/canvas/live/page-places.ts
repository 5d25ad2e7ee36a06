import { invertMatrix, transformPoint } from '@/core/geometry/matrices'
import { makePoint, type PagePoint, type Point, type ViewPoint } from '@/core/geometry/points'
import { getState } from '@/core/store/access'
import { clamp } from '@/core/values/numbers'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import type { SceneItem, ScenePoint } from '../viewport/scene'
import type { ViewportInstance } from '../viewport/viewport-instance'

// Windows differ in size, zoom, rotation and layout: what people show each other are places on pages.

export interface PagePlace extends Point {
  readonly pageIndex: number
}

const dimensionsOf = (documentId: string, pageIndex: number) =>
  getPageAtIndex(documentId, pageIndex)(getState())?.dimensions

/** Less than nothing inside */
function distanceTo({ left, top, right, bottom }: SceneItem, { x, y }: Point): number {
  const [dx, dy] = [Math.max(left - x, x - right), Math.max(top - y, y - bottom)]
  return dx <= 0 && dy <= 0 ? Math.max(dx, dy) : Math.hypot(Math.max(0, dx), Math.max(0, dy))
}

/** The place on the page that lies there or next to it */
export function toPagePlace(documentId: string, viewport: ViewportInstance, point: ScenePoint): PagePlace | undefined {
  // Pages that are far away can't be under a point in view.
  const candidates = viewport.itemViewportDistances.itemsNearerThan(2)
  let [nearest, least] = [-1, Number.POSITIVE_INFINITY]
  for (const index of candidates) {
    const item = viewport.getSceneItemLayout(index)
    const distance = item ? distanceTo(item, point) : least
    if (distance < least) [nearest, least] = [index, distance]
  }
  const item = viewport.getSceneItemLayout(nearest)
  if (!item) return undefined
  const pageIndex = viewport.viewer.getScenePageIndex(nearest)
  const dimensions = dimensionsOf(documentId, pageIndex)
  if (!dimensions) return undefined
  const { x, y } = transformPoint(makePoint(point.x - item.left, point.y - item.top), dimensions.inverseMatrix)
  return { x: Math.round(x), y: Math.round(y), pageIndex }
}

/** Nothing for a page that isn't laid out */
export function toScenePoint(
  documentId: string,
  viewport: ViewportInstance,
  { pageIndex, x, y }: PagePlace,
  { isHeldOnPage = false } = {},
): ScenePoint | undefined {
  const item = viewport.getSceneItemLayout(viewport.viewer.getPageSceneIndex(pageIndex))
  const dimensions = dimensionsOf(documentId, pageIndex)
  if (!item || !dimensions) return undefined
  const shown = transformPoint(makePoint(x, y) as PagePoint, dimensions.matrix)
  const place = makePoint(item.left + shown.x, item.top + shown.y)
  if (!isHeldOnPage) return place
  return makePoint(clamp(place.x, item.left, item.right), clamp(place.y, item.top, item.bottom))
}

/** In pixels of the viewport */
export function toViewPoint(documentId: string, viewport: ViewportInstance, place: PagePlace): ViewPoint | undefined {
  const point = toScenePoint(documentId, viewport, place, { isHeldOnPage: true })
  return point && transformPoint(point, viewport.getTransformation())
}

export function clientToScene(viewport: ViewportInstance, { x, y }: Point): ScenePoint {
  const { left, top } = viewport.getBoundingClientRect()
  return transformPoint(makePoint(x - left, y - top), invertMatrix(viewport.getTransformation()))
}
