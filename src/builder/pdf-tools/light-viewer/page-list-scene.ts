import type { SceneItem, ViewerScene } from '@/canvas/viewport/scene'
import type { DocumentViewerInstance } from '@/canvas/viewport/viewer-interface'

export interface PageBox {
  readonly width: number
  readonly height: number
}

const PAGE_GAP = 16

/** All pages below each other in the middle */
export function buildPageListScene(pages: readonly PageBox[], key: unknown): ViewerScene {
  const width = Math.max(0, ...pages.map((page) => page.width))
  let top = 0
  const items = pages.map((page, index): SceneItem => {
    const left = (width - page.width) / 2
    const bottom = top + page.height
    const item = { top, left, right: left + page.width, bottom, rowBox: { top, left: 0, right: width, bottom } }
    top = bottom + PAGE_GAP
    return { ...item, key: `${index}` }
  })
  return {
    ...{ items, key, width, height: items.at(-1)?.bottom ?? 0 },
    ...{ layout: 'single', columns: 1, margin: PAGE_GAP, minScale: 1 / 4 },
    ...{ fitMode: 'full', fit: { itemIndexes: [0] } },
    paddingScreenSpacePixels: { top: PAGE_GAP, right: PAGE_GAP, bottom: PAGE_GAP, left: PAGE_GAP },
  }
}

/** Leads a viewport through a plain list of pages. */
export function createPageListViewer(pageCount: number): DocumentViewerInstance {
  const controls = new Set<Element>()
  const step = (by: number) => {
    const page = viewer.getCurrentPage() + by
    if (page >= 0 && page < pageCount) viewer.go(page)
    return viewer.getCurrentPage()
  }
  const viewer: DocumentViewerInstance = {
    go(target) {
      const itemIndex = typeof target === 'number' ? target : (target.index ?? 0)
      viewer.viewport?.goTo({ itemIndex, fitMode: 'full' })
    },
    canGoNext: () => viewer.getCurrentPage() < pageCount - 1,
    canGoPrev: () => viewer.getCurrentPage() > 0,
    goNext: () => step(1),
    goPrev: () => step(-1),
    getPages: () => Array.from({ length: pageCount }, (_, index) => `${index}`),
    isPageInScene: () => true,
    getCurrentPage: () => viewer.viewport?.getCurrentItem() ?? 0,
    getPageSceneIndex: (index) => index,
    getScenePageIndex: (index) => index,
    updateContinuousPage: () => undefined,
    registerFloatingControl(control) {
      controls.add(control)
      return () => void controls.delete(control)
    },
    getFloatingControls: () => [...controls],
  }
  return viewer
}
