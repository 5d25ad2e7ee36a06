import { IDENTITY_MATRIX, invertMatrix, matrixTranslation } from '@/core/geometry/matrices'
import type { ViewPoint } from '@/core/geometry/points'
import {
  addRectSides,
  type EdgeRect,
  inflateRectByInsetsMut,
  intersectRects,
  makeRect,
  rectCenter,
  rectHeight,
  rectWidth,
  type Sides,
  scaleRectSides,
  transformRect,
  ZERO_INSETS,
} from '@/core/geometry/rectangles'
import { clamp } from '@/core/values/numbers'
import type { SceneItem, SceneMatrix, SceneRect, ViewerScene } from './scene'

export const MAX_VIEWPORT_SCALE = 99.99

/** Pixels around what must stay in view */
export const KEEP_IN_VIEW_MARGIN: Sides = { top: 16, right: 16, bottom: 16, left: 16 }

export interface Size {
  readonly width: number
  readonly height: number
}

export interface ScaleBounds {
  readonly min: number
  readonly max: number
}

/** The smallest and the largest translation along each axis: left to right, top to bottom. */
export type TranslationBounds = Sides

/**
 * What screens covered of the viewport that was measured last. The next document starts with it, so that it doesn't
 * have to move once its own panels are measured.
 */
let latestPadding = ZERO_INSETS

/** Where the scene is in the viewport's container, and where it may go. */
export class ViewportSpace {
  scene: ViewerScene | undefined
  /** Hears all input. */
  container: HTMLElement | undefined
  /** What is on the screen; absent until something was shown. */
  currentTransformation: SceneMatrix | undefined
  /** Where the running animation will end, else the same as the current one. */
  targetTransformation: SceneMatrix | undefined
  /** Pixels that the scene may be moved beyond its ends */
  translationPadding = 100
  maxScale = MAX_VIEWPORT_SCALE
  /** How much of the padding covers nothing, in pixels: paper can be seen there, too. */
  room = 0
  /** What lies over the view for a while, in pixels: the scene can be moved out from behind it. */
  covered: Sides = ZERO_INSETS
  protected dimensions: Size = { width: Number.NaN, height: Number.NaN }
  protected padding: Sides | undefined
  readonly #keepsInView = new Set<{ readonly getBox: () => SceneRect; readonly roomBelow: number }>()

  readonly setRef = (container: HTMLElement | null): void => {
    this.container = container ?? undefined
  }

  getScene() {
    return this.scene
  }

  getContainer() {
    return this.container
  }

  getBoundingClientRect(): DOMRect {
    return this.container?.getBoundingClientRect() ?? new DOMRect()
  }

  /** Not numbers until the container was measured */
  getDimensions(): Size {
    return this.dimensions
  }

  /** The sides of the container that other parts of the screen cover, in pixels */
  getPadding(): Sides {
    return this.padding ?? latestPadding
  }

  protected keepPadding({ top, right, bottom, left }: Sides) {
    this.padding = { top, right, bottom, left }
    latestPadding = this.padding
  }

  /** The part of the container that nothing covers: there the scene is meant to be seen. */
  getViewBox(): EdgeRect<'view'> {
    const { top, right, bottom, left } = this.getPadding()
    // Panels can be wider than a narrow window.
    const { width, height } = this.dimensions
    return { left, top, right: Math.max(left + 1, width - right), bottom: Math.max(top + 1, height - bottom) }
  }

  getContentDimensions(): Size {
    const box = this.getViewBox()
    return { width: rectWidth(box), height: rectHeight(box) }
  }

  /** The middle of what is seen, about which buttons and keys zoom */
  center(): ViewPoint {
    return rectCenter(this.getViewBox())
  }

  /** The part of the scene in view, now or when it lies elsewhere */
  getVisibleArea(matrix = this.getTransformation()): SceneRect {
    return transformRect(this.getViewBox(), invertMatrix(matrix))
  }

  getTransformation(): SceneMatrix {
    return this.currentTransformation ?? IDENTITY_MATRIX
  }

  getTargetTransformation(): SceneMatrix {
    return this.targetTransformation ?? this.getTransformation()
  }

  getScale(): number {
    return this.getTransformation()[0]
  }

  getTargetScale(): number {
    return this.getTargetTransformation()[0]
  }

  getTranslation() {
    return matrixTranslation(this.getTransformation())
  }

  getTargetTranslation() {
    return matrixTranslation(this.getTargetTransformation())
  }

  getSceneItemLayout(index: number): SceneItem | undefined {
    return this.scene?.items[index]
  }

  /** In pixels of the container */
  getSceneItemAbsoluteLayout(index: number): EdgeRect<'view'> | undefined {
    const item = this.getSceneItemLayout(index)
    return item && transformRect(item, this.getTransformation())
  }

  getVisibleBox(box: SceneRect | null | undefined): SceneRect | null {
    return (box && intersectRects(box, this.getVisibleArea())) ?? null
  }

  /** The offsets are added to the item's sides first. */
  getSceneItemVisibleBox(index: number, offsets: Sides = ZERO_INSETS): SceneRect | null {
    const item = this.getSceneItemLayout(index)
    return this.getVisibleBox(item && addRectSides<'scene'>(item, offsets))
  }

  /**
   * Moves and zooms stay within what keeps the boxes of all these functions in view, and so many pixels below them.
   * Returns what lets go again.
   */
  keepInView(getBox: () => SceneRect, roomBelow = 0): () => void {
    const kept = { getBox, roomBelow }
    this.#keepsInView.add(kept)
    return () => this.#keepsInView.delete(kept)
  }

  /** Around all that must stay in view, in pixels from the scene's origin; infinite and inside out without any. */
  getKeepInViewBox(scale = 1, margin = KEEP_IN_VIEW_MARGIN): EdgeRect {
    const { POSITIVE_INFINITY, NEGATIVE_INFINITY } = Number
    const around = makeRect(POSITIVE_INFINITY, POSITIVE_INFINITY, NEGATIVE_INFINITY, NEGATIVE_INFINITY)
    for (const { getBox, roomBelow } of this.#keepsInView) {
      const box = scaleRectSides(getBox(), scale)
      around.left = Math.min(around.left, box.left)
      around.top = Math.min(around.top, box.top)
      around.right = Math.max(around.right, box.right)
      around.bottom = Math.max(around.bottom, box.bottom + roomBelow)
    }
    return inflateRectByInsetsMut(around, margin)
  }

  getScaleBounds(margin = KEEP_IN_VIEW_MARGIN): ScaleBounds {
    const { width, height } = this.getContentDimensions()
    const { minScale = 0, horizontalLayout, width: sceneWidth = 0, height: sceneHeight = 0 } = this.scene ?? {}
    const fit = horizontalLayout ? height / sceneHeight : width / sceneWidth
    const min = Number.isFinite(fit) ? minScale * fit : 0
    const kept = this.getKeepInViewBox(this.maxScale, margin)
    if (kept.left > kept.right) return { min, max: this.maxScale }
    // At the largest scale, what must stay in view still fits.
    const excess = Math.max(rectWidth(kept) / width, rectHeight(kept) / height, 1)
    return { min, max: Math.max(min, this.maxScale / excess) }
  }

  getBoundScale(scale: number, margin?: Sides): number {
    const { min, max } = this.getScaleBounds(margin)
    return clamp(scale, min, max)
  }

  /** The factor as far as the target may still be zoomed */
  getBoundScaleBy(factor: number): number {
    const target = this.getTargetScale()
    return this.getBoundScale(target * factor) / target
  }

  /** 0 at the smallest, 1 at the largest zoom */
  getScaleRatio(): number {
    const { min, max } = this.getScaleBounds()
    return (this.getScale() - min) / (max - min || 1)
  }

  getTranslationBounds(scale = this.getTargetScale(), margin?: Sides): TranslationBounds {
    return this.getTranslationBoxBounds(this.getKeepInViewBox(scale, margin), scale)
  }

  /** Of all places of the scene at this scale that show the box, which is given in pixels from the scene's origin */
  getTranslationBoxBounds(kept: EdgeRect, scale: number, padding = this.translationPadding): TranslationBounds {
    const view = this.getViewBox()
    const { width, height } = this.getContentDimensions()
    const { width: sceneWidth, height: sceneHeight = 0 } = this.scene ?? {}
    if (!sceneWidth) return { top: -height, bottom: height, left: -width, right: width }
    const x = axisBounds(view.left, view.right, sceneWidth * scale, padding)
    const y = axisBounds(view.top, view.bottom, sceneHeight * scale, padding)
    return {
      left: Math.max(x.min - this.covered.right, view.left - kept.left),
      right: Math.min(x.max + this.covered.left, view.right - kept.right),
      top: Math.max(y.min - this.covered.bottom, view.top - kept.top),
      bottom: Math.min(y.max + this.covered.top, view.bottom - kept.bottom),
    }
  }

  getBoundTransformation(matrix: SceneMatrix, bounds?: TranslationBounds): SceneMatrix {
    const scale = this.getBoundScale(matrix[0])
    const { left, right, top, bottom } = bounds ?? this.getTranslationBounds(scale)
    return [scale, 0, 0, scale, clamp(matrix[4], left, right), clamp(matrix[5], top, bottom)]
  }
}

/** The scene may be moved until its end is the padding away from the view's, but never away from the middle for that. */
function axisBounds(start: number, end: number, length: number, padding: number) {
  const centred = (start + end - length) / 2
  return { min: Math.min(end - padding - length, centred), max: Math.max(start + padding, centred) }
}
