import { autoscrollSpeed } from '@/core/geometry/autoscroll'
import { addPoints, ORIGIN, type Point, subtractPoints } from '@/core/geometry/points'

/** What can be dragged to another place among its like */
export interface ReorderItem<Value = unknown> {
  readonly value: Value
  /** The value of the place that this item covers now, where whoever reorders shows a preview by shifting items. */
  dropValue: Value | undefined
  readonly getDropValue: () => Value
  readonly getNode: () => HTMLElement | null
}

/** What a drag must know of an item */
export interface DraggedItem extends ReorderItem {
  readonly axis: 'x' | 'y' | 'both'
  /** How far the dragged box reaches beyond the element when it looks for a place; less than 0: it must overlap more. */
  readonly boxOffset: number
  /** What others must be dragged over to take its place. */
  readonly getBox: () => HTMLElement | null
}

type Items = ReadonlySet<ReorderItem>

export interface ReorderHandlers<Value = unknown> {
  /** A drag begins. */
  onDrag?: (item: ReorderItem<Value>, items: Items) => void
  /** The dragged item has moved, at most once a frame. */
  onMove?: (item: ReorderItem<Value>, items: Items, target: ReorderItem<Value> | undefined) => void
  /** The dragged item lies over another place: it is to go there. */
  onReorder?: (change: ReorderChange<Value>, item: ReorderItem<Value>, items: Items) => void
  /** Given what makes the same change in a list of values; the two change places. */
  updateList?: (update: (list: readonly Value[]) => readonly Value[]) => void
  onDrop?: (item: ReorderItem<Value>, items: Items) => void
  /** It has glided into its place. */
  onDropDone?: (item: ReorderItem<Value>, items: Items) => void
  /** Escape, a lost pointer, or an item that is gone: the order is to be what it was at `onDrag`. */
  onCancel?: (item: ReorderItem<Value>, items: Items) => void
}

export interface ReorderChange<Value = unknown> {
  readonly from: Value
  readonly to: Value
}

export interface ReorderContainer {
  readonly items: Set<DraggedItem>
  readonly handlers: ReorderHandlers
  /** What scrolls by itself while an item is held at its edge. */
  readonly scroller: HTMLElement | null
}

const EDGE_SIZE = 40
const SCROLL_SPEED = 500
const FIRST_FRAME_S = 1 / 60
const LONGEST_FRAME_S = 0.1

const DROP_MS = 200
/** Further milliseconds for each pixel of the way */
const DROP_MS_PER_PIXEL = 1 / 6

const swap =
  ({ from, to }: ReorderChange) =>
  (list: readonly unknown[]): readonly unknown[] =>
    list.map((value) => (value === from ? to : value === to ? from : value))

/** How much of the box the other one covers. */
function coveredShare(box: DOMRect, other: DOMRect): number {
  const width = Math.min(box.right, other.right) - Math.max(box.left, other.left)
  const height = Math.min(box.bottom, other.bottom) - Math.max(box.top, other.top)
  return width > 0 && height > 0 ? (width * height) / (box.width * box.height) : 0
}

const topLeft = ({ x, y }: DOMRect): Point => ({ x, y })

/** One item on its way: it hangs at the pointer, and the others make room. */
export class ReorderDrag {
  readonly #container: ReorderContainer
  readonly #item: DraggedItem
  readonly #node: HTMLElement
  readonly #start: DOMRect
  readonly #style: string
  readonly #changes: ReorderChange[] = []
  #offset = ORIGIN
  /** The translation that the element has now */
  #shift = ORIGIN
  #frame = 0
  #lastFrameAt: number | undefined
  #target: unknown

  constructor(container: ReorderContainer, item: DraggedItem, node: HTMLElement) {
    this.#container = container
    this.#item = item
    this.#node = node
    this.#start = node.getBoundingClientRect()
    this.#style = node.style.cssText
    this.#target = item.value
    const { width, height } = this.#start
    Object.assign(node.style, { position: 'fixed', top: '0', left: '0', margin: '0', zIndex: '1000000' })
    Object.assign(node.style, { width: `${width}px`, height: `${height}px`, transform: 'none', transition: 'none' })
    this.#place()
    container.handlers.onDrag?.(item, container.items)
  }

  get size(): { readonly width: number; readonly height: number } {
    return this.#start
  }

  readonly move = (offset: Point): void => {
    const { axis } = this.#item
    this.#offset = { x: axis === 'y' ? 0 : offset.x, y: axis === 'x' ? 0 : offset.y }
    this.#frame ||= requestAnimationFrame(this.#step)
  }

  /**
   * Measured anew each time: what the element is fixed to may be a scrolling list or a row that has just found its new
   * place, and moves with it.
   */
  #place(): void {
    const wanted = addPoints(topLeft(this.#start), this.#offset)
    this.#shift = addPoints(this.#shift, subtractPoints(wanted, topLeft(this.#node.getBoundingClientRect())))
    this.#node.style.transform = `translate(${this.#shift.x}px, ${this.#shift.y}px)`
  }

  readonly #step = (time: number): void => {
    const hasScrolled = this.#scroll(time)
    this.#place()
    this.#findPlace()
    this.#lastFrameAt = time
    this.#frame = hasScrolled ? requestAnimationFrame(this.#step) : 0
    if (!hasScrolled) this.#lastFrameAt = undefined
  }

  #scroll(time: number): boolean {
    const { scroller } = this.#container
    if (!scroller) return false
    const elapsed =
      this.#lastFrameAt === undefined ? FIRST_FRAME_S : Math.min((time - this.#lastFrameAt) / 1000, LONGEST_FRAME_S)
    const area = scroller.getBoundingClientRect()
    const speed = (center: number, lower: number, upper: number) =>
      autoscrollSpeed(center, lower, upper, elapsed, EDGE_SIZE, SCROLL_SPEED)
    const { x, y, width, height } = this.#start
    const left = speed(x + this.#offset.x + width / 2, area.left, area.right)
    const top = speed(y + this.#offset.y + height / 2, area.top, area.bottom)
    if (left === 0 && top === 0) return false
    // Wherever it is, the dragged element lengthens the list. Until it is placed again, it lies at the beginning.
    this.#shift = ORIGIN
    this.#node.style.transform = 'none'
    const before = [scroller.scrollLeft, scroller.scrollTop]
    if (this.#item.axis !== 'y') scroller.scrollLeft -= left
    if (this.#item.axis !== 'x') scroller.scrollTop -= top
    return before[0] !== scroller.scrollLeft || before[1] !== scroller.scrollTop
  }

  #findPlace(): void {
    const { items, handlers } = this.#container
    const { x, y, width, height } = this.#node.getBoundingClientRect()
    const grow = this.#item.boxOffset
    const dragged = new DOMRect(x - grow, y - grow, width + 2 * grow, height + 2 * grow)
    let target: DraggedItem | undefined
    let largest = 0
    for (const item of items) {
      const box = item.getBox()?.getBoundingClientRect()
      const share = box ? coveredShare(box, dragged) : 0
      if (share > largest) [target, largest] = [item, share]
    }
    if (target && target.getDropValue() !== this.#target) this.#goTo(target.getDropValue())
    handlers.onMove?.(this.#item, items, target)
  }

  #goTo(to: unknown): void {
    const { items, handlers } = this.#container
    const change = { from: this.#item.value, to }
    this.#target = to
    this.#changes.push(change)
    handlers.onReorder?.(change, this.#item, items)
    handlers.updateList?.(swap(change))
  }

  /** The element glides into its place; resolves when it lies there, and `settle` can be called. */
  async drop(placeholder: HTMLElement | null): Promise<void> {
    const { items, handlers } = this.#container
    cancelAnimationFrame(this.#frame)
    handlers.onDrop?.(this.#item, items)
    if (placeholder) await this.#glideTo(placeholder)
  }

  settle(): void {
    const { items, handlers } = this.#container
    this.#putBack()
    handlers.onDropDone?.(this.#item, items)
  }

  async #glideTo(placeholder: HTMLElement): Promise<void> {
    const node = this.#node
    const way = subtractPoints(topLeft(placeholder.getBoundingClientRect()), topLeft(node.getBoundingClientRect()))
    const end = addPoints(this.#shift, way)
    const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches
    const duration = isStill ? 0 : DROP_MS + Math.hypot(way.x, way.y) * DROP_MS_PER_PIXEL
    const glide = node.animate(
      { transform: `translate(${end.x}px, ${end.y}px)` },
      { duration, easing: 'ease-in-out', fill: 'forwards' },
    )
    // It also ends when the element is taken away.
    await glide.finished.catch(() => undefined)
    glide.cancel()
  }

  cancel(): void {
    const { items, handlers } = this.#container
    cancelAnimationFrame(this.#frame)
    this.#putBack()
    for (const change of this.#changes.toReversed()) handlers.updateList?.(swap(change))
    handlers.onCancel?.(this.#item, items)
  }

  #putBack(): void {
    this.#node.style.cssText = this.#style
  }
}
