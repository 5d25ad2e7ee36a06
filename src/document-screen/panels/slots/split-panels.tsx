import { useRef, useState } from 'react'
import type { DocumentKey } from '@/core/values/document-keys'
import { clamp } from '@/core/values/numbers'
import { cx } from '@/ui/style/class-names'
import { canvasPanelLayoutStore, type SlotName, type SlotSplit } from '../panel-layout'
import { SidePanel } from '../side-panel/side-panel'
import { DragHandle } from './drag-handle'

interface SplitPanelsProps {
  readonly slot: SlotName
  readonly split: SlotSplit
  readonly isAskedFor: (panelId: string) => boolean
  readonly documentKey: DocumentKey
}

/** Two panels in one slot, and the edge between them */
export function SplitPanels({ slot, split, isAskedFor, documentKey }: SplitPanelsProps) {
  const { panelIdA, panelIdB } = split
  const container = useRef<HTMLDivElement>(null)
  // Kept once the hand lets go: the store tells thousands of markups of every change.
  const [dragged, setDragged] = useState<number>()
  const ratio = dragged ?? split.ratio
  const isRow = slot === 'bottom'
  const ratioAfter = (moved: number) => {
    const { offsetWidth = 0, offsetHeight = 0 } = container.current ?? {}
    return clamp(split.ratio + moved / (isRow ? offsetWidth : offsetHeight), 0.2, 0.8)
  }
  const keep = (next: number) => canvasPanelLayoutStore.setSplitRatio({ slot, ratio: next })
  return (
    <div ref={container} className={cx('flex size-full min-h-0 min-w-0', !isRow && 'flex-col')}>
      <div className="min-h-0 min-w-0" style={{ flex: `${ratio} 1 0` }}>
        <SidePanel panelKey={panelIdA} isAskedFor={isAskedFor(panelIdA)} documentKey={documentKey} />
      </div>
      <DragHandle
        label="Move the edge between the panels"
        hasLine
        axis={isRow ? 'x' : 'y'}
        min={20}
        max={80}
        value={ratio * 100}
        className={cx('relative shrink-0', isRow ? 'w-2' : 'h-2')}
        onDragMove={(moved) => setDragged(ratioAfter(moved))}
        onDragEnd={() => {
          keep(ratio)
          setDragged(undefined)
        }}
        onStep={(moved) => keep(ratioAfter(moved))}
      />
      <div className="min-h-0 min-w-0" style={{ flex: `${1 - ratio} 1 0` }}>
        <SidePanel panelKey={panelIdB} isAskedFor={isAskedFor(panelIdB)} documentKey={documentKey} />
      </div>
    </div>
  )
}
