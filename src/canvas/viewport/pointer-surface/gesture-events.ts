import { type PageDimensions, toPagePoint } from '@/annotations/page-dimensions'
import { eventClientPoint } from '@/core/geometry/event-points'
import type { ClientPoint, PagePoint, Point } from '@/core/geometry/points'
import type { ModifierEvent } from '@/core/keyboard/keys'
import { clamp } from '@/core/values/numbers'

type InputEvent = PointerEvent | MouseEvent | TouchEvent

/** An event of the pointer, at its place on the page */
export interface PlaygroundGestureEvent extends PagePoint, ModifierEvent {
  /** The pointer was beside the page: this is the nearest point on its edge. */
  readonly isOutOfBounds: boolean
  /** Of the page under the pointer, which may be another one */
  readonly pageIndex: number | null
  readonly event: InputEvent
}

interface ElementPoint extends Point {
  readonly isOutOfBounds: boolean
}

/** In pixels from the element's upper left corner */
function clientPointToElement({ x, y }: ClientPoint, element: Element, noClamp = false): ElementPoint {
  const { left, top, width, height } = element.getBoundingClientRect()
  const point = { x: x - left, y: y - top }
  const inside = noClamp ? point : { x: clamp(point.x, 0, width), y: clamp(point.y, 0, height) }
  return { ...inside, isOutOfBounds: inside.x !== point.x || inside.y !== point.y }
}

export function pageIndexAt(target: EventTarget | null): number | null {
  const page = target instanceof Element ? target.closest('[data-page]') : null
  return page ? Number(page.getAttribute('data-page')) : null
}

export function toGestureEvent(
  event: InputEvent,
  page: Element,
  dimensions: PageDimensions,
  { noBounds = false, scale = page.getBoundingClientRect().width / dimensions.width } = {},
): PlaygroundGestureEvent {
  const { isOutOfBounds, ...point } = clientPointToElement(eventClientPoint(event), page, noBounds)
  const { altKey, ctrlKey, metaKey, shiftKey, target } = event
  const place = toPagePoint({ point, dimensions, scale })
  return { ...place, isOutOfBounds, altKey, ctrlKey, metaKey, shiftKey, pageIndex: pageIndexAt(target), event }
}
