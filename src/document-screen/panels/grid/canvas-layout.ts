import { createContext, useContext, useMemo } from 'react'
import { UnexpectedError } from '@/core/errors'
import type { Sides } from '@/core/geometry/rectangles'
import { useWindowHeight, useWindowWidth } from '@/core/platform/screen-breakpoints'
import { canvasPanelLayoutStore, type PanelLayoutState, type SlotName } from '../panel-layout'
import { usePassingSizes } from '../passing-sizes'
import type { PanelRegistry } from '../side-panel-table'
import { computeSlotSize, type SlotSize } from './slot-sizes'

/** What stands around the pages whatever panels are open, in pixels. Nothing has no size. */
export interface Furniture {
  readonly headerHeight: number
  readonly sidebarWidth: number
  readonly toolbarHeight: number
  readonly utilityBarHeight: number
  readonly bannerHeight: number
  readonly rightDockInset: number
  readonly mobileFooterHeight: number
}

export interface CanvasLayout extends Furniture {
  readonly isMobile: boolean
  readonly slots: Readonly<Record<SlotName, SlotSize>>
  readonly bottomExpand: PanelLayoutState['bottomExpand']
  /** What is left for the pages */
  readonly canvasWidth: number
  readonly canvasHeight: number
  /** What covers the pages on each side of the window */
  readonly viewportPadding: Sides
}

interface LayoutInput {
  readonly registry: PanelRegistry
  readonly panelLayout: Pick<PanelLayoutState, 'slots' | 'panelSizes' | 'bottomExpand'>
  readonly headerWidths: Readonly<Record<string, number>>
  readonly isMobile: boolean
  readonly furniture: Furniture
  readonly windowSize: { readonly width: number; readonly height: number }
}

export function computeCanvasLayout({ furniture, windowSize, ...input }: LayoutInput): CanvasLayout {
  const { headerHeight, sidebarWidth, toolbarHeight, utilityBarHeight, mobileFooterHeight } = furniture
  const { isMobile, panelLayout } = input
  const width = windowSize.width - sidebarWidth
  const height = windowSize.height - headerHeight - toolbarHeight - utilityBarHeight
  const left = computeSlotSize('left', width, input)
  const right = computeSlotSize('right', width, input)
  const bottom = computeSlotSize('bottom', height, input)
  return {
    ...furniture,
    isMobile,
    slots: { left, right, bottom },
    bottomExpand: panelLayout.bottomExpand,
    canvasWidth: width - left.gridSize - right.gridSize,
    canvasHeight: height - bottom.gridSize - mobileFooterHeight,
    viewportPadding: {
      top: headerHeight + toolbarHeight + furniture.bannerHeight,
      left: sidebarWidth + left.gridSize,
      right: isMobile ? 0 : right.gridSize + furniture.rightDockInset,
      bottom: utilityBarHeight + (isMobile ? mobileFooterHeight : bottom.gridSize),
    },
  }
}

/** Follows the window, the panels, and the hand that drags an edge. */
export function useCanvasLayout(registry: PanelRegistry, isMobile: boolean, furniture: Furniture): CanvasLayout {
  const { slots, panelSizes, bottomExpand } = canvasPanelLayoutStore.useSelector((state) => state)
  const { headerWidths, dragged } = usePassingSizes()
  const width = useWindowWidth()
  const height = useWindowHeight()
  const key = JSON.stringify(furniture)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same sizes come in a new object each time.
  return useMemo(() => {
    const size = dragged && { ...panelSizes[dragged.panelId], ...dragged.size }
    const sizes = dragged && size ? { ...panelSizes, [dragged.panelId]: size } : panelSizes
    const panelLayout = { slots, panelSizes: sizes, bottomExpand }
    return computeCanvasLayout({
      registry,
      panelLayout,
      headerWidths,
      isMobile,
      furniture,
      windowSize: { width, height },
    })
  }, [registry, slots, panelSizes, bottomExpand, headerWidths, dragged, isMobile, key, width, height])
}

/** What the grid around the pages knows of its sizes */
export const CanvasGridContext = createContext<CanvasLayout | null>(null)

export function useCanvasGrid(): CanvasLayout {
  const layout = useContext(CanvasGridContext)
  if (!layout) throw new UnexpectedError('useCanvasGrid must be used within a <CanvasGrid> tree')
  return layout
}

/** How much of the pages is under a panel that lies over them from this side */
function useCovered(slot: 'left' | 'bottom'): number {
  const size = useContext(CanvasGridContext)?.slots[slot]
  return size?.panelId && !size.pinned && !size.collapsed ? size.pixelSize : 0
}
export const useCoveredWidth = () => useCovered('left')
export const useCoveredHeight = () => useCovered('bottom')
