import {
  type CSSProperties,
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from 'react'
import { copyToClipboard } from '@/core/files/clipboard'
import { useSetState } from '@/core/hooks/state'
import { canvasAnnotationsHighlightsSet, HIGHLIGHT_HOVER } from '@/documents/annotations/selection'
import { useListWalk } from '@/ui/kit/list/use-list-walk'
import { VirtualizedList, type VirtualListHandle } from '@/ui/kit/list/virtualized-list'
import { ContextMenu } from '@/ui/kit/menu'
import { cx } from '@/ui/style/class-names'
import { ColumnHeaders, widthVariable } from './column-headers'
import { useColumnSizes } from './column-sizes'
import type { MarkupColumn } from './columns'
import { type ListLine, sortRows, toLines } from './list-lines'
import type { CellContext } from './markup-cells'
import { MarkupLine } from './markup-line'
import type { MarkupRow } from './markup-rows'
import { Chevron } from './summary-cells'
import { markupListView, type ViewMode } from './view-state'

const ROW_HEIGHTS = { large: 30, default: 26, compact: 23 }
/** After which a list that was scrolled stands still */
const SETTLE_MS = 50
const TEXT_SIZES = { large: 'text-sm', default: 'text-xs', compact: 'text-2xs' }

export interface MarkupTableHandle {
  /** Puts them into their first order, each as wide as its words. */
  readonly resetColumns: () => void
}

interface MarkupTableProps {
  readonly ref: Ref<MarkupTableHandle>
  readonly rows: readonly MarkupRow[]
  readonly columns: readonly MarkupColumn[]
  readonly viewMode: ViewMode
  readonly groupBy: MarkupColumn | undefined
  readonly isCombined: boolean
  readonly selectedIds: ReadonlySet<string>
  readonly context: CellContext
  readonly filterBar?: ReactNode
}

/** Shows on the page which markup the pointer is on. Rows that pass under a resting one say nothing until they stand. */
function createHover() {
  let hovered: string | null = null
  let settling: ReturnType<typeof setTimeout> | undefined
  const show = () => void canvasAnnotationsHighlightsSet(hovered ? { [hovered]: HIGHLIGHT_HOVER } : {})
  return {
    enter(line: ListLine) {
      hovered = line.kind === 'markup' ? line.row.id : null
      if (settling === undefined) show()
    },
    scroll() {
      clearTimeout(settling)
      settling = setTimeout(() => {
        settling = undefined
        show()
      }, SETTLE_MS)
    },
    leave() {
      hovered = null
      show()
    },
  }
}

/** The rows in their order, under headings and in groups that can be closed */
function useLines(rows: readonly MarkupRow[], groupBy: MarkupColumn | undefined) {
  const sorting = markupListView.useSelector((view) => view.sorting)
  const [closed, setClosed] = useSetState<string>()
  const [open, setOpen] = useSetState<string>()
  const sorted = useMemo(() => sortRows(rows, sorting), [rows, sorting])
  const lines = useMemo(() => toLines(sorted, { groupBy, closed, open }), [sorted, groupBy, closed, open])
  const areAllOpen = closed.size === 0
  return {
    lines,
    areAllOpen,
    toggle(line: ListLine) {
      if (line.kind === 'heading') setClosed.toggle(line.key)
      if (line.kind === 'group') setOpen.toggle(line.key)
    },
    toggleAll() {
      if (areAllOpen) setClosed(new Set(lines.flatMap((line) => (line.kind === 'heading' ? [line.key] : []))))
      else setClosed.clear()
    },
  }
}

/** All markups of a document, of which only those in view are drawn. It is one stop for Tab, and arrows walk through it. */
export function MarkupTable({
  ref,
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
  const { lines, toggle, areAllOpen, toggleAll } = useLines(rows, groupBy)
  const table = useRef<HTMLDivElement>(null)
  const list = useRef<VirtualListHandle<ListLine>>(null)
  const drawnRows = () =>
    (list.current?.virtualizer.getVirtualItems() ?? []).flatMap(({ index }) => {
      const line = lines[index]
      return line?.kind === 'markup' ? [line.row] : []
    })
  const { widths, needed, resize, fit, reset } = useColumnSizes({
    columns,
    rows,
    viewMode,
    isCombined,
    table,
    drawnRows,
  })
  useImperativeHandle(ref, () => ({ resetColumns: reset }))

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

  const [hover] = useState(createHover)
  useEffect(() => hover.leave, [hover])

  const [scroller] = useState(() => ({
    get current() {
      return list.current?.element ?? null
    },
  }))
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
          onPointerLeave={hover.leave}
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
            // Without columns to be drawn wider, long names end in dots.
            {...(isAdvanced && { contentMinWidth: 'max-content' })}
            scrollerProps={{ role: 'listbox', 'aria-label': 'Markups', ...walk.listProps }}
            onChange={(_instance, isScrolling) => {
              if (isScrolling) hover.scroll()
            }}
            stickyHeader={
              <>
                <ColumnHeaders
                  {...{ columns, widths, isCombined, isAdvanced, groupBy, table }}
                  scroller={scroller}
                  needed={needed}
                  onFit={fit}
                  onResize={resize}
                  toggle={
                    groupBy && (
                      <button
                        type="button"
                        tabIndex={-1}
                        aria-label={areAllOpen ? 'Close all groups' : 'Open all groups'}
                        className="absolute inset-0 flex cursor-pointer items-center"
                        onClick={toggleAll}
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
            {({ item: line, virtualItem: { index } }) => (
              <MarkupLine
                {...walk.entryProps(index)}
                line={line}
                columns={columns}
                widths={widths}
                context={context}
                height={rowHeight}
                isChosen={line.kind !== 'heading' && selectedIds.has(line.row.id)}
                onHover={hover.enter}
              />
            )}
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
