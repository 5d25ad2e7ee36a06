import { delayResolve } from '@/core/async/calls'
import { pointDistance } from '@/core/geometry/points'
import type { ViewportInstance } from '../../viewport/viewport-instance'
import { type PagePlace, toViewPoint } from '../page-places'
import { type CursorMessage, CursorQueue } from './cursor-messages'

const IDLE_AFTER = 120_000
const SHORTEST_STEP = 100

/**
 * One pointer of somebody else. It moves by the style of its element, so that the browser glides between two places,
 * and nothing is drawn anew.
 */
export class CursorPlayer {
  readonly #queue = new CursorQueue()
  #element: HTMLElement | null = null
  #place: PagePlace | undefined
  #isPlaying = false
  #idleTimer: ReturnType<typeof setTimeout> | undefined
  #opacity = 1

  constructor(
    private readonly documentId: string,
    private readonly viewport: ViewportInstance,
  ) {}

  readonly setElement = (element: HTMLElement | null): void => {
    this.#element = element
    if (element) this.settle()
  }

  /** How much of it shows while it shows at all */
  setOpacity(opacity: number): void {
    this.#opacity = opacity
    this.settle()
  }

  /** The view was moved: the pointer stays where it is on its page. */
  readonly settle = (): void => {
    this.#show(0)
  }

  #show(duration: number): void {
    const { style } = this.#element ?? {}
    if (!style) return
    const point = this.#place && toViewPoint(this.documentId, this.viewport, this.#place)
    style.opacity = point ? String(this.#opacity) : '0'
    style.transition = `transform ${duration}ms linear, opacity 500ms ease-out`
    if (point) style.transform = `translate(${point.x}px, ${point.y}px)`
  }

  add(message: CursorMessage): void {
    this.#queue.add(message)
    clearTimeout(this.#idleTimer)
    this.#idleTimer = setTimeout(() => {
      this.#place = undefined
      this.settle()
    }, IDLE_AFTER)
    if (!this.#isPlaying) void this.#play()
  }

  async #play(): Promise<void> {
    this.#isPlaying = true
    for (let message = this.#queue.take(); message; message = this.#queue.take()) await this.#follow(message)
    this.#isPlaying = false
  }

  async #follow({ entries, time }: CursorMessage): Promise<void> {
    const places = entries.flatMap(({ pageIndex, points }) =>
      Array.from({ length: points.length / 2 }, (_, i) => ({
        pageIndex,
        x: points[i * 2] ?? 0,
        y: points[i * 2 + 1] ?? 0,
      })),
    )
    const way = [this.#place, ...places].map((place) => place && toViewPoint(this.documentId, this.viewport, place))
    const lengths = places.map((_, i) => {
      const [from, to] = [way[i], way[i + 1]]
      return from && to ? pointDistance(from, to) : 0
    })
    const whole = lengths.reduce((sum, length) => sum + length, 0)
    for (const [i, place] of places.entries()) {
      const step = whole > 0 ? ((lengths[i] ?? 0) / whole) * time : SHORTEST_STEP / places.length
      this.#place = place
      // A step that nobody sees isn't worth a frame.
      if (step < 8 && i < places.length - 1) continue
      this.#show(step)
      await delayResolve(undefined, step)
    }
  }

  stop(): void {
    clearTimeout(this.#idleTimer)
  }
}
