import type { SceneItem, ViewerScene } from './scene'
import type { DocumentViewerInstance } from './viewer-interface'

interface SampleScene {
  readonly pages?: number
  readonly width?: number
  readonly height?: number
  readonly key?: string
}

/** For tests and benchmarks: pages of one size below each other, 16 units apart. */
export function sampleScene({ pages = 10, width = 600, height = 800, key = 'sample' }: SampleScene = {}): ViewerScene {
  const items = Array.from({ length: pages }, (_, index): SceneItem => {
    const top = index * (height + 16)
    const box = { left: 0, top, right: width, bottom: top + height }
    return { ...box, key: `${index}`, rowBox: box }
  })
  return {
    items,
    width,
    height: pages * (height + 16) - 16,
    key,
    minScale: 1 / 4,
    fitMode: 'full',
    fit: { itemIndexes: [0] },
    margin: 16,
    columns: 1,
  }
}

/** A viewer that shows every item as a page. */
export function sampleViewer(pages = 10): DocumentViewerInstance {
  const viewer: DocumentViewerInstance = {
    go: (target) => {
      viewer.viewport?.goTo({ itemIndex: typeof target === 'number' ? target : target.index })
    },
    canGoNext: () => viewer.getCurrentPage() < pages - 1,
    canGoPrev: () => viewer.getCurrentPage() > 0,
    goNext: () => viewer.getCurrentPage(),
    goPrev: () => viewer.getCurrentPage(),
    getPages: () => Array.from({ length: pages }, (_, index) => `${index}`),
    isPageInScene: () => true,
    getCurrentPage: () => viewer.viewport?.getCurrentItem() ?? 0,
    getPageSceneIndex: (index) => index,
    getScenePageIndex: (index) => index,
    updateContinuousPage: () => {},
    registerFloatingControl: () => () => {},
    getFloatingControls: () => [],
  }
  return viewer
}
