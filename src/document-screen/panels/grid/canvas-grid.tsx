import { type ComponentProps, type CSSProperties, useEffect, useLayoutEffect } from 'react'
import { useViewport } from '@/canvas/viewport/viewport-context'
import type { Sides } from '@/core/geometry/rectangles'
import { canvasPanelLayoutStore } from '../panel-layout'
import { PanelRegistryContext } from '../panel-registry'
import { getPassingSizes } from '../passing-sizes'
import type { PanelRegistry } from '../side-panel-table'
import { CanvasWidthProvider } from './canvas-breakpoint'
import { CanvasGridContext, type CanvasLayout, type Furniture, useCanvasLayout } from './canvas-layout'
import type { SlotSize } from './slot-sizes'

const EASING = '200ms ease-in-out'

function gridStyle(layout: CanvasLayout, isResizing: boolean): CSSProperties {
  const { headerHeight, sidebarWidth, toolbarHeight, utilityBarHeight, mobileFooterHeight, slots, bottomExpand } =
    layout
  const [lowerLeft, lowerRight] = [bottomExpand.left ? 'bottom' : 'left', bottomExpand.right ? 'bottom' : 'right']
  const transition = `inset ${EASING}`
  return {
    inset: `${headerHeight}px 0 ${mobileFooterHeight}px ${sidebarWidth}px`,
    gridTemplateColumns: `${slots.left.gridSize}px minmax(0, 1fr) ${slots.right.gridSize}px`,
    gridTemplateRows: `${toolbarHeight}px minmax(0, 1fr) ${utilityBarHeight}px ${slots.bottom.gridSize}px`,
    gridTemplateAreas: [
      '"left toolbar right"',
      '"left canvas right"',
      '"left utility right"',
      `"${lowerLeft} bottom ${lowerRight}"`,
    ].join(' '),
    // What follows a hand must not lag behind it.
    transition: isResizing
      ? transition
      : `${transition}, grid-template-columns ${EASING}, grid-template-rows ${EASING}`,
  }
}

interface CanvasGridProps extends ComponentProps<'div'> {
  readonly panelRegistry: PanelRegistry
  readonly isMobile: boolean
  readonly furniture: Furniture
}

/** Paper touches neither the bars nor the window. */
export const ROOM = 12

/** Pages are fitted and centred in what is left free. */
function useViewportPadding({ top, right, bottom, left }: Sides): void {
  const viewport = useViewport()
  useLayoutEffect(() => {
    const padding = { top: top + ROOM, right: right + ROOM, bottom: bottom + ROOM, left: left + ROOM }
    viewport?.setPadding(padding, { isDragged: getPassingSizes().dragged !== undefined })
  }, [viewport, top, right, bottom, left])
}

/** In pixels, beside a panel: with less, as on a phone, nothing is shown there. */
const LEAST_WIDTH = 320

/** Panels that aren't pinned lie over the pages. */
function useCoveredSides({ slots, isMobile, canvasWidth }: CanvasLayout): void {
  const viewport = useViewport()
  const coverOf = ({ pinned, collapsed, pixelSize }: SlotSize) => (pinned || collapsed ? 0 : pixelSize)
  const widthOf = (slot: SlotSize) => (isMobile && canvasWidth - slot.pixelSize < LEAST_WIDTH ? 0 : coverOf(slot))
  const [left, right, bottom] = [widthOf(slots.left), widthOf(slots.right), coverOf(slots.bottom)]
  useEffect(() => viewport?.setCovered({ left, right, bottom }), [viewport, left, right, bottom])
}

/**
 * Lies over the pages and gives everything around them its place:
 *
 *     ┌──────┬─────────┬───────┐
 *     │      │ toolbar │       │
 *     │      ├─────────┤       │
 *     │ left │ canvas  │ right │
 *     │      ├─────────┤       │
 *     │      │ utility │       │
 *     │      ├─────────┤       │
 *     │      │ bottom  │       │    The panel at the bottom can take these corners.
 *     └──────┴─────────┴───────┘
 */
export function CanvasGrid({ panelRegistry, isMobile, furniture, style, ...rest }: CanvasGridProps) {
  const layout = useCanvasLayout(panelRegistry, isMobile, furniture)
  useViewportPadding(layout.viewportPadding)
  useCoveredSides(layout)
  const isResizing = canvasPanelLayoutStore.useSelector((state) => state.isResizing)
  return (
    <PanelRegistryContext value={panelRegistry}>
      <CanvasGridContext value={layout}>
        <CanvasWidthProvider width={layout.canvasWidth}>
          <div
            data-canvas-grid
            className="pointer-events-none absolute isolate grid"
            style={{ ...gridStyle(layout, isResizing), ...style }}
            {...rest}
          />
        </CanvasWidthProvider>
      </CanvasGridContext>
    </PanelRegistryContext>
  )
}

interface AreaProps extends ComponentProps<'div'> {
  readonly name: 'toolbar' | 'canvas' | 'utility'
}

/** The pages lie below the canvas area: what stands in it takes the pointer itself. */
export function CanvasGridArea({ name, style, ...rest }: AreaProps) {
  return (
    <div
      data-canvas-grid-area={name}
      className={
        name === 'canvas'
          ? 'relative flex min-h-0 min-w-0 flex-col overflow-hidden'
          : 'pointer-events-auto relative min-h-0 min-w-0 overflow-hidden'
      }
      style={{ gridArea: name, ...style }}
      {...rest}
    />
  )
}
