import { rectHeight, rectToBox, rectWidth } from '@/core/geometry/rectangles'
import { SELECTION_COLOR } from '../graphics/colors'
import type { SceneRect } from './scene'

const SVG = 'http://www.w3.org/2000/svg'

const FADE_MS = 200
/** So long it stays, also while the view moves. */
const STEADY_MS = 1000
const LONGEST_MS = 2000

interface HighlightPlace {
  /** Moves with the scene. */
  readonly layer: HTMLElement
  readonly scale: number
  readonly onTransform: (listener: () => void) => () => void
}

/** Flashes a frame over something that was gone to. Returns what removes it at once. */
export function flashHighlight(box: SceneRect, { layer, scale, onTransform }: HighlightPlace): () => void {
  const svg = document.createElementNS(SVG, 'svg')
  Object.assign(svg.style, {
    overflow: 'visible',
    position: 'absolute',
    top: '0',
    left: '0',
    zIndex: '10000',
    pointerEvents: 'none',
    opacity: '0',
    transition: `opacity linear ${FADE_MS}ms`,
  })
  const { left: x, top: y, width, height } = rectToBox(box)
  const strokeWidth = Math.min(3 / scale, rectWidth(box) / 10, rectHeight(box) / 10)
  const frame = document.createElementNS(SVG, 'rect')
  const attributes = {
    x,
    y,
    width,
    height,
    fill: SELECTION_COLOR,
    'fill-opacity': 0.2,
    stroke: SELECTION_COLOR,
    'stroke-width': strokeWidth,
  }
  for (const [name, value] of Object.entries(attributes)) frame.setAttribute(name, String(value))
  svg.append(frame)
  layer.append(svg)
  // Without a layout in between, the browser would see the last opacity only and not fade.
  svg.getBoundingClientRect()
  svg.style.opacity = '1'

  const timers = new Set([setTimeout(fadeAtNextMove, STEADY_MS), setTimeout(fade, LONGEST_MS)])
  let stopListening = () => {}
  function fadeAtNextMove() {
    stopListening = onTransform(fade)
  }
  function settle() {
    stopListening()
    for (const timer of timers) clearTimeout(timer)
  }
  function fade() {
    settle()
    svg.style.opacity = '0'
    timers.add(setTimeout(() => svg.remove(), FADE_MS))
  }
  return () => {
    settle()
    svg.remove()
  }
}
