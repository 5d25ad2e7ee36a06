import { useLayoutEffect, useMemo, useRef } from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useSetState } from '@/core/hooks/state'
import type { LayerRecord } from '@/documents/store/layers'
import { DragAndDrop } from '@/ui/kit/drag/drag-and-drop'
import { useListWalk } from '@/ui/kit/list/use-list-walk'
import { VirtualizedList, type VirtualListHandle } from '@/ui/kit/list/virtualized-list'
import type { LayerGroups } from '../layer-model/layer-groups'
import { type LayerRow, layerRows } from '../layer-model/layer-rows'
import { type DropPlace, useLayerDrag } from './layer-drag'
import { type LayerRowHandlers, LayerRowView, ROW_HEIGHT } from './layer-row'

/** Pixels of the line between the layers that every document has and its own */
const LINE_HEIGHT = 9
const PADDING = 4
/** Milliseconds after which a layer isn't new any more: the user has just made it and wants to see it. */
const NEW_MS = 1000

/** Milliseconds that a finger holds a row before it takes it along */
const HOLD_MS = 400

interface LayerListProps {
  readonly groups: LayerGroups
  readonly activeLayerId: string
  readonly hiddenLayerIds: ReadonlySet<string>
  readonly highlighted: ReadonlySet<string>
  readonly isFocusMode: boolean
  readonly cannotWrite: boolean
  readonly canMove: (layer: LayerRecord) => boolean
  readonly onActivate: (layerId: string) => void
  readonly onToggleVisible: (layerId: string) => void
  readonly onOpenMenu: LayerRowHandlers['onOpenMenu']
  /** The pointer comes to a layer, and leaves them all. */
  readonly onEnter: LayerRowHandlers['onEnter']
  readonly onLeave: () => void
  readonly onMove: (layerId: string, place: DropPlace) => void
}

type ListHandlers = Pick<LayerListProps, 'onToggleVisible' | 'onActivate' | 'onOpenMenu' | 'onEnter'>

/** What the buttons of the rows do. They stay the same, so that only rows that have changed are drawn again. */
function useRowHandlers(
  { onToggleVisible, onActivate, onOpenMenu, onEnter }: ListHandlers,
  toggleExpanded: (layerId: string) => void,
  focusList: () => void,
): LayerRowHandlers {
  return {
    onToggleExpanded: useStableCallback(({ id }) => {
      focusList()
      toggleExpanded(id)
    }),
    onToggleVisible: useStableCallback(({ id }) => {
      focusList()
      onToggleVisible(id)
    }),
    onActivate: useStableCallback(({ id }) => {
      focusList()
      onActivate(id)
    }),
    onOpenMenu: useStableCallback((layer, at) => {
      focusList()
      onOpenMenu(layer, at)
    }),
    onEnter,
  }
}

/** The layers of a document as a tree. It is one stop for Tab; the arrows walk through it. */
export function LayerList(props: LayerListProps) {
  const { groups, activeLayerId, hiddenLayerIds, highlighted, isFocusMode, cannotWrite, canMove, onLeave } = props
  const list = useRef<VirtualListHandle<LayerRow>>(null)
  const [collapsed, setCollapsed] = useSetState<string>()
  const rows = useMemo(
    () => [...layerRows(groups.static, collapsed), ...layerRows(groups.public, collapsed)],
    [groups, collapsed],
  )
  const indexOf = (layerId: string) => rows.findIndex(({ layer }) => layer.id === layerId)
  /** The first of the document's own layers, below the line */
  const firstOwn = groups.static.length

  const parentOf = (index: number) => {
    const depth = rows[index]?.depth ?? 0
    return rows.findLastIndex((row, above) => above < index && row.depth < depth)
  }
  const openMenuAt = (index: number) => {
    const row = rows[index]
    const box = walk.boxOf(index)
    if (row && box) props.onOpenMenu(row.layer, { left: box.left + ROW_HEIGHT, top: box.bottom })
  }
  const walk = useListWalk({
    count: rows.length,
    start: () => Math.max(0, indexOf(activeLayerId)),
    reveal: (index) => list.current?.virtualizer.scrollToIndex(index),
    press(index) {
      if (rows[index] && !cannotWrite) props.onActivate(rows[index].layer.id)
    },
    // The buttons of a row hear theirs.
    click: null,
    onKey({ key, shiftKey }, index) {
      const row = rows[index]
      if (!row) return false
      const isOpen = row.hasChildren && row.isExpanded
      if (key === ' ') props.onToggleVisible(row.layer.id)
      else if (key === 'ContextMenu' || (key === 'F10' && shiftKey)) openMenuAt(index)
      else if (key === 'ArrowRight' && row.hasChildren) isOpen ? walk.go(index + 1) : setCollapsed.toggle(row.layer.id)
      else if (key === 'ArrowLeft' && isOpen) setCollapsed.toggle(row.layer.id)
      else if (key === 'ArrowLeft' && row.depth > 0) walk.go(parentOf(index))
      else return false
      return true
    },
  })

  /** The row may scroll away, and its buttons with it. */
  const focusList = () => list.current?.element?.focus({ preventScroll: true })
  const handlers = useRowHandlers(props, setCollapsed.toggle, focusList)

  const drag = useLayerDrag({
    rows,
    getVirtualizer: () => list.current?.virtualizer,
    onDrop: props.onMove,
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: only new rows can be new layers.
  useLayoutEffect(() => {
    const since = Date.now() - NEW_MS
    const made = groups.public.find(({ createdAt = 0 }) => createdAt > since)
    if (!made) return
    if (made.parentId && collapsed.has(made.parentId)) setCollapsed.toggle(made.parentId)
    else walk.go(indexOf(made.id))
  }, [rows])

  const height = rows.length * ROW_HEIGHT + (rows.length > firstOwn ? LINE_HEIGHT : 0) + 2 * PADDING
  const { press, ...grip } = drag.grip
  return (
    <DragAndDrop
      {...grip}
      lazyStart={HOLD_MS}
      className="min-h-0 shrink cursor-default select-none data-dragging:cursor-grabbing"
      style={{ height }}
      onPointerDown={(event) => {
        const row = event.button === 0 ? rows[walk.entryAt(event) ?? -1] : undefined
        press(row && canMove(row.layer) ? row.layer.id : undefined)
      }}
      onPointerLeave={onLeave}
    >
      <VirtualizedList
        _ref={list}
        items={rows}
        estimateSize={(index) => ROW_HEIGHT + (index === firstOwn ? LINE_HEIGHT : 0)}
        getItemKey={(index) => rows[index]?.layer.id ?? index}
        paddingStart={PADDING}
        paddingEnd={PADDING}
        scrollPaddingStart={PADDING}
        scrollPaddingEnd={PADDING}
        overscan={4}
        scrollerProps={{ ...walk.listProps, role: 'tree', 'aria-label': 'Layers' }}
      >
        {({ item: row, virtualItem: { index } }) => (
          <>
            {index === firstOwn && <div aria-hidden className="mt-1 mb-1 h-px bg-shade-100" />}
            <div className="px-2">
              <LayerRowView
                {...walk.entryProps(index)}
                row={row}
                isActive={!cannotWrite && row.layer.id === activeLayerId}
                isHidden={hiddenLayerIds.has(row.layer.id)}
                isHighlighted={highlighted.has(row.layer.id)}
                isFocusMode={isFocusMode}
                cannotWrite={cannotWrite}
                drop={drag.drop?.layerId === row.layer.id ? drag.drop.position : undefined}
                {...handlers}
              />
            </div>
          </>
        )}
      </VirtualizedList>
    </DragAndDrop>
  )
}
