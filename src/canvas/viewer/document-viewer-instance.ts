import type { PageDimensions } from '@/annotations/page-dimensions'
import { UnexpectedError } from '@/core/errors'
import { composeMatrices, type Matrix2D, transformPoint, translationMatrix } from '@/core/geometry/matrices'
import { inflateRect, rectContainsRect, rectHeight, rectWidth, transformRect } from '@/core/geometry/rectangles'
import { getState } from '@/core/store/access'
import { clamp } from '@/core/values/numbers'
import { getPageById } from '@/documents/store/pages-slice'
import { announce } from '@/ui/toasts/announce'
import { annotationsBoundingBox } from '../renderers/annotation-bounds'
import type { SceneRect, ViewerScene } from '../viewport/scene'
import type { DocumentViewerInstance, PageStep, ViewerTarget } from '../viewport/viewer-interface'
import type { ViewportInstance } from '../viewport/viewport-instance'
import { layoutPageIndex } from './layouts'

/** What the viewer's component knows, as of its last render */
export interface ViewerState {
  readonly allPages: readonly string[]
  readonly scene: ViewerScene
  readonly layout: string
  readonly fit: string
  readonly isContinuousMode: boolean
  /** Outside of continuous mode: one of the pages that are shown together */
  readonly nonContinuousPage: number
  readonly setNonContinuousPage: (index: number) => void
}

/** How the fit that users choose is called in the viewport */
const fitModeFor = (fit: string): string => (fit === 'page' ? 'full' : fit)

/** What a screen reader calls a page; the index counts from 0. */
export const pageName = (index: number, count: number): string => `Page ${index + 1} of ${count}`

/** Pages that are shown one by one can be of different sizes: as one fits the view, so does the next. */
export const isFittedAnew = (viewer: DocumentViewerInstance, index: number): boolean =>
  !viewer.isPageInScene(index) && Boolean(viewer.viewport?.isFitted)

/** Room around what was gone to, in relation to its larger extent */
function withRoom(area: SceneRect, viewport: ViewportInstance, ratio: number): SceneRect {
  const { width, height } = viewport.getContentDimensions()
  const isWide = rectWidth(area) / rectHeight(area) > width / height
  return inflateRect(area, (isWide ? rectWidth(area) : rectHeight(area)) / ratio)
}

export function createDocumentViewer(latest: { readonly current: ViewerState }): DocumentViewerInstance {
  const floatingControls = new Set<Element>()

  function getViewport(caller: string): ViewportInstance {
    const { viewport } = viewer
    if (!viewport) throw new UnexpectedError(`Viewport is not defined in ${caller}()`)
    return viewport
  }

  const findItem = (sceneIndex: number) => latest.current.scene.items[sceneIndex]

  function pageToScene(index: number, given: PageDimensions | undefined): Matrix2D<'page', 'scene'> {
    const dimensions = given ?? getPageById(latest.current.allPages[index] ?? '')(getState())?.dimensions
    if (!dimensions) throw new UnexpectedError('Dimensions are not defined').withData({ index })
    const { left = 0, top = 0 } = findItem(viewer.getPageSceneIndex(index)) ?? {}
    return composeMatrices<'page', 'scene'>(dimensions.matrix, translationMatrix(left, top))
  }

  /** Outside of continuous mode, the page's spread may have to be shown first. */
  function showSpread(index: number, run: (isNewSpread: boolean) => void): void {
    if (viewer.isPageInScene(index)) {
      run(false)
      return
    }
    const stop = getViewport('go').onSceneChangeEvent(() => {
      if (!viewer.isPageInScene(index)) return
      stop()
      // The viewport itself takes the new scene in first.
      queueMicrotask(() => run(true))
    })
    latest.current.setNonContinuousPage(index)
  }

  /** By rows as long as a whole row is in view; who reads a part of a page goes on with the next page. */
  function resolveStep(step: PageStep): PageStep {
    if (step !== 'pageOrRowScaleDependent') return step
    const { viewport } = viewer
    const { rowBox } = findItem(viewport?.getCurrentItem() ?? -1) ?? {}
    const isRowInView = rowBox && viewport && rectContainsRect(inflateRect(viewport.getVisibleArea(), 1), rowBox)
    return isRowInView ? 'row' : 'page'
  }

  function goBy(direction: 1 | -1, wantedStep: PageStep): number {
    const step = resolveStep(wantedStep)
    const { allPages, scene } = latest.current
    const current = viewer.getCurrentPage()
    const start = step === 'page' ? current : layoutPageIndex(current, latest.current)
    const distance = step === 'row' ? scene.columns : 1
    const index = clamp(start + direction * distance, 0, Math.max(0, allPages.length - 1))
    viewer.go(
      isFittedAnew(viewer, index) ? index : { index, fitTo: step === 'row' ? 'row' : 'page', preserveScale: true },
    )
    return index
  }

  const viewer: DocumentViewerInstance = {
    go(target, animation, options) {
      const viewport = getViewport('go')
      const { allPages, fit } = latest.current
      if (allPages.length === 0) return
      const place: ViewerTarget = typeof target === 'number' ? { index: target } : target
      const { annotation, annotations, dimensions, box, point, viewportBox } = place
      const index = clamp(place.index ?? place.page?.index ?? viewer.getCurrentPage(), 0, allPages.length - 1)
      const marked = box ?? annotationsBoundingBox(annotation ? [annotation] : (annotations ?? []))
      const isByItself = options?.breakFollowing === false
      if (!isByItself && index !== viewer.getCurrentPage()) announce(pageName(index, allPages.length))

      showSpread(index, (isNewSpread) => {
        // Another spread doesn't lie beside the last one: there is no way that could be shown.
        const motion = isNewSpread ? { ...animation, duration: 0 } : animation
        const common = { fitTo: 'row', ...place, box: undefined, point: undefined } as const
        if (marked) {
          const area = transformRect(marked, pageToScene(index, dimensions))
          if (place.unlessSeen && viewport.getVisibleBox(inflateRect(area, 1))) return
          const around = place.noBoxOffset ? area : withRoom(area, viewport, place.boxViewportRatio ?? 2)
          viewport.goTo({ ...common, box: around }, motion, options)
          if (!place.noHighlight) viewport.highlight({ box: area })
        } else if (point) {
          viewport.goTo({ ...common, point: transformPoint(point, pageToScene(index, dimensions)) }, motion, options)
        } else if (viewportBox) {
          viewport.goTo({ ...common, box: viewportBox }, motion, options)
        } else {
          const fitMode = place.fitMode ?? fitModeFor(place.fit ?? fit)
          viewport.goTo({ ...common, fitMode, itemIndex: viewer.getPageSceneIndex(index) }, motion, options)
        }
      })
    },

    canGoNext: () => viewer.getCurrentPage() < latest.current.allPages.length - 1,
    canGoPrev: () => viewer.getCurrentPage() > 0,
    goNext: (step = 'pageOrRowScaleDependent') => goBy(1, step),
    goPrev: (step = 'pageOrRowScaleDependent') => goBy(-1, step),

    getPages: () => latest.current.allPages,
    isPageInScene: (pageIndex) => viewer.getPageSceneIndex(pageIndex) >= 0,
    getCurrentPage: () => viewer.getScenePageIndex(getViewport('getCurrentPage').getCurrentItem()),

    // Where all pages are laid out, both count alike: nobody has to search, however long the document is.
    getPageSceneIndex(pageIndex) {
      const { allPages, scene } = latest.current
      const key = allPages[pageIndex]
      if (key === undefined) return -1
      return findItem(pageIndex)?.key === key ? pageIndex : scene.items.findIndex((item) => item.key === key)
    },
    getScenePageIndex(sceneIndex) {
      const { allPages } = latest.current
      const key = findItem(sceneIndex)?.key
      if (key === undefined) return sceneIndex
      return allPages[sceneIndex] === key ? sceneIndex : allPages.indexOf(key)
    },
    updateContinuousPage: () => latest.current.setNonContinuousPage(viewer.getCurrentPage()),

    registerFloatingControl(control) {
      floatingControls.add(control)
      return () => {
        floatingControls.delete(control)
      }
    },
    getFloatingControls: () => [...floatingControls],
  }
  return viewer
}
