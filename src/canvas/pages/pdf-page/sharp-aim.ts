import { ORIGIN, pointDistance } from '@/core/geometry/points'
import type { EdgeRect } from '@/core/geometry/rectangles'
import type { RasterLook } from '../rasters/page-rasters'
import { type PageView, type SharpPicture, scaleInView, showsAllOf } from './page-view'
import type { RasterScales } from './raster-scales'

/**
 * Parts of the view's shorter side. The exact picture reaches beyond the view, so that a page that is scrolled stays
 * sharp; once less than the smaller one is left, it is drawn anew.
 */
const ROOM = 0.4
const LEAST_ROOM = 0.2
/** Milliseconds. Pages that take longer to draw get no such room: what comes into view next would have to wait. */
const SLOW_DRAWING = 100

/** Milliseconds */
const GLANCE_INTERVAL = 200

/** Parts of a page as seen at zoom 1 */
interface Parts {
  readonly seen: EdgeRect | null | undefined
  readonly needed?: EdgeRect | null | undefined
  readonly wide?: EdgeRect | null | undefined
  readonly scale: number
}

/** Which part of a page should be exactly as sharp as the screen */
export class SharpAim {
  /** Milliseconds that the page's last picture took */
  drawingTime = 0
  /** What the view showed of the page when it rested last, and what was around that */
  #parts: Parts | null = null
  #glance = { time: 0, scale: 0, place: ORIGIN }

  /** Now and then while the view moves: whether it does so slowly enough that somebody reads */
  isReading(viewport: PageView['viewport'] | undefined): boolean {
    const before = this.#glance
    const time = performance.now()
    if (!viewport || this.drawingTime >= SLOW_DRAWING || time - before.time < GLANCE_INTERVAL) return false
    const { width, height } = viewport.getContentDimensions()
    this.#glance = { time, scale: viewport.getScale(), place: viewport.getTranslation() }
    const isMoving = time - before.time < 2 * GLANCE_INTERVAL
    const way = pointDistance(before.place, this.#glance.place)
    return isMoving && before.scale === this.#glance.scale && way < ROOM * Math.min(width, height)
  }

  /** At what the view shows now */
  take(view: PageView, scales: RasterScales): void {
    const scale = scaleInView(view)
    // Where the whole page has no more pixels than its large picture, it needn't be drawn again for every move.
    const [seen, needed, wide] =
      scale <= scales.high
        ? [view.findPart('whole')]
        : [view.findPart(0), view.findPart(LEAST_ROOM), view.findPart(ROOM)]
    this.#parts = { seen, needed, wide, scale: scale * devicePixelRatio }
  }

  forget(): void {
    this.#parts = null
  }

  /** First what is in view, then what may come into it */
  findMissing(shown: SharpPicture | null, look: RasterLook): (SharpPicture & { readonly isInView: boolean }) | null {
    if (!this.#parts) return null
    const { seen, needed, wide, scale } = this.#parts
    const isMissing = (part: EdgeRect | null | undefined) => part && !showsAllOf(shown, { part, scale, look })
    if (seen && isMissing(seen)) return { part: seen, scale, look, isInView: true }
    const isWorthIt = wide && isMissing(needed) && this.drawingTime < SLOW_DRAWING
    return isWorthIt ? { part: wide, scale, look, isInView: false } : null
  }
}
