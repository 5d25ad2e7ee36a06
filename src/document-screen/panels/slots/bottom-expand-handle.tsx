/*
 * Lets the user stretch the bottom panel under a pinned side panel, or draw it back. The handle
 * knows two states, so pointer moves, arrow keys and double clicks all come down to one boolean
 * per side in the layout store.
 */
import { useRef } from 'react'
import { cx } from '@/ui/style/class-names'
import { useCanvasGrid } from '../grid/canvas-layout'
import { canvasPanelLayoutStore } from '../panel-layout'
import { DragHandle } from './drag-handle'

/** From here on, a drag takes or leaves the corner. */
const BOTTOM_EXPAND_SNAP = 24

const { setBottomExpand, setIsResizing } = canvasPanelLayoutStore

/** The end of the panel at the bottom: pulled outwards, it runs on below the panel at that side. */
export function BottomExpandHandle({ side }: { readonly side: 'left' | 'right' }) {
  const { bottomExpand, slots } = useCanvasGrid()
  const isExpanded = bottomExpand[side]
  // Holds the state from before the drag, because `isExpanded` changes while the drag goes on.
  const wasExpanded = useRef(isExpanded)
  const expand = (expanded: boolean) => {
    // A drag reports many moves on the same side of the threshold, and those write nothing.
    if (expanded !== isExpanded) setBottomExpand({ side, expanded })
  }
  // Makes outwards positive on both sides: at the left, a move of -30 becomes 30 and expands; at
  // the right, it stays -30 and draws back.
  const outwards = (moved: number) => (side === 'left' ? -moved : moved)
  if (!slots[side].pinned || !slots[side].panelId) return null
  return (
    <DragHandle
      data-slot-resize-handle
      label="Move the end of the lower panel"
      axis="x"
      min={0}
      max={slots[side].pixelSize}
      value={isExpanded ? slots[side].pixelSize : 0}
      className={cx('absolute inset-y-0 z-20 w-2', side === 'left' ? 'left-0' : 'right-0')}
      onDragStart={() => {
        // A pointer that returns to within 24 pixels brings this state back.
        wasExpanded.current = isExpanded
        setIsResizing(true)
      }}
      onDragMove={(moved) => expand(Math.abs(moved) > BOTTOM_EXPAND_SNAP ? outwards(moved) > 0 : wasExpanded.current)}
      onDragEnd={() => setIsResizing(false)}
      onStep={(moved) => expand(outwards(moved) > 0)}
      onDoubleClick={() => expand(!isExpanded)}
    />
  )
}
