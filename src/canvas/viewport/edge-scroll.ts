import { useEffect, useState } from 'react'
import { TOOL_TRAITS } from '@/annotations/tool-traits'
import { autoscrollSpeed } from '@/core/geometry/autoscroll'
import { mouseClientPoint } from '@/core/geometry/event-points'
import type { ClientPoint } from '@/core/geometry/points'
import { type EdgeRect, inflateRect, offsetRect } from '@/core/geometry/rectangles'
import { useWindowEvent } from '@/core/hooks/effects'
import { getState } from '@/core/store/access'
import { clamp } from '@/core/values/numbers'
import { selectCurrentToolRecord } from '../toolbox/current-tool'
import type {} from './tool-events'
import type { ViewportInstance } from './viewport-instance'
import { BY_ITSELF } from './viewport-motion'

/** Pixels from the edge of the view at which the scene begins to move */
const EDGE_SCROLL_ZONE = 50
/** For whoever measures: many dimensions end beside an edge, and a page that slides there lengthens them. */
const MEASURING_ZONE = 12
/** Pixels a second at the edge itself */
const EDGE_SCROLL_SPEED = 500
/** Pixels on to the edge that say it is meant, for whoever has pressed beside it */
const TOWARDS_EDGE = 12
/** Seconds: after a hitch the scene doesn't leap. */
const LONGEST_STEP = 0.1
const FIRST_STEP = 1 / 60

/** The free part of the viewport, in pixels of the window */
export function getViewportClientBox(viewport: ViewportInstance): EdgeRect<'client'> | null {
  if (!viewport.container) return null
  const { left, top } = viewport.getBoundingClientRect()
  return offsetRect<string>(viewport.getViewBox(), left, top)
}

/** Up to the tools: the margin beside them covers nothing, and many lines begin there. */
function findEdges(viewport: ViewportInstance): EdgeRect<string> | null {
  const box = getViewportClientBox(viewport)
  return box && inflateRect<string>(box, viewport.room)
}

/**
 * Along one axis. Who presses beside an edge draws there: the paper lies still, or a line along the top would end aslant.
 * It moves on under whoever comes from farther in, or goes on to the edge.
 */
class EdgeApproach {
  /** How far from the edge the pointer was pressed, until it has come to the edge */
  #pressed = Number.POSITIVE_INFINITY

  press(at: number, lower: number, upper: number): void {
    this.#pressed = Math.min(at - lower, upper - at)
  }

  /** Pixels to scroll back */
  scroll(at: number, lower: number, upper: number, seconds: number, zone: number): number {
    const toEdge = Math.min(at - lower, upper - at)
    // Where the screen ends with the view, nobody gets beyond its last pixel.
    const isTowards = toEdge <= Math.max(1, this.#pressed - TOWARDS_EDGE)
    if (isTowards || toEdge >= zone) this.#pressed = Number.POSITIVE_INFINITY
    if (this.#pressed !== Number.POSITIVE_INFINITY) return 0
    return autoscrollSpeed(at, lower, upper, seconds, zone, EDGE_SCROLL_SPEED)
  }
}

/** Moves the scene while the pointer is near an edge. */
class EdgeScroll {
  readonly #viewport: ViewportInstance
  readonly #across = new EdgeApproach()
  readonly #down = new EdgeApproach()
  #end: AbortController | undefined

  constructor(viewport: ViewportInstance) {
    this.#viewport = viewport
  }

  /** Hears of all presses: a tool begins only after its own. */
  press({ x, y }: ClientPoint): void {
    const box = findEdges(this.#viewport)
    if (!box) return
    this.#across.press(x, box.left, box.right)
    this.#down.press(y, box.top, box.bottom)
  }

  start(zone = EDGE_SCROLL_ZONE): void {
    const box = findEdges(this.#viewport)
    if (this.#end || !box) return
    this.#end = new AbortController()
    const { signal } = this.#end
    let pointer: ClientPoint | undefined
    const follow = (event: PointerEvent) => {
      pointer = mouseClientPoint(event)
    }
    for (const type of ['pointerdown', 'pointermove'] as const) {
      document.addEventListener(type, follow, { signal, capture: true })
    }
    const scroll = ({ x, y }: ClientPoint, seconds: number) => {
      const dx = this.#across.scroll(x, box.left, box.right, seconds, zone)
      const dy = this.#down.scroll(y, box.top, box.bottom, seconds, zone)
      if (dx || dy) this.#reveal(dx, dy)
    }
    let last: number | undefined
    let frame = requestAnimationFrame(function run(now) {
      frame = requestAnimationFrame(run)
      const seconds = last === undefined ? FIRST_STEP : Math.min(LONGEST_STEP, (now - last) / 1000)
      last = now
      if (pointer) scroll(pointer, seconds)
    })
    signal.addEventListener('abort', () => cancelAnimationFrame(frame))
  }

  /** Only as far as there is more to see: a page that fits stays still under whoever draws near its edge. */
  #reveal(dx: number, dy: number): void {
    const viewport = this.#viewport
    const scale = viewport.getTargetScale()
    const { left, right, top, bottom } = viewport.getTranslationBoxBounds(viewport.getKeepInViewBox(scale), scale, 0)
    const { x, y } = viewport.getTranslation()
    const within = (from: number, by: number, min: number, max: number) =>
      clamp(from + by, Math.min(from, min), Math.max(from, max)) - from
    viewport.translate(within(x, dx, left, right), within(y, dy, top, bottom), BY_ITSELF)
  }

  readonly stop = (): void => {
    this.#end?.abort()
    this.#end = undefined
  }
}

/** While a tool draws or markups are moved, the edge of the view gives way. */
export function useEdgeAutoScroll(viewport: ViewportInstance): void {
  const [edgeScroll] = useState(() => new EdgeScroll(viewport))
  useWindowEvent('pointerdown', (event) => edgeScroll.press(mouseClientPoint(event)), { capture: true })
  useWindowEvent('onPageToolStart', () => {
    const tool = selectCurrentToolRecord(getState())
    if (!tool || TOOL_TRAITS[tool.name].scrolls)
      edgeScroll.start(tool?.group === 'measure' ? MEASURING_ZONE : undefined)
  })
  useWindowEvent('onPageToolStop', edgeScroll.stop)
  useWindowEvent('annotationsTransforming', ({ detail }) => (detail ? edgeScroll.start() : edgeScroll.stop()))
  useEffect(() => edgeScroll.stop, [edgeScroll])
}
