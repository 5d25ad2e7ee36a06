import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import type { PagePoint } from '@/core/geometry/points'
import type { EdgeRect } from '@/core/geometry/rectangles'
import type { PageRecord } from '@/documents/store/page-records'
import type { GoToTarget, SceneRect } from './scene'
import type { ViewportInstance } from './viewport-instance'
import type { TransformOptions, ViewportAnimation } from './viewport-motion'

/** What a document's viewer brings into view: markups, a box or point of a page, a part of the scene, or a whole page. */
export interface ViewerTarget extends Omit<GoToTarget, 'box' | 'point'> {
  /** Counted in the document; the current page by default. */
  readonly index?: number | undefined
  readonly page?: PageRecord | undefined
  readonly dimensions?: PageDimensions | undefined
  readonly annotation?: AnnotationRecord | undefined
  readonly annotations?: readonly AnnotationRecord[] | undefined
  readonly box?: EdgeRect<'page'> | undefined
  readonly point?: PagePoint | undefined
  readonly viewportBox?: SceneRect | undefined
  /** The room around a box is its larger extent divided by this. */
  readonly boxViewportRatio?: number | undefined
  readonly noHighlight?: boolean | undefined
  /** Stays where it is as long as any of the box can be seen. */
  readonly unlessSeen?: boolean | undefined
  readonly noBoxOffset?: boolean | undefined
  readonly layout?: string | undefined
  readonly fit?: string | undefined
}

/** How far `goNext` and `goPrev` go. */
export type PageStep = 'page' | 'row' | 'pageOrRowScaleDependent'

/**
 * Knows which page lies where in the scene. Page indices count the document's pages, scene indices those that are laid
 * out: outside continuous mode only a few are.
 */
export interface DocumentViewerInstance {
  /** Filled in by the viewport that shows the document. */
  viewport?: ViewportInstance | undefined
  go(target: number | ViewerTarget, animation?: ViewportAnimation, options?: TransformOptions): void
  canGoNext(): boolean
  canGoPrev(): boolean
  goNext(step?: PageStep): number
  goPrev(step?: PageStep): number
  getPages(): readonly string[]
  isPageInScene(pageIndex: number): boolean
  getCurrentPage(): number
  /** -1 for a page that is not laid out. */
  getPageSceneIndex(pageIndex: number): number
  getScenePageIndex(sceneIndex: number): number
  updateContinuousPage(): void
  /** What floats over the pages, so that menus keep clear of it. */
  registerFloatingControl(control: Element): () => void
  getFloatingControls(): readonly Element[]
}
