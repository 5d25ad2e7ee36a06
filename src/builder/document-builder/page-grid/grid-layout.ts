import { useState } from 'react'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { clamp } from '@/core/values/numbers'
import { BUILDER_COLUMN_WIDTHS, interpolateByGridSize, toEven } from '../modes'

const GAP = 8
/** What stands behind the last card of a row doesn't reach the scroll bar. */
const PADDING = 28

/** As many columns of the wanted width as there is room for, sharing it; a phone shows three, two or one. */
export function useGridLayout(columnWidth: number) {
  const [room, setRoom] = useState(0)
  const measure = useResizeObserverRef<HTMLElement>(([entry]) => setRoom(entry?.contentRect.width ?? 0))
  const inner = room - 2 * PADDING
  const fitting = (width: number) => Math.floor((inner + GAP) / (width + GAP))
  const isNarrow = fitting(BUILDER_COLUMN_WIDTHS.default) < 2
  const columns = isNarrow ? Math.round(interpolateByGridSize(columnWidth, 3, 1)) : Math.max(1, fitting(columnWidth))
  const width = toEven(clamp((inner - (columns - 1) * GAP) / columns, 0, 1.5 * BUILDER_COLUMN_WIDTHS.max))
  return { measure, columns, width, gap: GAP, padding: PADDING, isMeasured: room > 0 }
}
