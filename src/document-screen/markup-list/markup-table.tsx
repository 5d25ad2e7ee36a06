import { type CSSProperties, type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { copyToClipboard } from '@/core/files/clipboard'
import { useSetState } from '@/core/hooks/state'
import { canvasAnnotationsHighlightsSet, HIGHLIGHT_HOVER } from '@/documents/annotations/selection'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { ACTIVE_ENTRY, useListWalk } from '@/ui/kit/list/use-list-walk'
import { VirtualizedList, type VirtualListHandle } from '@/ui/kit/list/virtualized-container'
import { ContextMenu } from '@/ui/kit/menu'
import { cx } from '@/ui/style/class-names'
import { useSidePanel } from '../panels/side-panel/side-panel-context'
import { colorsOfRows, Swatches } from './color-swatches'
import { fittedWidth } from './column-fit'
import { ColumnHeaders, cellStyle, widthVariable } from './column-headers'
import { columnWidths, type MarkupColumn } from './columns'
import { type ListLine, sortRows, toLines } from './list-lines'
import { type CellContext, MarkupCell } from './markup-cells'
import { sumByUnit } from './markup-measurements'
import type { MarkupRow } from './markup-rows'
import { markupListView, setListView, type ViewMode } from './view-state'

const ROW_HEIGHTS = { large: 30, default: 26, compact: 23 }
const SCROLLBAR = 10
const TEXT_SIZES = { large: 'text-sm', default: 'text-xs', compact: 'text-2xs' }

interface MarkupTableProps {
  readonly rows: readonly MarkupRow[]
  readonly columns: readonly MarkupColumn[]
  readonly viewMode: ViewMode
  readonly groupBy: MarkupColumn | undefined
  readonly isCombined: boolean
  readonly selectedIds: ReadonlySet<string>
  readonly context: CellContext
  readonly filterBar?: ReactNode
}

const Chevron = ({ isOpen }: { readonly isOpen: boolean }) => (
  <QlIcon
    icon={ICON_DEFINITIONS.chevronDown}
    width={8}
    className={cx('mx-auto shrink-0 text-fore-200 transition-transform duration-200', !isOpen && '-rotate-90')}
  />
)

function SummaryCells({
  line,
  columns,
  isAdvanced,
  context,
  label,
}: {
  readonly line: Exclude<ListLine, { kind: 'markup' }>
  readonly columns: readonly MarkupColumn[]
  readonly isAdvanced: boolean
  readonly context: CellContext
  readonly label: string
}) {
  const { rows, isOpen } = line
  const named = columns.find(({ id, measurement }) => id !== 'type' && !measurement)
  const lockable = rows.filter((row) => context.canEdit(row, true))
  const areLocked = lockable.length > 0 && lockable.every(({ annotation }) => annotation.isLocked)
  function contentOf(column: MarkupColumn): ReactNode {
    if (column.id === 'type') return <Chevron isOpen={isOpen} />
    // The heading may reach beyond its column: the ones beside it are empty.
    if (column === named) {
      return (
        <span className="z-1 flex w-max shrink-0 items-center gap-1 font-semibold whitespace-nowrap">
          {line.kind === 'group' && <QlIcon icon={ICON_DEFINITIONS.groupAnnotations} width={10} />}
          {label}
          <span className="font-normal text-fore-200">({rows.length})</span>
        </span>
      )
    }
    if (column.measurement && column.measurement !== 'depth') {
      const { measurement } = column
      return <b className="ml-auto truncate">{sumByUnit(rows.map((row) => row.measurements[measurement]))}</b>
    }
    if (column.id === 'color') return <Swatches colors={colorsOfRows(rows)} width={column.width} />
    if (column.id === 'lock' && line.kind === 'heading') {
      return (
        <Button
          size={null}
          tight
          tabIndex={-1}
          aria-label={areLocked ? 'Unlock all' : 'Lock all'}
          disabled={lockable.length === 0}
          className="mx-auto size-6 justify-center text-fore-200"
          onClick={(event) => {
            event.stopPropagation()
            void context.actions.toggleLock(lockable)
          }}
        >
          <QlIcon icon={areLocked ? ICON_DEFINITIONS.lock : ICON_DEFINITIONS.unlock} width={12} />
        </Button>
      )
    }
    return null
  }
  return columns.map((column) => (
    <span
      key={column.id}
      className={cx(
        'flex h-full shrink-0 items-center',
        column !== named && 'overflow-hidden',
        !column.isFixed && 'px-1.5',
      )}
      style={cellStyle(column, isAdvanced)}
    >
      {contentOf(column)}
    </span>
  ))
}

/** All markups of a document, of which only those in view are drawn. It is one stop for Tab, and arrows walk through it. */
export function MarkupTable({
  rows,
  columns,
  viewMode,
  groupBy,
  isCombined,
  selectedIds,
  context,
  filterBar,
}: MarkupTableProps) {
  const view = markupListView.useSelector((state) => state)
  const isAdvanced = viewMode === 'advanced'
  const rowHeight = isAdvanced ? ROW_HEIGHTS[view.rowSize] : 30
  const [closed, setClosed] = useSetState<string>()
  const [open, setOpen] = useSetState<string>()
  const sorted = useMemo(() => sortRows(rows, view.sorting), [rows, view.sorting])
  const lines = useMemo(() => toLines(sorted, { groupBy, closed, open }), [sorted, groupBy, closed, open])
  const room = useSidePanel().containerWidth - SCROLLBAR
  const widths = useMemo(
    () => columnWidths(columns, view, viewMode, isCombined, room),
    [columns, view, viewMode, isCombined, room],
  )
  const table = useRef<HTMLDivElement>(null)
  const list = useRef<VirtualListHandle<ListLine>>(null)

  const toggle = (line: ListLine) => {
    if (line.kind === 'heading') setClosed.toggle(line.key)
    if (line.kind === 'group') setOpen.toggle(line.key)
  }
  const press = (line: ListLine | undefined) => {
    if (!line) return
    if (line.kind === 'heading') toggle(line)
    else void context.actions.select(line.row)
  }
  const walk = useListWalk({
    count: lines.length,
    start: () =>
      Math.max(
        0,
        lines.findIndex((line) => line.kind === 'markup' && selectedIds.has(line.row.id)),
      ),
    reveal: (index) => list.current?.virtualizer.scrollToIndex(index),
    press: (index) => press(lines[index]),
    onKey({ key }, index) {
      const line = lines[index]
      if (!line || line.kind === 'markup' || (key !== 'ArrowLeft' && key !== 'ArrowRight')) return false
      if (line.isOpen === (key === 'ArrowLeft')) toggle(line)
      return true
    },
  })

  // What is selected on the page is looked for once; a markup in a closed group is found by the group's line.
  const [firstSelected] = selectedIds
  useEffect(() => {
    if (!firstSelected) return
    const shows = (line: ListLine) =>
      line.kind === 'markup'
        ? line.row.id === firstSelected
        : !line.isOpen && line.rows.some(({ id }) => id === firstSelected)
    list.current?.findAndScrollToItem(shows, { align: 'center', behavior: 'smooth' }).catch(() => undefined)
  }, [firstSelected])

  const scrolledAt = useRef(0)
  const hovered = useRef<string | null>(null)
  const highlight = (id: string | null) => void canvasAnnotationsHighlightsSet(id ? { [id]: HIGHLIGHT_HOVER } : {})
  useEffect(() => () => void canvasAnnotationsHighlightsSet({}), [])

  const drawnRows = () =>
    (list.current?.virtualizer.getVirtualItems() ?? []).flatMap(({ index }) => {
      const line = lines[index]
      return line?.kind === 'markup' ? [line.row] : []
    })
  /** The other columns keep the width that they have now. */
  function resize({ id }: MarkupColumn, width: number) {
    const present = [...widths].flatMap(([column, before]) => (column.isFixed ? [] : [[column.id, before]]))
    void setListView({ columnSizing: { ...view.columnSizing, ...Object.fromEntries(present), [id]: width } })
  }
  function fit(column: MarkupColumn) {
    const style = table.current && getComputedStyle(table.current)
    const width =
      style && fittedWidth(column, drawnRows(), `${style.fontWeight} ${style.fontSize} ${style.fontFamily}`, isCombined)
    if (width) resize(column, width)
  }

  const closeAll = () => {
    const headings = lines.flatMap((line) => (line.kind === 'heading' ? [line.key] : []))
    setClosed(new Set(headings))
  }
  const areAllOpen = closed.size === 0
  const variables = Object.fromEntries([...widths].map(([column, width]) => [widthVariable(column), `${width}px`]))
  const [copied, setCopied] = useState('')
  return (
    <ContextMenu.Root>
      <ContextMenu.Trigger asChild>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: it only asks which text is under the pointer. */}
        <div
          ref={table}
          className={cx('size-full min-h-0', isAdvanced ? TEXT_SIZES[view.rowSize] : 'text-sm')}
          style={variables as CSSProperties}
          onPointerLeave={() => {
            hovered.current = null
            highlight(null)
          }}
          onContextMenu={(event) => {
            const cell = (event.target as Element).closest('[data-copy-text]')
            const text = cell?.getAttribute('data-copy-text')
            if (text) setCopied(text)
            else event.preventDefault()
          }}
        >
          <VirtualizedList
            key={`${viewMode} ${view.rowSize}`}
            _ref={list}
            items={lines}
            estimateSize={() => rowHeight}
            getItemKey={(index) => `${lines[index]?.kind} ${lines[index]?.key}`}
            bothScrollbarsVisible
            contentMinWidth="max-content"
            scrollerProps={{ role: 'listbox', 'aria-label': 'Markups', ...walk.listProps }}
            onChange={(_instance, isScrolling) => {
              if (isScrolling) scrolledAt.current = performance.now()
            }}
            stickyHeader={
              <>
                <ColumnHeaders
                  {...{ columns, widths, isCombined, isAdvanced, groupBy, table }}
                  onFit={fit}
                  onResize={resize}
                  toggle={
                    groupBy && (
                      <button
                        type="button"
                        tabIndex={-1}
                        aria-label={areAllOpen ? 'Close all groups' : 'Open all groups'}
                        className="absolute inset-0 flex cursor-pointer items-center"
                        onClick={() => (areAllOpen ? closeAll() : setClosed.clear())}
                      >
                        <Chevron isOpen={areAllOpen} />
                      </button>
                    )
                  }
                />
                {filterBar}
              </>
            }
          >
            {({ item: line, virtualItem: { index } }) => {
              const isChosen = line.kind !== 'heading' && selectedIds.has(line.row.id)
              return (
                // biome-ignore lint/a11y/useKeyWithClickEvents: the list has the focus, and its keys.
                <div
                  role="option"
                  tabIndex={-1}
                  id={walk.entryId(index)}
                  data-active={walk.active === index || undefined}
                  data-chosen={isChosen || undefined}
                  aria-selected={isChosen}
                  className={cx(
                    'group/row flex w-max min-w-full cursor-pointer items-center border-b border-fore-500/50 bg-back-100 hover:bg-back-200',
                    'data-chosen:bg-ink-55 dark:data-chosen:bg-ink-400/30',
                    line.kind === 'heading' && 'bg-back-200',
                    line.kind === 'markup' && line.isMember && 'bg-back-200/60',
                    ACTIVE_ENTRY,
                  )}
                  style={{ height: rowHeight }}
                  onClick={() => {
                    walk.setActive(index)
                    press(line)
                  }}
                  onPointerEnter={() => {
                    hovered.current = line.kind === 'markup' ? line.row.id : null
                    // Rows that pass under a resting pointer say nothing.
                    if (performance.now() - scrolledAt.current > 50) highlight(hovered.current)
                  }}
                >
                  {line.kind === 'markup' ? (
                    columns.map((column) => (
                      <span
                        key={column.id}
                        className={cx(
                          'flex h-full shrink-0 items-center overflow-hidden bg-inherit',
                          !column.isFixed && 'px-1.5',
                          isAdvanced && 'border-l border-fore-500/50 first:border-l-0',
                        )}
                        style={cellStyle(column, isAdvanced)}
                      >
                        <MarkupCell column={column} row={line.row} width={widths.get(column) ?? 0} context={context} />
                      </span>
                    ))
                  ) : (
                    <SummaryCells
                      line={line}
                      columns={columns}
                      isAdvanced={isAdvanced}
                      context={context}
                      label={line.kind === 'heading' ? line.title : groupName(line.rows)}
                    />
                  )}
                </div>
              )
            }}
          </VirtualizedList>
          {lines.length === 0 && (
            <p className="pointer-events-none absolute inset-0 flex items-center justify-center text-sm text-fore-200">
              No matching markups found
            </p>
          )}
        </div>
      </ContextMenu.Trigger>
      <ContextMenu.Content>
        <ContextMenu.Item onSelect={() => void copyToClipboard(copied)}>Copy</ContextMenu.Item>
      </ContextMenu.Content>
    </ContextMenu.Root>
  )
}

const groupName = (rows: readonly MarkupRow[]): string => [...new Set(rows.map(({ toolName }) => toolName))].join(', ')
