import type { Point } from '@/core/geometry/points'
import { type EdgeRect, rectCenter, rectContainsPoint, rectHeight, rectWidth } from '@/core/geometry/rectangles'
import { clamp } from '@/core/values/numbers'
import type { SceneItem, ScenePoint, SceneRect } from './scene'

/** How far an item lies from the middle of the view. */
export interface ItemViewportDistance {
  readonly itemIndex: number
  /** From the middle of the view to the item, in scene units; 0 inside it. */
  readonly d: number
  /** The same in radii of the view: up to 1 it is in view, or nearly. */
  readonly distance: number
  /** The place among all items, the nearest first. */
  readonly distanceIndex: number
  readonly nearestPoint: ScenePoint
  readonly isOnscreen: boolean
}

type Mutable<T> = { -readonly [Key in keyof T]: T[Key] }

const NO_VIEW: SceneRect = { left: 0, top: 0, right: 0, bottom: 0 }

/**
 * Measured anew at every move, so it must be cheap for books of many thousand pages: one pass over the items fills a
 * list of numbers. Records and their order are made when somebody asks for them.
 */
export class ItemViewportDistances {
  /** The items whose distance is at most 1 */
  withinViewport: ReadonlySet<number> = new Set()
  /** The first of the nearest items, -1 without items */
  nearest = -1
  #items: readonly SceneItem[] = []
  #view = NO_VIEW
  #distances = new Float64Array(0)
  #records: readonly ItemViewportDistance[] | undefined
  #sorted: readonly ItemViewportDistance[] | undefined

  update(items: readonly SceneItem[], view: SceneRect): void {
    this.#items = items
    this.#view = view
    this.#records = undefined
    this.#sorted = undefined
    if (this.#distances.length !== items.length) this.#distances = new Float64Array(items.length)
    const { x, y } = rectCenter(view)
    const radius = viewRadius(view)
    const within = new Set<number>()
    let smallest = Number.POSITIVE_INFINITY
    this.nearest = -1
    for (let i = 0; i < items.length; i++) {
      const item = items[i] as SceneItem
      const dx = Math.max(item.left - x, 0, x - item.right)
      const dy = Math.max(item.top - y, 0, y - item.bottom)
      const distance = Math.sqrt(dx * dx + dy * dy) / radius
      this.#distances[i] = distance
      if (distance <= 1) within.add(i)
      if (distance >= smallest) continue
      smallest = distance
      this.nearest = i
    }
    this.withinViewport = within
  }

  /** Infinite for an item that is not there. */
  distanceOf(itemIndex: number): number {
    return this.#distances[itemIndex] ?? Number.POSITIVE_INFINITY
  }

  /** In the items' own order */
  itemsNearerThan(distance: number): number[] {
    const near: number[] = []
    for (let i = 0; i < this.#distances.length; i++) {
      if (this.distanceOf(i) < distance) near.push(i)
    }
    return near
  }

  get byItemIndex(): readonly ItemViewportDistance[] {
    this.#measureAll()
    return this.#records ?? []
  }

  get byDistance(): readonly ItemViewportDistance[] {
    this.#measureAll()
    return this.#sorted ?? []
  }

  #measureAll() {
    if (this.#records) return
    const centre = rectCenter(this.#view)
    const radius = viewRadius(this.#view)
    const records: Mutable<ItemViewportDistance>[] = this.#items.map((item, itemIndex) => {
      const nearestPoint = closestPointInRect(item, centre)
      const distance = this.distanceOf(itemIndex)
      const isOnscreen = distance <= 1 && rectContainsPoint(this.#view, nearestPoint)
      return { itemIndex, d: distance * radius, distance, distanceIndex: 0, nearestPoint, isOnscreen }
    })
    const sorted = records.toSorted((a, b) => a.distance - b.distance)
    for (const [distanceIndex, record] of sorted.entries()) record.distanceIndex = distanceIndex
    this.#sorted = sorted
    this.#records = records
  }
}

/** Of the circle around the view: also at the ends of a long window, items count as in view. */
export const viewRadius = (view: EdgeRect) => Math.hypot(rectWidth(view), rectHeight(view)) / 2

const closestPointInRect = <S extends string>(rect: EdgeRect<S>, { x, y }: Point<NoInfer<S>>): Point<S> => ({
  x: clamp(x, rect.left, rect.right),
  y: clamp(y, rect.top, rect.bottom),
})
