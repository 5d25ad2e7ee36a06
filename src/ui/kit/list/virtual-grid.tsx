import {
  type ComponentProps,
  type ReactNode,
  type Ref,
  type RefCallback,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from 'react'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { createScrollPace, ScrollPace } from './scroll-pace'
import { VirtualizedList, type VirtualListHandle } from './virtualized-list'

/** How many entries have room beside each other in an element; all that have no width take a row each. */
export function useColumns(columnWidth: number | undefined, gap = 0): [ref: RefCallback<HTMLElement>, columns: number] {
  const [width, setWidth] = useState(0)
  const measure = useResizeObserverRef<HTMLElement>(([entry]) => setWidth(entry?.contentRect.width ?? 0))
  return [measure, columnWidth ? Math.max(1, Math.floor((width + gap) / (columnWidth + gap))) : 1]
}

export interface VirtualGridHandle {
  readonly reveal: (index: number) => void
}

interface VirtualGridProps<T> {
  readonly items: readonly T[]
  readonly getKey: (item: T) => string
  readonly columns: number
  /** Pixels */
  readonly rowHeight: number
  readonly gap?: number
  readonly _ref?: Ref<VirtualGridHandle>
  /** How far it is scrolled at first */
  readonly initialOffset?: number
  readonly scrollerProps?: Omit<ComponentProps<'div'>, 'ref'>
  readonly children: (item: T, index: number) => ReactNode
}

/** Entries of one size in rows, of which only those in view are drawn. They share the width. */
export function VirtualGrid<T>({
  items,
  getKey,
  columns,
  rowHeight,
  gap = 0,
  _ref,
  initialOffset,
  scrollerProps,
  children,
}: VirtualGridProps<T>) {
  const rowCount = Math.ceil(items.length / columns)
  const rows = useMemo(() => Array.from({ length: rowCount }, (_, row) => row), [rowCount])
  const list = useRef<VirtualListHandle<number>>(null)
  useImperativeHandle(_ref, () => ({
    reveal: (index) => list.current?.virtualizer.scrollToIndex(Math.floor(index / columns)),
  }))
  const [pace] = useState(createScrollPace)
  return (
    <ScrollPace value={pace}>
      <VirtualizedList
        items={rows}
        onChange={({ scrollOffset }) => pace.moveTo(scrollOffset ?? 0)}
        _ref={list}
        initialOffset={initialOffset}
        estimateSize={() => rowHeight + gap}
        layoutKey={rowHeight + gap}
        overscan={4}
        scrollerProps={scrollerProps}
      >
        {({ item: row }) => (
          <div
            className="grid h-full"
            style={{ gap, paddingBottom: gap, gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
          >
            {items.slice(row * columns, (row + 1) * columns).map((item, column) => (
              <div key={getKey(item)}>{children(item, row * columns + column)}</div>
            ))}
          </div>
        )}
      </VirtualizedList>
    </ScrollPace>
  )
}
