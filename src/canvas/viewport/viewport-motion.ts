import { invertMatrix, multiplyMatrices, sameZoomAndOffset, translationMatrix } from '@/core/geometry/matrices'
import { pointDistance } from '@/core/geometry/points'
import { type EdgeRect, rectCenter, transformRect } from '@/core/geometry/rectangles'
import { Listeners } from '@/core/messaging/listeners'
import { lerp } from '@/core/values/numbers'
import { animateFrames, type Easing, easeInOutCubic } from './frame-animation'
import { ItemViewportDistances, viewRadius } from './item-distances'
import type { SceneMatrix, SceneRect } from './scene'
import { REST_MS, SceneLayer, toWholePixel, toWholePixels } from './scene-layer'
import { ViewportSpace } from './viewport-space'

export interface ViewportAnimation {
  /** Milliseconds; 0 moves at once. */
  readonly duration?: number | undefined
  readonly easing?: Easing | undefined
  readonly onStart?: (() => void) | undefined
  /** Not called when another move takes over. */
  readonly onDone?: (() => void) | undefined
}

export interface TransformOptions {
  /** Whoever follows another user's view stops doing so with this move. */
  readonly breakFollowing?: boolean
}

/** Without arguments when another page became the current one, without options when only the scene changed. */
export type TransformListener = (transformation?: SceneMatrix, isFirst?: boolean, options?: TransformOptions) => void

/** In radii of the view: on a longer way there would be nothing to see but empty desk, as pages can't come so fast. */
const LONGEST_GLIDE = 8

export const BY_THE_USER: TransformOptions = { breakFollowing: true }
export const BY_ITSELF: TransformOptions = { breakFollowing: false }

/** Moves the scene. Every move goes straight into the style of one element; whoever must know of it listens. */
export class ViewportMotion extends ViewportSpace {
  /** When the scene was moved last, in milliseconds of the clock */
  lastTransform = 0
  /** Until the user moves the scene, it stays where the application has put it: nobody need wait for its rest. */
  isUntouched = true
  /** For a moment no item has come into view or left it. */
  isIdle = false
  readonly itemViewportDistances = new ItemViewportDistances()
  protected readonly transformListeners = new Listeners<Parameters<TransformListener>>()
  protected readonly layer = new SceneLayer()
  readonly #idleListeners = new Listeners<[]>()
  readonly #blockListeners = new Listeners<[]>()
  #idleTimer: ReturnType<typeof setTimeout> | undefined
  #blockers = 0
  #animation: { from: SceneMatrix; to: SceneMatrix; stop: () => void } | undefined

  readonly setTransformationLayerRef = this.layer.setElement
  readonly onTransform = this.transformListeners.add
  readonly onIdle = this.#idleListeners.add
  /** Whatever carries the scene on must stop then. */
  readonly onBlock = this.#blockListeners.add

  /** Shows the scene at that place at once. False while moves are blocked, and when it is there already. */
  transform(matrix: SceneMatrix, options = BY_THE_USER): boolean {
    // It may be on its way elsewhere, and not have moved yet.
    this.stopAnimation()
    if (!this.#canShow(matrix)) return false
    this.targetTransformation = matrix
    this.#show(matrix, options)
    return true
  }

  /** Returns whether an animation started: there is none while moves are blocked, nor where the scene is already. */
  animateTransform(
    to: SceneMatrix,
    { duration = 200, easing = easeInOutCubic, onStart, onDone }: ViewportAnimation = {},
    options = BY_THE_USER,
  ): boolean {
    if (duration === 0 || !this.#canShow(to) || this.#isFar(to)) {
      const hasMoved = this.transform(to, options)
      onDone?.()
      return hasMoved
    }
    this.#animation?.stop()
    const animation = { from: this.getTransformation(), to, stop: () => {} }
    this.#animation = animation
    this.targetTransformation = to
    onStart?.()
    const step = (progress: number) => {
      const next = progress === 1 ? animation.to : between(animation.from, animation.to, progress)
      if (this.#canShow(next)) this.#show(next, options)
    }
    const done = () => {
      this.#animation = undefined
      onDone?.()
    }
    animation.stop = animateFrames(step, { duration, easing, done })
    return true
  }

  #isFar(matrix: SceneMatrix): boolean {
    const [from, to] = [this.getVisibleArea(), this.getVisibleArea(matrix)]
    const way = pointDistance(rectCenter(from), rectCenter(to))
    return way > LONGEST_GLIDE * Math.max(viewRadius(from), viewRadius(to))
  }

  get isAnimating(): boolean {
    return this.#animation !== undefined
  }

  /** The scene stays where it has got to, and the next move starts there. */
  stopAnimation(): void {
    if (!this.#animation) return
    this.#animation.stop()
    this.#animation = undefined
    this.targetTransformation = this.currentTransformation
  }

  /**
   * The scene was laid out anew, and what is in view lies elsewhere in it now. On the screen nothing moves, so nobody can
   * block this, and a running animation goes on from there.
   */
  protected shift(dx: number, dy: number): void {
    const target = this.getBoundTransformation(shifted(this.getTargetTransformation(), dx, dy))
    this.targetTransformation = target
    if (this.#animation) {
      this.#animation.from = shifted(this.#animation.from, dx, dy)
      this.#animation.to = target
    }
    const next = this.#animation ? shifted(this.getTransformation(), dx, dy) : target
    if (!sameZoomAndOffset(next, this.getTransformation())) this.#show(next, BY_ITSELF)
  }

  /** Nothing moves until everybody who blocks has called what this returns. */
  blockTransform(): () => void {
    let isHeld = true
    this.#blockers += 1
    if (this.#blockers === 1) {
      this.stopAnimation()
      this.#blockListeners.trigger()
    }
    return () => {
      if (isHeld) this.#blockers -= 1
      isHeld = false
    }
  }

  updateItemViewportDistances(): void {
    const { withinViewport } = this.itemViewportDistances
    this.itemViewportDistances.update(this.scene?.items ?? [], this.getVisibleArea())
    if (this.#idleTimer !== undefined && isSameSet(withinViewport, this.itemViewportDistances.withinViewport)) return
    this.isIdle = false
    clearTimeout(this.#idleTimer)
    this.#idleTimer = setTimeout(() => {
      this.isIdle = true
      this.#idleListeners.trigger()
    }, REST_MS)
  }

  /** Nearer than the threshold times the view's radius from the middle of the view */
  isSceneItemVisible(index: number, threshold = 1): boolean {
    return this.itemViewportDistances.distanceOf(index) < threshold
  }

  /** The nearest first */
  getVisibleItemIndices(): number[] {
    const distances = this.itemViewportDistances
    return distances.itemsNearerThan(1).sort((a, b) => distances.distanceOf(a) - distances.distanceOf(b))
  }

  /** Infinite and the wrong way round when no item is in view */
  getVisibleItemsRange() {
    const visible = this.itemViewportDistances.itemsNearerThan(1)
    return { first: visible[0] ?? Number.POSITIVE_INFINITY, last: visible.at(-1) ?? Number.NEGATIVE_INFINITY }
  }

  #canShow(matrix: SceneMatrix) {
    if (this.#blockers > 0) return false
    return !this.currentTransformation || !sameZoomAndOffset(matrix, this.currentTransformation)
  }

  #show(matrix: SceneMatrix, options: TransformOptions) {
    const isFirst = !this.currentTransformation
    if (options.breakFollowing) this.isUntouched = false
    this.currentTransformation = matrix
    this.updateItemViewportDistances()
    this.layer.show(matrix)
    this.transformListeners.trigger(matrix, isFirst, { ...options })
    this.lastTransform = Date.now()
  }

  /**
   * The box, a little larger, so that its edges lie between pixels of the screen while the view rests: a picture made for
   * it is shown as it is, and sharp.
   */
  alignToPixels(box: SceneRect): SceneRect {
    const matrix = toWholePixels(this.getTransformation())
    const { left, top, right, bottom } = transformRect(box, matrix)
    const [floor, ceil] = [
      (value: number) => toWholePixel(value, Math.floor),
      (value: number) => toWholePixel(value, Math.ceil),
    ]
    const aligned: EdgeRect<'view'> = { left: floor(left), top: floor(top), right: ceil(right), bottom: ceil(bottom) }
    return transformRect(aligned, invertMatrix(matrix))
  }
}

const shifted = (matrix: SceneMatrix, dx: number, dy: number): SceneMatrix =>
  multiplyMatrices(matrix, translationMatrix(dx, dy))

const between = (from: SceneMatrix, to: SceneMatrix, progress: number): SceneMatrix => {
  const scale = lerp(from[0], to[0], progress)
  return [scale, 0, 0, scale, lerp(from[4], to[4], progress), lerp(from[5], to[5], progress)]
}

const isSameSet = (a: ReadonlySet<number>, b: ReadonlySet<number>) =>
  a.size === b.size && [...a].every((index) => b.has(index))
