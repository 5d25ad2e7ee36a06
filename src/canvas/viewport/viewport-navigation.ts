import { UnexpectedError } from '@/core/errors'
import {
  composeMatrices,
  IDENTITY_MATRIX,
  sameZoomAndOffset,
  translationMatrix,
  uniformScaleMatrix,
} from '@/core/geometry/matrices'
import type { Point, ViewPoint } from '@/core/geometry/points'
import {
  type EdgeRect,
  inflateRectSides,
  rectCenter,
  rectHeight,
  rectWidth,
  type Sides,
  scaleRectSides,
  transformRect,
  unionRectList,
  ZERO_INSETS,
} from '@/core/geometry/rectangles'
import { fitWhole, VIEWPORT_FIT_MODES } from './fit-modes'
import { easeOutCubic } from './frame-animation'
import { flashHighlight } from './highlight'
import type { GoToTarget, SceneMatrix, ScenePoint, SceneRect } from './scene'
import {
  BY_ITSELF,
  BY_THE_USER,
  type TransformOptions,
  type ViewportAnimation,
  ViewportMotion,
} from './viewport-motion'
import { KEEP_IN_VIEW_MARGIN } from './viewport-space'

/** Pixels around a box, and how much of the view it may fill when it is jumped to */
const JUMP_INTO_VIEW_DEFAULTS = {
  margin: { top: 150, right: 150, bottom: 150, left: 150 },
  scaleX: 0.33,
  scaleY: 0.5,
  maxScaleRatio: 3,
}

interface JumpOptions {
  readonly margin?: Sides
  /** The scale to jump to; the present one by default */
  readonly scale?: number
}

type CentringOptions = Partial<typeof JUMP_INTO_VIEW_DEFAULTS>

interface PointAtScaleOptions extends TransformOptions {
  /** Where in the container the point comes to lie, as parts of its size */
  readonly origin?: Point
  readonly duration?: number
  readonly easing?: ViewportAnimation['easing']
}

const CENTRE: Point = { x: 0.5, y: 0.5 }

/** Goes elsewhere in the scene, and remembers the item that was gone to. */
export class ViewportNavigation extends ViewportMotion {
  #currentItem = 0
  /** The remembered item counts only as long as the view is to stay there. */
  #currentItemTransformation: SceneMatrix | undefined
  /** At which pages fitted before a bar took some height from them */
  #fittedScale: number | undefined
  #removeHighlight: (() => void) | undefined

  /** Moves at once. */
  translate(dx: number, dy: number, options?: TransformOptions): boolean {
    return this.transform(this.#translated(dx, dy), options)
  }

  animateTranslate(dx: number, dy: number, animation?: ViewportAnimation, options?: TransformOptions): boolean {
    return this.animateTransform(this.#translated(dx, dy), animation, options)
  }

  #translated(dx: number, dy: number): SceneMatrix {
    return this.getBoundTransformation(composeMatrices(this.getTargetTransformation(), translationMatrix(dx, dy)))
  }

  /** Zooms at once, about a point of the container. */
  zoomBy(factor: number, centre?: ViewPoint): boolean {
    return this.transform(this.#zoomed(factor, centre))
  }

  animateZoomBy(factor: number, centre?: ViewPoint, animation?: ViewportAnimation): boolean {
    return this.animateTransform(this.#zoomed(factor, centre), animation)
  }

  zoomTo(scale: number, centre?: ViewPoint, animation?: ViewportAnimation): boolean {
    return this.animateZoomBy(scale / this.getTargetScale(), centre, animation)
  }

  /** From 0, the smallest zoom, to 1, the largest */
  zoomToRatio(ratio: number, centre?: ViewPoint, animation?: ViewportAnimation): boolean {
    const { min, max } = this.getScaleBounds()
    return this.zoomTo(min + ratio * (max - min), centre, animation)
  }

  /** Moves and zooms at once; the centre is meant after the move. */
  pinch({ x, y }: Point, factor: number, centre: ViewPoint): boolean {
    return this.transform(this.#zoomed(factor, centre, translationMatrix(x, y)))
  }

  #zoomed(factor: number, centre = this.center(), move = IDENTITY_MATRIX): SceneMatrix {
    const zoom = uniformScaleMatrix(this.getBoundScaleBy(factor), centre)
    return this.getBoundTransformation(composeMatrices(this.getTargetTransformation(), move, zoom))
  }

  /** Call it when what must stay in view has changed. */
  adjustTransformation(): boolean {
    const target = this.getTargetTransformation()
    const bound = this.getBoundTransformation(target)
    // A view that shows nothing yet will be fitted first.
    if (!this.currentTransformation || sameZoomAndOffset(target, bound)) return false
    return this.transform(bound)
  }

  /** When less of the scene is covered, what came out from behind that glides back, and leaves no emptiness there. */
  setCovered(sides: Partial<Sides>): void {
    const covered = { ...this.covered, ...sides }
    const { top, left, right, bottom } = this.covered
    this.covered = covered
    if (!this.currentTransformation) return
    const target = this.getTargetTransformation()
    const [scale, , , , x, y] = this.getBoundTransformation(target)
    const filled = this.#withoutEmptiness(target)
    const isWider = covered.left < left || covered.right < right
    const isHigher = covered.top < top || covered.bottom < bottom
    const bound: SceneMatrix = [scale, 0, 0, scale, isWider ? filled[4] : x, isHigher ? filled[5] : y]
    if (!sameZoomAndOffset(target, bound)) this.animateTransform(bound, {}, BY_ITSELF)
  }

  goTo(target: GoToTarget = {}, animation: ViewportAnimation = {}, options?: TransformOptions): boolean {
    const { itemIndex, fitMode } = target
    const place = this.#placeOf({ ...target, ...(fitMode && VIEWPORT_FIT_MODES[fitMode]) })
    const { onStart, onDone } = animation
    const atItem: ViewportAnimation = {
      onStart: () => {
        if (itemIndex !== undefined) this.setCurrentItem(itemIndex)
        onStart?.()
      },
      onDone: () => {
        if (itemIndex !== undefined) this.setCurrentItem(itemIndex, true)
        onDone?.()
      },
    }
    return this.animateTransform(place, { duration: 200, easing: easeOutCubic, ...animation, ...atItem }, options)
  }

  /** What a new scene shows at first */
  protected getInitialTransformation(): SceneMatrix {
    if (!this.scene?.width) return IDENTITY_MATRIX
    return this.#placeOf({ ...this.#fitOfScene(), ...this.scene.fit })
  }

  #fitOfScene(): GoToTarget | undefined {
    return VIEWPORT_FIT_MODES[this.scene?.fitMode ?? ''] ?? VIEWPORT_FIT_MODES.initial
  }

  /** At which the current item fits as the scene wants it */
  #fitScale(): number {
    return this.#placeOf({ ...this.#fitOfScene(), itemIndex: this.getCurrentItem() })[0]
  }

  /** Whether the view is neither zoomed in nor out */
  get isFitted(): boolean {
    if (!this.currentTransformation || !this.scene?.width) return false
    const scale = this.getTargetScale()
    return scale === this.#fittedScale || Math.abs(scale / this.#fitScale() - 1) < 0.001
  }

  /**
   * Call it before the view changes its size. When pages fit it until then, what this returns makes them fit again; until
   * that is called, they count as fitted.
   */
  protected holdFit(): (animation?: ViewportAnimation) => void {
    if (!this.isFitted) return () => {}
    const before = this.getTargetScale()
    this.#fittedScale = before
    const { width } = this.getContentDimensions()
    const { top, left, right } = this.getVisibleArea(this.getTargetTransformation())
    return (animation = { duration: 0 }) => {
      const view = this.getViewBox()
      // Nobody turns a phone on its side to read smaller letters.
      const scale = Math.max(this.#fitScale(), rectWidth(view) > width ? before : 0)
      const x = rectCenter(view).x - ((left + right) / 2) * scale
      const place = this.getBoundTransformation([scale, 0, 0, scale, x, view.top - top * scale])
      this.animateTransform(place, animation, BY_ITSELF)
    }
  }

  #placeOf(target: GoToTarget): SceneMatrix {
    const { point, preserveScale = point !== undefined, getScale = fitWhole, left = 0, top = 0 } = target
    const view = target.box ? this.#uncoveredBox() : this.getViewBox()
    const content = { width: rectWidth(view), height: rectHeight(view) }
    const scaleFor = (box: SceneRect) =>
      this.getBoundScale(
        preserveScale
          ? this.getTargetScale()
          : getScale(content.width / rectWidth(box), content.height / rectHeight(box), target),
      )
    const box = this.#boxOf(target)
    const padding = scaleRectSides(this.scene?.paddingScreenSpacePixels ?? ZERO_INSETS, 1 / scaleFor(box))
    const padded = inflateRectSides(box, padding.top, padding.right, padding.bottom, padding.left)
    const scale = scaleFor(padded)
    const item = this.getSceneItemLayout(target.itemIndex ?? -1)
    const shown = item ? this.#partOfRow(padded, item, scale) : padded
    const isCentred = (choice: GoToTarget['centerX'] = true) =>
      typeof choice === 'function' ? this.scene !== undefined && choice(this.scene) : choice
    const x = isCentred(target.centerX) ? (content.width - rectWidth(shown) * scale) / 2 : 0
    const middle = isCentred(target.centerY) ? (content.height - rectHeight(shown) * scale) / 2 : 0
    // Reading begins at the top of a page, also where it is higher than the view.
    const y = item ? Math.max(0, middle) : middle
    const start = { x: -shown.left - left, y: -shown.top - top }
    const place: SceneMatrix = [scale, 0, 0, scale, start.x * scale + view.left + x, start.y * scale + view.top + y]
    const isWholeItem = !point && !target.box && !left && !top
    return isWholeItem ? this.getBoundTransformation(place) : this.#withoutEmptiness(place)
  }

  /** What is looked at shouldn't lie behind an open panel, unless that leaves hardly any room beside it. */
  #uncoveredBox(): EdgeRect<'view'> {
    const { top, left, right, bottom } = this.covered
    const box = this.getViewBox()
    const view = { ...box, top: box.top + top, bottom: box.bottom - bottom }
    const free = { ...view, left: view.left + left, right: view.right - right }
    return rectWidth(free) > rectWidth(view) / 4 ? free : view
  }

  /** What lies near an end of the scene is seen well there: nobody needs the emptiness beyond it. */
  #withoutEmptiness(place: SceneMatrix): SceneMatrix {
    const [scale] = place
    const gap = this.scene?.paddingScreenSpacePixels?.top ?? 0
    return this.getBoundTransformation(place, this.getTranslationBoxBounds(this.getKeepInViewBox(scale), scale, gap))
  }

  /** Of a row that is longer than the view, the item that was gone to */
  #partOfRow(row: SceneRect, item: SceneRect, scale: number): SceneRect {
    const { width, height } = this.getContentDimensions()
    const { left, right, top, bottom } = item
    if (this.scene?.horizontalLayout) return rectHeight(row) * scale > height + 1 ? { ...row, top, bottom } : row
    return rectWidth(row) * scale > width + 1 ? { ...row, left, right } : row
  }

  #boxOf({ point, itemIndex, itemIndexes, box, fitTo = 'row' }: GoToTarget): SceneRect {
    if (point) return { left: point.x, top: point.y, right: point.x, bottom: point.y }
    const items = (itemIndex === undefined ? itemIndexes : [itemIndex])?.flatMap((i) => this.scene?.items[i] ?? [])
    if (items?.length) return unionRectList<'scene'>(items.map((item) => (fitTo === 'row' ? item.rowBox : item)))
    return box ?? { left: 0, top: 0, right: this.scene?.width ?? 0, bottom: this.scene?.height ?? 0 }
  }

  /** The shortest way that brings the box into view; then zooms about it, when asked for another scale. */
  jumpIntoView(box: SceneRect, { margin = JUMP_INTO_VIEW_DEFAULTS.margin, scale }: JumpOptions = {}): boolean {
    const before = this.getTargetScale()
    const inView = (matrix: SceneMatrix) => {
      const [scale] = matrix
      const around = grow(box, scale, margin)
      // Beside the pages there is nothing that a margin could show: what fits the view stays in the middle.
      const left = Math.max(around.left, Math.min(0, box.left * scale))
      const right = Math.min(around.right, Math.max(this.scene?.width ?? 0, box.right) * scale)
      return this.getBoundTransformation(matrix, this.getTranslationBoxBounds({ ...around, left, right }, scale))
    }
    const panned = inView(this.getTargetTransformation())
    const factor = this.getBoundScale(scale ?? before, margin) / before
    const centre = rectCenter(transformRect(box, panned))
    return this.animateTransform(inView(composeMatrices(panned, uniformScaleMatrix(factor, centre))))
  }

  /** Puts the box into the middle and zooms until it fills a good part of the view. */
  jumpIntoCenterView(box: SceneRect, options: CentringOptions = JUMP_INTO_VIEW_DEFAULTS): boolean {
    const { margin = ZERO_INSETS, scaleX = 1, scaleY = 1, maxScaleRatio = Number.POSITIVE_INFINITY } = options
    const before = this.getTargetScale()
    const view = this.getViewBox()
    const shown = grow(box, before, KEEP_IN_VIEW_MARGIN)
    const widthRatio = (scaleX * rectWidth(view)) / rectWidth(shown)
    const heightRatio = (scaleY * rectHeight(view)) / rectHeight(shown)
    const scale = this.getBoundScale(before * Math.min(widthRatio, heightRatio, maxScaleRatio))
    const target = rectCenter(grow(box, scale, margin))
    const { x, y } = rectCenter(view)
    return this.animateTransform([scale, 0, 0, scale, x - target.x, y - target.y])
  }

  /** By default the point comes to lie in the middle of the container. */
  goToPointAtScale(
    point: ScenePoint,
    scale: number,
    { origin = CENTRE, duration = 400, easing = easeOutCubic, ...options }: PointAtScaleOptions = BY_THE_USER,
  ): boolean {
    const { width, height } = this.getDimensions()
    const matrix: SceneMatrix = [
      scale,
      0,
      0,
      scale,
      width * origin.x - point.x * scale,
      height * origin.y - point.y * scale,
    ]
    return this.animateTransform(this.getBoundTransformation(matrix), { duration, easing }, options)
  }

  /** Flashes a frame over a part of the scene. */
  highlight({ box }: { readonly box: SceneRect }): void {
    this.#removeHighlight?.()
    const layer = this.layer.scene
    if (!layer) return
    this.#removeHighlight = flashHighlight(box, {
      layer,
      scale: this.getTargetScale(),
      onTransform: this.onTransform,
    })
  }

  /** The item that was gone to, until the view moves on; then the one nearest to the middle */
  getCurrentItem(): number {
    if (this.#currentItemTransformation && this.#currentItemTransformation === this.targetTransformation) {
      return this.#currentItem
    }
    const nearest = Math.max(0, this.itemViewportDistances.nearest)
    // What is passed on the way is forgotten again.
    return this.isAnimating ? nearest : this.setCurrentItem(nearest)
  }

  /** With `notify`, the listeners of moves hear when it is another one. */
  setCurrentItem(index: number, notify = false): number {
    UnexpectedError.assertSentry(Number.isInteger(index), 'Index must be a number')
    const hasChanged = index !== this.#currentItem
    this.#currentItem = index
    this.#currentItemTransformation = this.targetTransformation
    if (hasChanged && notify) this.transformListeners.trigger()
    return index
  }
}

const grow = (box: SceneRect, scale: number, margin: Sides): EdgeRect => {
  const { left, top, right, bottom } = scaleRectSides<string>(box, scale)
  return inflateRectSides({ left, top, right, bottom }, margin.top, margin.right, margin.bottom, margin.left)
}
