import { IDENTITY_MATRIX, toCssMatrix } from '@/core/geometry/matrices'
import { isWebKit } from '@/core/platform/platform'
import { moveInCompositor } from '../graphics/compositor-moves'
import type { SceneMatrix } from './scene'

/** The view rests when nothing has moved for so long. */
export const REST_MS = 100

export const toWholePixel = (value: number, round = Math.round) => round(value * devicePixelRatio) / devicePixelRatio

/** Between two pixels of the screen, every letter would be blurred. */
export const toWholePixels = ([a, b, c, d, x, y]: SceneMatrix): SceneMatrix => [
  a,
  b,
  c,
  d,
  toWholePixel(x),
  toWholePixel(y),
]

/**
 * What moves as one picture keeps the sharpness with which it was drawn. Zoomed far out from there, the browser would need
 * thousands of times the pixels that the screen shows, and stand still for minutes: below this share, it draws anew.
 */
const LEAST_OF_DRAWN = 0.5

/** Pixels. Millions away from where it begins, nothing in a layer is drawn any more. */
const FARTHEST = 20_000

/** The element that carries the scene: its style says where it is, and the style sheet knows when it moves. */
export class SceneLayer {
  element: HTMLElement | undefined
  /** In the element: what lies in scene units */
  scene: HTMLElement | undefined
  #shown: SceneMatrix = IDENTITY_MATRIX
  /** Where the scene lay when it was last drawn anew */
  #drawn: SceneMatrix = IDENTITY_MATRIX
  #restTimer: ReturnType<typeof setTimeout> | undefined
  #endMoves: (() => void) | undefined

  readonly setElement = (element: HTMLElement | null): void => {
    this.#leaveCompositor()
    this.element = element ?? undefined
    this.scene = (element?.firstElementChild ?? undefined) as HTMLElement | undefined
    this.#write()
  }

  show(matrix: SceneMatrix): void {
    const isZooming = matrix[0] !== this.#shown[0]
    this.#shown = matrix
    // Whole pixels would make a zoom tremble.
    this.#write(isZooming)
    this.element?.classList.add('is-moving')
    if (matrix[0] < LEAST_OF_DRAWN * this.#drawn[0]) this.#drawAtOnce()
    else if (this.element) this.#endMoves ??= moveInCompositor(this.element)
    clearTimeout(this.#restTimer)
    this.#restTimer = setTimeout(this.#rest, REST_MS)
  }

  readonly #rest = () => {
    if (this.#shown[0] !== this.#drawn[0]) this.#drawn = toWholePixels(this.#shown)
    this.#write()
    this.element?.classList.remove('is-moving')
    this.element?.style.removeProperty('will-change')
    this.#leaveCompositor()
  }

  #drawAtOnce() {
    if (isWebKit()) {
      this.#drawn = toWholePixels(this.#shown)
      this.#write(true)
    }
    this.element?.style.setProperty('will-change', 'auto')
    this.#leaveCompositor()
  }

  #leaveCompositor() {
    this.#endMoves?.()
    this.#endMoves = undefined
  }

  /** In a layer of its own, the scene moves without being drawn again. */
  #write(isExact = false) {
    if (!this.element || !this.scene) return
    const matrix = isExact ? this.#shown : toWholePixels(this.#shown)
    // WebKit draws a layer as it is at 100 %, and stretches that: so the scene is enlarged inside. The layer stays there, for
    // whenever one comes or goes, the whole window is empty for a moment.
    const moved = isWebKit() ? this.#sinceDrawn(matrix) : matrix
    if (isWebKit()) this.scene.style.transform = toCssMatrix(this.#drawn)
    this.element.style.transform = `translateZ(0) ${toCssMatrix(moved)}`
  }

  /** What leads from there to the place that is to be shown */
  #sinceDrawn(matrix: SceneMatrix): SceneMatrix {
    const [scale, , , , left, top] = this.#drawn
    const growth = matrix[0] / scale
    const [x, y] = [matrix[4] - growth * left, matrix[5] - growth * top]
    if (Math.hypot(x, y) <= FARTHEST) return [growth, 0, 0, growth, x, y]
    this.#drawn = toWholePixels(matrix)
    return this.#sinceDrawn(matrix)
  }
}
