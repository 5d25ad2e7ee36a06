import { useVirtualizer } from '@tanstack/react-virtual'
import { Children, isValidElement, type ReactNode, useLayoutEffect, useRef, useState } from 'react'

/** Below that, drawing them all takes no time that anybody notices, and the list may lay them out as it likes. */
const LONG = 100
const ROW_HEIGHT = 36

interface RowsProps {
  rows: ReactNode[]
  /** The row to begin with */
  start: number
}

function VisibleRows({ rows, start }: RowsProps) {
  const element = useRef<HTMLDivElement>(null)
  const [scroller, setScroller] = useState<Element | null>(null)
  // The list's own box scrolls.
  useLayoutEffect(() => setScroller(element.current?.parentElement ?? null), [])
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller,
    estimateSize: () => ROW_HEIGHT,
    overscan: 4,
    initialRect: { width: 0, height: 320 },
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows are another list, which begins at its beginning.
  useLayoutEffect(() => {
    if (scroller) virtualizer.scrollToIndex(Math.max(0, start), { align: 'center' })
  }, [scroller, rows.length, virtualizer])
  const shown = virtualizer.getVirtualItems()
  const before = shown[0]?.start ?? 0
  const after = virtualizer.getTotalSize() - (shown.at(-1)?.end ?? 0)
  return (
    <div ref={element} style={{ paddingTop: before, paddingBottom: after }}>
      {shown.map(({ key, index }) => (
        <div key={key} data-index={index} ref={virtualizer.measureElement}>
          {rows[index]}
        </div>
      ))}
    </div>
  )
}

/** Draws its children; of many, only those that can be seen. */
export function LongList({ value, children }: { value: unknown; children?: ReactNode }) {
  const rows = Children.toArray(children)
  if (rows.length < LONG) return rows
  const start = rows.findIndex((row) => isValidElement<{ value?: unknown }>(row) && row.props.value === value)
  return <VisibleRows rows={rows} start={start} />
}
