import {
  type Cell,
  type ColumnDef,
  createColumnHelper,
  createSortedRowModel,
  type Header,
  type Row,
  rowSortingFeature,
  type SortingState,
  sortFn_alphanumeric,
  tableFeatures,
  useTable,
} from '@tanstack/react-table'
import { useVirtualizer } from '@tanstack/react-virtual'
import type { ComponentProps, ReactNode } from 'react'
import { ICON_DEFINITIONS, type IconDefinition } from '../../icons/icon-definitions'
import { QlIcon } from '../../icons/ql-icon'
import { cx } from '../../style/class-names'
import { Loading } from '../loading'
import { Tooltip } from '../tooltip'

const features = tableFeatures({
  rowSortingFeature,
  sortedRowModel: createSortedRowModel(),
  sortFns: { alphanumeric: sortFn_alphanumeric },
})
type Features = typeof features

/** Builds the columns of a table whose rows are such records. Keep columns and rows outside the component or in state. */
export const tableColumns = <Data extends object>() => createColumnHelper<Features, Data>()

export type TableRow<Data extends object> = Row<Features, Data>

export interface DataTableOptions<Data extends object> {
  data: readonly Data[]
  // biome-ignore lint/suspicious/noExplicitAny: each column has cells of a type of its own.
  columns: readonly ColumnDef<Features, Data, any>[]
  initialState?: { sorting?: SortingState }
}

export interface DataTableProps<Data extends object> extends ComponentProps<'table'> {
  options: DataTableOptions<Data>
  /** Below the table when it has no rows */
  placeholder?: ReactNode
  isLoading?: boolean
  rowProps?: (row: Row<Features, Data>) => ComponentProps<'tr'>
  cellProps?: (cell: Cell<Features, Data>) => ComponentProps<'td'>
  headerProps?: (header: Header<Features, Data>) => ComponentProps<'th'>
  layout?: 'auto' | 'fixed'
  /** The element around it that scrolls, null until it is there: then only the rows in view are drawn. */
  scroller?: HTMLElement | null
  /** CSS widths by column id */
  columnWidths?: Readonly<Record<string, string | number>>
}

const SORT_TOOLTIPS = { asc: 'Sort ascending', desc: 'Sort descending', none: 'Clear sort' }

function SortIcon<Data extends object>({ column }: Pick<Header<Features, Data>, 'column'>) {
  const order = column.getIsSorted()
  if (order) {
    return (
      <QlIcon
        icon={ICON_DEFINITIONS.sortBy}
        width="0.75em"
        className={cx('shrink-0 transition-transform', order === 'desc' && 'rotate-180')}
      />
    )
  }
  return column.getCanSort() ? (
    <QlIcon icon={ICON_DEFINITIONS.sortAlt} width="0.75em" className="shrink-0 opacity-60" />
  ) : null
}

function SortableHeader<Data extends object>({
  header,
  children,
}: {
  header: Header<Features, Data>
  children: ReactNode
}) {
  const { column } = header
  if (!column.getCanSort()) return children
  return (
    <Tooltip content={SORT_TOOLTIPS[column.getNextSortingOrder() || 'none']} size="sm">
      <button
        type="button"
        className="flex cursor-pointer select-none items-center gap-1 rounded-sm"
        onClick={column.getToggleSortingHandler()}
      >
        {children}
        <SortIcon column={column} />
      </button>
    </Tooltip>
  )
}

const ARIA_SORT = { asc: 'ascending', desc: 'descending' } as const

const ROW_HEIGHT = 53
const ALL = { first: 0, last: Infinity, above: 0, below: 0 }

/** Which rows are in view, and the room of the others */
function useRowsInView(count: number, scroller: HTMLElement | null | undefined) {
  const virtualizer = useVirtualizer({
    count,
    enabled: Boolean(scroller),
    getScrollElement: () => scroller ?? null,
    estimateSize: () => ROW_HEIGHT,
    overscan: 8,
  })
  if (scroller === undefined) return ALL
  const items = virtualizer.getVirtualItems()
  const [first, last] = [items[0], items.at(-1)]
  if (!first || !last) return { ...ALL, last: -1 }
  return { first: first.index, last: last.index, above: first.start, below: virtualizer.getTotalSize() - last.end }
}

const Gap = ({ height }: { height: number }) =>
  height > 0 && (
    <tr aria-hidden>
      <td style={{ height }} />
    </tr>
  )

/** A table whose columns can be sorted. */
export function DataTable<Data extends object>({
  options,
  placeholder = <p className="text-fore-200 py-4 text-center text-sm italic">No data</p>,
  isLoading = false,
  rowProps,
  cellProps,
  headerProps,
  layout = 'auto',
  columnWidths,
  scroller,
  className,
  ...rest
}: DataTableProps<Data>) {
  const table = useTable({ features, ...options })
  const { rows } = table.getRowModel()
  const { first, last, above, below } = useRowsInView(rows.length, scroller)
  return (
    <>
      <table
        aria-busy={isLoading || undefined}
        className={cx('w-full text-left text-sm', layout === 'fixed' && 'table-fixed', className)}
        {...rest}
      >
        {columnWidths && (
          <colgroup>
            {table.getAllLeafColumns().map(({ id }) => (
              <col key={id} style={{ width: columnWidths[id] }} />
            ))}
          </colgroup>
        )}
        <thead>
          {table.getHeaderGroups().map((group) => (
            <tr key={group.id}>
              {group.headers.map((header) => {
                const order = header.column.getIsSorted()
                return (
                  <th
                    key={header.id}
                    scope="col"
                    colSpan={header.colSpan}
                    aria-sort={order ? ARIA_SORT[order] : undefined}
                    className="text-fore-200 p-2 text-xs font-normal whitespace-nowrap"
                    {...headerProps?.(header)}
                  >
                    {!header.isPlaceholder && (
                      <SortableHeader header={header}>
                        <table.FlexRender header={header} />
                      </SortableHeader>
                    )}
                  </th>
                )
              })}
            </tr>
          ))}
        </thead>
        {!isLoading && (
          <tbody>
            <Gap height={above} />
            {rows.slice(first, last + 1).map((row) => (
              <tr key={row.id} className="border-fore-500 border-y" {...rowProps?.(row)}>
                {row.getAllCells().map((cell) => (
                  <td key={cell.id} className="p-2" {...cellProps?.(cell)}>
                    <table.FlexRender cell={cell} />
                  </td>
                ))}
              </tr>
            ))}
            <Gap height={below} />
          </tbody>
        )}
      </table>
      {!isLoading && rows.length === 0 && placeholder}
      {isLoading && <Loading width={24} className="text-fore-200 justify-center py-6" />}
    </>
  )
}

export function TableContainer({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={cx('overflow-x-auto py-2 [scrollbar-width:thin]', className)} {...rest} />
}

interface TablePlaceholderProps {
  icon?: IconDefinition
  title?: ReactNode
  subtitle?: ReactNode
  className?: string
}

/** What stands in a table or tab that has nothing to show yet. */
export function TablePlaceholder({
  icon = ICON_DEFINITIONS.hiddenDocument,
  title = '',
  subtitle = '',
  className,
}: TablePlaceholderProps) {
  return (
    <div
      className={cx(
        'mx-auto flex min-h-64 max-w-[350px] flex-col items-center justify-center gap-3 text-center',
        className,
      )}
    >
      <QlIcon icon={icon} width="3em" className="text-fore-300" />
      <h2 className="text-fore-200 text-xl font-semibold">{title}</h2>
      <p className="text-fore-300 text-sm">{subtitle}</p>
    </div>
  )
}
