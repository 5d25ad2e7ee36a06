import { type RefObject, useLayoutEffect, useMemo, useState } from 'react'
import { useSidePanel } from '../panels/side-panel/side-panel-context'
import { fittedWidth, fontOf, widthOfDates, widthsOfNumbers } from './column-fit'
import { columnWidths, type MarkupColumn } from './columns'
import type { ListLine } from './list-lines'
import type { MarkupRow } from './markup-rows'
import { markupListView, setListView, type ViewMode } from './view-state'

const SCROLLBAR = 10

interface ColumnSizesOptions {
  readonly columns: readonly MarkupColumn[]
  readonly rows: readonly MarkupRow[]
  readonly lines: readonly ListLine[]
  readonly viewMode: ViewMode
  readonly isCombined: boolean
  readonly table: RefObject<HTMLElement | null>
  /** Whose words decide how wide a column has to be */
  readonly drawnRows: () => readonly MarkupRow[]
}

/** How wide each column is, and what the user does about it */
export function useColumnSizes(options: ColumnSizesOptions) {
  const { columns, rows, lines, viewMode, isCombined, table, drawnRows } = options
  const view = markupListView.useSelector((state) => state)
  const room = useSidePanel().containerWidth - SCROLLBAR
  const [font, setFont] = useState('')
  // biome-ignore lint/correctness/useExhaustiveDependencies: each size of rows has letters of its own.
  useLayoutEffect(() => {
    if (table.current) setFont(fontOf(table.current))
  }, [table, viewMode, view.rowSize])
  const needed = useMemo(() => widthsOfNumbers(columns, rows, lines, font), [columns, rows, lines, font])
  const dateWidth = useMemo(() => widthOfDates(font), [font])
  const widths = useMemo(
    () => columnWidths(columns, view, { viewMode, isCombined, room, needed, dateWidth }),
    [columns, view, viewMode, isCombined, room, needed, dateWidth],
  )

  const fitted = (column: MarkupColumn) => fittedWidth(column, drawnRows(), font, isCombined)
  /** The other columns keep the width that they have now. */
  function resize({ id }: MarkupColumn, width: number) {
    const present = [...widths].flatMap(([column, before]) => (column.isFixed ? [] : [[column.id, before]]))
    void setListView({ columnSizing: { ...view.columnSizing, ...Object.fromEntries(present), [id]: width } })
  }
  return {
    widths,
    needed,
    resize,
    fit: (column: MarkupColumn) => resize(column, fitted(column)),
    /** Puts them into their first order, each as wide as its words. */
    reset() {
      const sizes = columns.flatMap((column) => (column.isFixed ? [] : [[column.id, fitted(column)]]))
      void setListView({ columnOrder: [], columnSizing: Object.fromEntries(sizes) })
    },
  }
}
