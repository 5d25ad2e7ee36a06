import { type ComponentProps, type CSSProperties, type ReactNode, type RefObject, useRef } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { DragReorder } from '@/ui/kit/drag/drag-reorder'
import { Draggable } from '@/ui/kit/drag/draggable'
import { useReorderedList } from '@/ui/kit/drag/use-reordered-list'
import { ContextMenu } from '@/ui/kit/menu'
import { cx } from '@/ui/style/class-names'
import { columnLabel, type MarkupColumn, minColumnWidth } from './columns'
import { markupListView, type SortedColumn, setListView } from './view-state'

/** The cells of a column take their width from here, so that none is drawn anew while an edge is dragged. */
export const widthVariable = ({ id }: MarkupColumn): string => `--column-${id}`
export const widthOf = (column: MarkupColumn): string => `var(${widthVariable(column)})`

/** In the basic view, authors take the room that is left. */
export const cellStyle = (column: MarkupColumn, isAdvanced: boolean): CSSProperties =>
  !isAdvanced && column.id === 'author' ? { minWidth: widthOf(column), flex: 1 } : { width: widthOf(column) }

interface EdgeProps {
  readonly column: MarkupColumn
  readonly width: number
  readonly minWidth: number
  readonly table: RefObject<HTMLElement | null>
  readonly onFit: () => void
  readonly onResize: (width: number) => void
}

/** The right edge of a column: dragged for its width, and clicked twice to fit it to its words */
function ColumnEdge({ column, width, minWidth, table, onFit, onResize }: EdgeProps) {
  const dragged = useRef(width)
  const setWidth = (next: number) => {
    dragged.current = Math.max(minWidth, next)
    table.current?.style.setProperty(widthVariable(column), `${dragged.current}px`)
  }
  return (
    <Draggable
      threshold={0}
      mouseThreshold={0}
      title="Drag to resize, double-click to fit"
      className="absolute inset-y-1 -right-1.5 z-1 w-3 cursor-col-resize touch-none after:absolute after:inset-y-0 after:left-1.5 after:w-px after:bg-fore-500 hover:after:w-0.5 hover:after:bg-ink-400"
      onPointerDown={(event) => event.stopPropagation()}
      onClick={(event) => event.stopPropagation()}
      onDoubleClick={(event) => {
        event.stopPropagation()
        onFit()
      }}
      onDragMove={({ x }) => setWidth(width + x)}
      onDragEnd={() => onResize(dragged.current)}
    />
  )
}

const nextSorting = (id: string, [current]: readonly SortedColumn[]): readonly SortedColumn[] => {
  if (current?.id !== id) return [{ id, desc: false }]
  return current.desc ? [] : [{ id, desc: true }]
}

interface HeaderCellProps {
  readonly column: MarkupColumn
  readonly isCombined: boolean
  readonly sorting: readonly SortedColumn[]
  readonly isGroupedBy: boolean
  readonly isAdvanced: boolean
  readonly children?: ReactNode
}

function HeaderCell({ column, isCombined, sorting, isGroupedBy, isAdvanced, children }: HeaderCellProps) {
  const title = columnLabel(column, isCombined)
  // A column of pictures has a name only for those who ask.
  const label = title || (column.exportHeader ?? '')
  const sorted = sorting.find(({ id }) => id === column.id)
  const canSort = column.value !== undefined
  // Its cells have an icon only; two letters and dots would say nothing more.
  const isNarrow = !title || (!isAdvanced && (column.basicWidth ?? column.width) < 40)
  const cell = (
    <button
      type="button"
      tabIndex={-1}
      aria-label={sorted ? `${label}, sorted ${sorted.desc ? 'down' : 'up'}` : label}
      title={label}
      className={cx(
        'relative flex h-7 shrink-0 items-center gap-1 px-1.5 text-2xs font-semibold select-none',
        canSort && 'cursor-pointer hover:bg-back-300',
        column.measurement && 'justify-end',
        isGroupedBy && 'bg-ink-400 text-white hover:bg-ink-400',
      )}
      style={cellStyle(column, isAdvanced)}
      onClick={canSort ? () => void setListView({ sorting: nextSorting(column.id, sorting) }) : undefined}
    >
      {!isNarrow && <span className="truncate">{label}</span>}
      {sorted && (
        <QlIcon icon={ICON_DEFINITIONS.sortBy} width={8} className={cx('shrink-0', !sorted.desc && 'rotate-180')} />
      )}
      {children}
    </button>
  )
  if (!column.canGroup) return cell
  return (
    <ContextMenu.Root>
      <ContextMenu.Trigger asChild>{cell}</ContextMenu.Trigger>
      <ContextMenu.Content>
        <ContextMenu.Item onSelect={() => void setListView({ grouping: isGroupedBy ? '' : column.id })}>
          {isGroupedBy ? 'Remove grouping' : `Group by ${label}`}
        </ContextMenu.Item>
      </ContextMenu.Content>
    </ContextMenu.Root>
  )
}

/** Where a dragged column will stand: a line shows it down through all rows. */
const ColumnPlace = (place: ComponentProps<'div'>) => (
  <div {...place} className="relative border-l-2 border-ink-400">
    <span
      ref={(line: HTMLElement | null) => {
        if (line) line.style.height = `${line.closest('[role=listbox]')?.clientHeight ?? 0}px`
      }}
      className="absolute top-0 -left-0.5 w-0.5 bg-ink-400"
    />
  </div>
)

interface ColumnHeadersProps {
  readonly columns: readonly MarkupColumn[]
  readonly widths: ReadonlyMap<MarkupColumn, number>
  readonly isCombined: boolean
  readonly isAdvanced: boolean
  readonly groupBy: MarkupColumn | undefined
  /** What some columns need for what they say */
  readonly needed: ReadonlyMap<MarkupColumn, number>
  readonly table: RefObject<HTMLElement | null>
  readonly scroller: RefObject<HTMLElement | null>
  readonly onFit: (column: MarkupColumn) => void
  readonly onResize: (column: MarkupColumn, width: number) => void
  /** Of all groups at once, in the first column */
  readonly toggle: ReactNode
}

export function ColumnHeaders(props: ColumnHeadersProps) {
  const { columns, widths, needed, isCombined, isAdvanced, groupBy, table, scroller, onFit, onResize, toggle } = props
  const sorting = markupListView.useSelector((view) => view.sorting)
  const [order, handlers] = useReorderedList(columns, (next) => {
    void setListView({ columnOrder: next.map(({ id }) => id) })
  })
  const cellOf = (column: MarkupColumn) =>
    column.id === 'type' && groupBy ? (
      <span key="type" className="relative h-7 shrink-0" style={{ width: widthOf(column) }}>
        {toggle}
      </span>
    ) : (
      <HeaderCell
        key={column.id}
        column={column}
        isCombined={isCombined}
        sorting={sorting}
        isGroupedBy={isAdvanced && column === groupBy}
        isAdvanced={isAdvanced}
      >
        {isAdvanced && !column.isFixed && (
          <ColumnEdge
            column={column}
            width={widths.get(column) ?? 0}
            minWidth={Math.max(minColumnWidth(column), needed.get(column) ?? 0)}
            table={table}
            onFit={() => onFit(column)}
            onResize={(width) => onResize(column, width)}
          />
        )}
      </HeaderCell>
    )
  const row = cx('flex min-w-full border-b border-fore-500 bg-back-200', isAdvanced && 'w-max')
  if (!isAdvanced) {
    return <div className={row}>{columns.map(cellOf)}</div>
  }
  return (
    <DragReorder className={row} scroller={scroller} {...handlers}>
      {order.map((column) =>
        column.id === 'type' ? (
          cellOf(column)
        ) : (
          <DragReorder.Item
            key={column.id}
            value={column}
            axis="x"
            component="div"
            placeholderComponent={ColumnPlace}
            className="bg-back-200"
          >
            <DragReorder.Grip>{cellOf(column)}</DragReorder.Grip>
          </DragReorder.Item>
        ),
      )}
    </DragReorder>
  )
}
