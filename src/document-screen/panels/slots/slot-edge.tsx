import { useEffect, useRef } from 'react'
import { clamp } from '@/core/values/numbers'
import { cx } from '@/ui/style/class-names'
import { useCanvasGrid } from '../grid/canvas-layout'
import { axisOf } from '../grid/slot-sizes'
import { canvasPanelLayoutStore, type PanelSize, type SlotName } from '../panel-layout'
import { usePanelRegistry } from '../panel-registry'
import { setDraggedSize } from '../passing-sizes'
import { DragHandle } from './drag-handle'

const layout = canvasPanelLayoutStore

/** Until then, a click may still be the first half of a double click. */
const CLOSE_CLICK_DELAY = 250

/** Which way the pointer goes to make the panel larger */
const GROWTH = { left: 1, right: -1, bottom: -1 } as const satisfies Record<SlotName, number>

const EDGE = {
  left: 'inset-y-0 -right-0.5 w-1',
  right: 'inset-y-0 -left-0.5 w-1',
  bottom: 'inset-x-0 -top-0.5 h-1',
} as const satisfies Record<SlotName, string>

const FOLDED_EDGE = {
  left: 'inset-0',
  right: 'inset-0',
  bottom: 'inset-x-0 bottom-0 h-2.5',
} as const satisfies Record<SlotName, string>

interface SlotEdgeProps {
  readonly slot: SlotName
  readonly panelId: string
}

/**
 * The edge of an open panel, and all that is left of a folded one. Dragged, it sizes the panel, and unfolds it first if
 * need be. A click folds, closes or unfolds; two give the panel the size that it had at first.
 */
export function SlotEdge({ slot, panelId }: SlotEdgeProps) {
  const { slots, isMobile } = useCanvasGrid()
  const { min, max, pixelSize, pinned, collapsed } = slots[slot]
  const panel = usePanelRegistry()[panelId]
  const axis = axisOf(slot)
  const sizeAtStart = useRef(0)
  const size = useRef<PanelSize>({})
  const closing = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(closing.current), [])

  const unfold = () => void layout.collapseSlot({ slot, collapsed: false })
  const fold = () => {
    // On a phone, hardly anything would be seen of a folded one, and the button below the pages opens it as well.
    if (isMobile || (pinned && slot !== 'bottom')) layout.openPanel({ slot, panelId: null })
    else layout.collapseSlot({ slot, collapsed: true })
  }
  const sizeAfter = (start: number, moved: number): PanelSize => ({
    [axis]: clamp(start + GROWTH[slot] * moved, min, max),
  })
  return (
    <DragHandle
      data-slot-resize-handle
      label={collapsed ? `Open ${panel?.label}` : `Resize ${panel?.label}`}
      axis={axis === 'width' ? 'x' : 'y'}
      min={min}
      max={max}
      value={pixelSize}
      className={cx('absolute z-10', collapsed ? FOLDED_EDGE[slot] : EDGE[slot])}
      onDragStart={() => {
        sizeAtStart.current = pixelSize
        size.current = sizeAfter(pixelSize, 0)
        layout.setIsResizing(true)
        if (collapsed) unfold()
      }}
      onDragMove={(moved) => {
        size.current = sizeAfter(sizeAtStart.current, moved)
        setDraggedSize({ panelId, size: size.current })
      }}
      onDragEnd={() => {
        layout.setPanelSize({ panelId, size: size.current })
        setDraggedSize(undefined)
        layout.setIsResizing(false)
      }}
      onStep={(moved) => layout.setPanelSize({ panelId, size: sizeAfter(pixelSize, moved) })}
      onClick={() => {
        clearTimeout(closing.current)
        if (collapsed) unfold()
        else closing.current = setTimeout(fold, CLOSE_CLICK_DELAY)
      }}
      onDoubleClick={() => {
        clearTimeout(closing.current)
        if (panel) layout.setPanelSize({ panelId, size: panel.defaultSize })
      }}
    />
  )
}
