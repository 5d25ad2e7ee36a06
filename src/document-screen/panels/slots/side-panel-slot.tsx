import { type CSSProperties, useEffect, useRef } from 'react'
import type { DocumentKey } from '@/core/values/document-keys'
import { useBackButtonHandler } from '@/ui/kit/back-button'
import { usePressBeside } from '@/ui/kit/press-beside'
import { ClassicTransition } from '@/ui/kit/transition/transition'
import { cx } from '@/ui/style/class-names'
import { FLOATING_GRID_GAP } from '../../chrome-metrics'
import { useFloatingCardInsets } from '../floating-card'
import { useCanvasGrid, useCoveredWidth } from '../grid/canvas-layout'
import { axisOf } from '../grid/slot-sizes'
import { canvasPanelLayoutStore, type SlotName } from '../panel-layout'
import { splitOf, usePanelRegistry } from '../panel-registry'
import { SidePanel } from '../side-panel/side-panel'
import { BottomExpandHandle } from './bottom-expand-handle'
import { SlotEdge } from './slot-edge'
import { SplitPanels } from './split-panels'

const ANCHOR = { left: 'inset-y-0 left-0', right: 'inset-y-0 right-0', bottom: 'inset-x-0 bottom-0' } as const
const LINE = { left: 'border-r', right: 'border-l', bottom: 'border-t' } as const
const ENTER = { left: 'slideRightQuick', right: 'slideLeftQuick', bottom: 'slideTopQuick' } as const

/** Over the pages: at the sides from the toolbar down to the end of the window, below between the bars */
const OVERLAY: Readonly<Record<SlotName, CSSProperties>> = {
  left: { gridColumn: 1, gridRow: '1 / -1' },
  right: { gridColumn: 3, gridRow: '1 / -1' },
  bottom: { gridArea: 'canvas' },
}

interface SlotProps {
  readonly name: SlotName
  readonly documentKey: DocumentKey
}

/** A place in the grid with the panel that stands there: beside the pages, over them, or as a card among them */
export function SidePanelSlot({ name, documentKey }: SlotProps) {
  const { slots, isMobile } = useCanvasGrid()
  const { panelId, pinned, collapsed, pixelSize } = slots[name]
  const panel = usePanelRegistry()[panelId ?? '']
  const split = canvasPanelLayoutStore.useSelector((state) => splitOf(state.slots[name]))
  const isOpen = panel !== undefined && !collapsed && !(isMobile && panel.hideOnMobile)
  const isCard = isOpen && !pinned && panel.floatsInsideCanvas === true
  const insets = useFloatingCardInsets(isCard, pixelSize)
  const box = useRef<HTMLDivElement>(null)
  const isOverlay = isOpen && !pinned && !isCard
  const close = () => canvasPanelLayoutStore.openPanel({ slot: name, panelId: null })
  usePressBeside(box, isOverlay ? close : undefined)
  useBackButtonHandler(isOverlay ? close : undefined)
  // What comes with the document stands there at once, and nobody has asked for it.
  const shown = useRef<readonly string[]>(undefined)
  useEffect(() => {
    shown.current = isOpen && panelId ? [panelId, split?.panelIdA ?? '', split?.panelIdB ?? ''] : []
  })
  const isAskedFor = (id: string) => shown.current?.includes(id) === false

  // On a phone, the bar below the pages has no room to move its parts aside.
  const overlay = isMobile && name !== 'bottom' ? { ...OVERLAY[name], gridRow: '1 / 3' } : OVERLAY[name]
  // The list at the bottom would hide the end of what lies at the left.
  const beside = useCoveredWidth()
  const marginLeft = name === 'bottom' && !isMobile ? beside : 0
  const dockedPlace = pinned || collapsed ? { gridArea: name } : { ...overlay, marginLeft }
  const cardPlace = {
    top: FLOATING_GRID_GAP + insets.top,
    right: FLOATING_GRID_GAP + insets.right,
    bottom: FLOATING_GRID_GAP + insets.bottom,
  }
  return (
    <div
      data-slot-grid-item={name}
      className={cx('relative min-h-0 min-w-0', pinned ? 'z-0' : 'z-10')}
      style={isCard ? { gridArea: 'canvas' } : dockedPlace}
    >
      {isOpen && panelId && (
        <ClassicTransition
          name={isCard ? 'slideFadeLeftSmoothQuick' : ENTER[name]}
          noEnter={shown.current === undefined}
        >
          <div
            ref={box}
            data-panel-container={name}
            data-floating-card={isCard ? name : undefined}
            className={cx(
              'pointer-events-auto absolute overflow-hidden border-shade-200 bg-back-100 text-fore-100',
              isCard ? 'rounded-lg border shadow-md' : [ANCHOR[name], LINE[name]],
              isOverlay && 'shadow-lg',
            )}
            style={{ [axisOf(name)]: pixelSize, ...(isCard && cardPlace) }}
          >
            {split ? (
              <SplitPanels slot={name} split={split} isAskedFor={isAskedFor} documentKey={documentKey} />
            ) : (
              <SidePanel panelKey={panelId} isAskedFor={isAskedFor(panelId)} documentKey={documentKey} />
            )}
          </div>
        </ClassicTransition>
      )}
      {panelId && (isOpen || collapsed) && (
        <div
          className={cx('absolute', !isCard && ANCHOR[name], collapsed && 'bg-back-100')}
          style={{ [axisOf(name)]: collapsed ? '100%' : pixelSize, ...(isCard && cardPlace) }}
        >
          <SlotEdge slot={name} panelId={panelId} />
          {name === 'bottom' && pinned && !collapsed && (
            <>
              <BottomExpandHandle side="left" />
              <BottomExpandHandle side="right" />
            </>
          )}
        </div>
      )}
    </div>
  )
}
