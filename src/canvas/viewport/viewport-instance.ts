import { type EdgeRect, rectCenter, rectWidth, type Sides } from '@/core/geometry/rectangles'
import { Listeners } from '@/core/messaging/listeners'
import { coveredByKeyboard } from '@/core/platform/screen-keyboard'
import { deepEqual } from '@/core/values/deep-equal'
import type { ViewerScene } from './scene'
import type { DocumentViewerInstance } from './viewer-interface'
import { BY_ITSELF } from './viewport-motion'
import { ViewportNavigation } from './viewport-navigation'

interface ViewportSetup {
  /** What covers the container, if that is known already */
  readonly padding?: Sides | undefined
  /** Whether to show the scene without waiting for that */
  readonly noPadding?: boolean | undefined
}

interface Layout {
  readonly scene: ViewerScene | undefined
  readonly view: EdgeRect
  readonly padding: Sides
  /** Whether there is a place to show the scene in */
  readonly isReady: boolean
}

/**
 * The view onto a document, as tools, panels and renderers know it: what is in view, how to go elsewhere, and how to
 * hear of every move.
 */
export class ViewportInstance extends ViewportNavigation {
  readonly viewer: DocumentViewerInstance
  readonly #noPadding: boolean
  #isPaddingDragged = false
  readonly #resizeListeners = new Listeners<[]>()
  readonly #sceneListeners = new Listeners<[]>()
  readonly #sceneTransformListeners = new Listeners<[]>()

  /** The free part of the container may have changed. */
  readonly onResize = this.#resizeListeners.add
  readonly onSceneChangeEvent = this.#sceneListeners.add
  /** A new scene is shown from its beginning. */
  readonly onSceneTransformEvent = this.#sceneTransformListeners.add

  constructor(viewer: DocumentViewerInstance, { padding, noPadding = false }: ViewportSetup = {}) {
    super()
    this.viewer = viewer
    viewer.viewport = this
    this.#noPadding = noPadding
    if (padding) this.keepPadding(padding)
  }

  /** False until the container was measured, and what covers it is known: until then no place is right. */
  get isReady(): boolean {
    return Number.isFinite(this.dimensions.width) && (this.#noPadding || this.padding !== undefined)
  }

  setScene(scene: ViewerScene | undefined): void {
    this.#changeLayout(() => {
      this.scene = scene
    })
  }

  /**
   * The pages glide to their new place, and go on to fit if they did; while a hand drags what covers them, they keep up
   * with it.
   */
  setPadding(padding: Sides, { isDragged = false } = {}): void {
    const { left, right } = this.getPadding()
    const hasOtherWidth = padding.left + padding.right !== left + right
    const fitAgain = this.isReady ? this.holdFit() : undefined
    this.#isPaddingDragged = isDragged
    this.#changeLayout(() => this.keepPadding(padding))
    if (hasOtherWidth) fitAgain?.({ duration: isDragged ? 0 : 200 })
  }

  /** Measures the container. */
  measure(): void {
    const box = this.getBoundingClientRect()
    const { width } = box
    const height = box.height - coveredByKeyboard(box)
    // A hidden viewport keeps its place for the time when it is shown again.
    if (width === 0 || height <= 0) return
    const hasOtherWidth = width !== this.dimensions.width
    const fitAgain = this.isReady ? this.holdFit() : undefined
    this.#changeLayout(() => {
      this.dimensions = { width, height }
    })
    // A keyboard on the screen takes height only, and pages shouldn't shrink for it.
    if (hasOtherWidth) fitAgain?.()
  }

  #changeLayout(change: () => void): void {
    const before = this.#layout()
    change()
    const after = this.#layout()
    const hasOtherScene = before.scene !== after.scene || before.isReady !== after.isReady
    const isFitted = hasOtherScene && this.#showScene(before, after)
    if (before.isReady === after.isReady && deepEqual(before.view, after.view)) return
    if (!isFitted && before.isReady && after.isReady) this.#followView(before, after)
    this.updateItemViewportDistances()
    this.#resizeListeners.trigger()
  }

  #layout(): Layout {
    const { scene, isReady } = this
    return { scene, isReady, padding: this.getPadding(), view: this.getViewBox() }
  }

  /** Returns whether the scene is shown from its beginning. */
  #showScene({ scene: before }: Layout, { scene, isReady }: Layout): boolean {
    const isOther = !before || !deepEqual(before.key, scene?.key)
    const isFitted = isReady && scene !== undefined && (isOther || !this.currentTransformation)
    if (isFitted) this.transform(this.getInitialTransformation(), BY_ITSELF)
    else if (before && scene) this.#keepPageInPlace(before, scene)
    this.updateItemViewportDistances()
    this.#sceneListeners.trigger()
    if (isFitted) this.#sceneTransformListeners.trigger()
    return isFitted
  }

  /** When pages were added, removed or turned, the page before the reader stays where it is. */
  #keepPageInPlace(before: ViewerScene, { items }: ViewerScene): void {
    if (!this.currentTransformation) return
    const old = before.items[this.getCurrentItem()]
    const index = items.findIndex(({ key }) => key === old?.key)
    const item = items[index]
    if (!old || !item) return void this.adjustTransformation()
    const scale = this.getTargetScale()
    this.shift((old.left - item.left) * scale, (old.top - item.top) * scale)
    this.setCurrentItem(index)
  }

  /**
   * A panel that opens pushes the pages aside, and gives the room back when it closes. What comes and goes above and below
   * them only covers: the reader goes on at the same line, and a stroke where it was begun.
   */
  #followView({ padding: before, view }: Layout, { padding: after, view: nextView }: Layout): void {
    if (deepEqual(before, after)) {
      // The edge of a window is in somebody's hand: pages that glide would lag behind it.
      this.translate(rectCenter(nextView).x - rectCenter(view).x, 0, BY_ITSELF)
      return
    }
    const isNarrow = (this.scene?.width ?? 0) * this.getTargetScale() <= rectWidth(nextView)
    const pushed = after.left - before.left + before.right - after.right
    // What still fits stays in the middle.
    const x = isNarrow ? rectCenter(nextView).x - rectCenter(view).x : pushed
    if (this.#isPaddingDragged) this.translate(x, 0, BY_ITSELF)
    else this.animateTranslate(x, 0, { duration: 400 }, BY_ITSELF)
  }
}
