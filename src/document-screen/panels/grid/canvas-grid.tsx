import type { ComponentProps, CSSProperties } from 'react'
import { canvasPanelLayoutStore } from '../panel-layout'
import { PanelRegistryContext } from '../panel-registry'
import type { PanelRegistry } from '../side-panel-table'
import { CanvasGridContext, type CanvasLayout } from './canvas-layout'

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
  readonly layout: CanvasLayout
  readonly panelRegistry: PanelRegistry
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
export function CanvasGrid({ layout, panelRegistry, style, ...rest }: CanvasGridProps) {
  const isResizing = canvasPanelLayoutStore.useSelector((state) => state.isResizing)
  return (
    <PanelRegistryContext value={panelRegistry}>
      <CanvasGridContext value={layout}>
        <div
          data-canvas-grid
          className="pointer-events-none absolute isolate grid"
          style={{ ...gridStyle(layout, isResizing), ...style }}
          {...rest}
        />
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
