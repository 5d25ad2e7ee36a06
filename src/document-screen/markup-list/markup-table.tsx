import {
  type CSSProperties,
  type ReactNode,
  type Ref,
  type RefObject,
  useEffect,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from 'react'
import { useSetState } from '@/core/hooks/state'
import { canvasAnnotationsHighlightsSet, HIGHLIGHT_HOVER } from '@/documents/annotations/selection'
import { useListWalk } from '@/ui/kit/list/use-list-walk'
import { VirtualizedList, type VirtualListHandle } from '@/ui/kit/list/virtualized-list'
import { cx } from '@/ui/style/class-names'
import { ColumnHeaders, widthVariable } from './column-headers'
import { useColumnSizes } from './column-sizes'
import type { MarkupColumn } from './columns'
import { CopyMenu } from './copy-menu'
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

function useHover() {
  const [hover] = useState(createHover)
  useEffect(() => hover.leave, [hover])
  return hover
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

type LineList = RefObject<VirtualListHandle<ListLine> | null>

/** What is selected on the page is looked for once; a markup in a closed group is found by the group's line. */
function useSelectedInView(list: LineList, [firstSelected]: ReadonlySet<string>): void {
  useEffect(() => {
    if (!firstSelected) return
    const shows = (line: ListLine) =>
      line.kind === 'markup'
        ? line.row.id === firstSelected
        : !line.isOpen && line.rows.some(({ id }) => id === firstSelected)
    // What was clicked stays under the pointer: a double click would hit another row.
    const align = list.current?.element?.querySelector('[data-chosen]') ? 'auto' : 'center'
    list.current?.findAndScrollToItem(shows, { align, behavior: 'smooth' }).catch(() => undefined)
  }, [list, firstSelected])
}

interface LineWalk extends Pick<MarkupTableProps, 'selectedIds' | 'context'> {
  readonly list: LineList
  readonly lines: readonly ListLine[]
  readonly toggle: (line: ListLine) => void
}

/** Headings open and close, groups by their arrow, both also sideways; whatever else is pressed is selected on the page. */
function useLineWalk({ list, lines, toggle, selectedIds, context }: LineWalk) {
  const isSelected = (line: ListLine) => line.kind === 'markup' && selectedIds.has(line.row.id)
  function press(index: number) {
    const line = lines[index]
    if (line?.kind === 'heading') toggle(line)
    else if (line) void context.actions.select(line.row)
  }
  return useListWalk({
    count: lines.length,
    start: () => Math.max(0, lines.findIndex(isSelected)),
    reveal: (index) => list.current?.virtualizer.scrollToIndex(index),
    leavesKeys: true,
    press,
    click(index, { target }) {
      const line = lines[index]
      if (line && target.closest('[data-expand]')) toggle(line)
      else press(index)
    },
    onKey({ key }, index) {
      const line = lines[index]
      if (!line || line.kind === 'markup' || (key !== 'ArrowLeft' && key !== 'ArrowRight')) return false
      if (line.isOpen === (key === 'ArrowLeft')) toggle(line)
      return true
    },
  })
}

interface ToggleAllProps {
  readonly areAllOpen: boolean
  readonly onToggle: () => void
}

const ToggleAll = ({ areAllOpen, onToggle }: ToggleAllProps) => (
  <button
    type="button"
    tabIndex={-1}
    aria-label={areAllOpen ? 'Close all groups' : 'Open all groups'}
    className="absolute inset-0 flex cursor-pointer items-center"
    onClick={onToggle}
  >
    <Chevron isOpen={areAllOpen} />
  </button>
)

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
    lines,
    viewMode,
    isCombined,
    table,
    drawnRows,
  })
  useImperativeHandle(ref, () => ({ resetColumns: reset }))

  const walk = useLineWalk({ list, lines, toggle, selectedIds, context })
  useSelectedInView(list, selectedIds)
  const hover = useHover()

  const [scroller] = useState(() => ({
    get current() {
      return list.current?.element ?? null
    },
  }))
  const variables = Object.fromEntries([...widths].map(([column, width]) => [widthVariable(column), `${width}px`]))
  return (
    <CopyMenu>
      <div
        ref={table}
        className={cx('size-full min-h-0', isAdvanced ? TEXT_SIZES[view.rowSize] : 'text-sm')}
        style={variables as CSSProperties}
        onPointerLeave={hover.leave}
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
                toggle={groupBy && <ToggleAll areAllOpen={areAllOpen} onToggle={toggleAll} />}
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
    </CopyMenu>
  )
}
