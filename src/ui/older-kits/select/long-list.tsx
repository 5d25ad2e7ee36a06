import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual'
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
    // The first drawing comes before anything can be measured.
    initialRect: { width: 0, height: 320 },
    // The chosen row takes the focus, which it would lose by going.
    rangeExtractor(range) {
      const seen = defaultRangeExtractor(range)
      return start < 0 || seen.includes(start) ? seen : [...seen, start].sort((a, b) => a - b)
    },
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows are another list, which begins at its beginning.
  useLayoutEffect(() => {
    if (scroller) virtualizer.scrollToIndex(Math.max(0, start), { align: 'center' })
  }, [scroller, rows.length, virtualizer])
  return (
    <div ref={element} style={{ position: 'relative', flexShrink: 0, height: virtualizer.getTotalSize() }}>
      {virtualizer.getVirtualItems().map(({ key, index, start: top }) => (
        <div
          key={key}
          data-index={index}
          ref={virtualizer.measureElement}
          style={{ position: 'absolute', top, left: 0, right: 0 }}
        >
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
