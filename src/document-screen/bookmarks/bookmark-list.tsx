import { memo, useEffect, useRef } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { splitAtFound } from '@/core/text/search-text'
import type { BookmarkRecord } from '@/documents/store/bookmarks'
import { getPageById } from '@/documents/store/pages-slice'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { ACTIVE_ENTRY, useListWalk, type WalkedEntry } from '@/ui/kit/list/use-list-walk'
import { VirtualizedList, type VirtualListHandle } from '@/ui/kit/list/virtualized-list'
import { cx } from '@/ui/style/class-names'
import type { BookmarkRow } from './bookmark-tree'

const BOOKMARK_ROW_MIN_HEIGHT = 32
const TOUCH_ROW_HEIGHT = 36
/** Pixels that each level stands further in */
const INDENT = 16

/** The title with all that was searched in it */
function HighlightText({ text, search }: { readonly text: string; readonly search: string }) {
  return splitAtFound(text, search).map((piece, index) =>
    index % 2 === 1 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text stay where they are.
      <mark key={index} className="bg-transparent text-primary-500">
        {piece}
      </mark>
    ) : (
      piece
    ),
  )
}

interface RowProps extends WalkedEntry {
  readonly row: BookmarkRow
  readonly search: string
  readonly isSelected: boolean
}

/** One bookmark. Clicks are heard by the list. */
const Row = memo(function Row({ row, search, isSelected, ...entry }: RowProps) {
  const { bookmark, depth, hasChildren, isExpanded } = row
  const page = useStoreSelector((state) => getPageById(bookmark.pageId)(state)?.index)
  const canGo = bookmark.fitMode !== undefined && page !== undefined
  return (
    <div
      {...entry}
      role="treeitem"
      tabIndex={-1}
      aria-level={depth + 1}
      aria-expanded={hasChildren ? isExpanded : undefined}
      aria-selected={isSelected}
      aria-disabled={!canGo}
      title={bookmark.title}
      className={cx(
        'flex h-full items-center rounded-md pr-2 text-xs',
        ACTIVE_ENTRY,
        canGo ? 'cursor-pointer hover:bg-back-200' : 'cursor-default text-fore-200',
        isSelected && 'bg-ink-55 font-medium hover:bg-ink-55',
      )}
      style={{ paddingLeft: depth * INDENT }}
    >
      <span data-expand={hasChildren || undefined} className="grid h-full w-8 shrink-0 place-items-center">
        {hasChildren && (
          <QlIcon
            icon={ICON_DEFINITIONS.chevronDown}
            width={9}
            className={cx(
              'cursor-pointer transition-transform duration-150',
              !isExpanded && '-rotate-90 text-fore-300',
            )}
          />
        )}
      </span>
      <span className="min-w-0 flex-1 truncate">
        <HighlightText text={bookmark.title} search={search} />
      </span>
      {canGo && (
        <span
          className={cx(
            'ml-2 min-w-6 shrink-0 rounded-sm border px-1 text-center text-2xs tabular-nums text-fore-200',
            depth === 0 ? 'border-shade-300 bg-back-200' : 'border-transparent',
          )}
        >
          {page + 1}
        </span>
      )}
    </div>
  )
})

interface BookmarkListProps {
  readonly rows: readonly BookmarkRow[]
  readonly search: string
  readonly selectedId: string | undefined
  readonly onToggle: (bookmark: BookmarkRecord) => void
  readonly onGo: (bookmark: BookmarkRecord) => void
}

/** The tree of bookmarks, of which only the rows in view are drawn */
export function BookmarkList({ rows, search, selectedId, onToggle, onGo }: BookmarkListProps) {
  const list = useRef<VirtualListHandle<BookmarkRow>>(null)
  const rowHeight = matchMedia('(pointer: coarse)').matches ? TOUCH_ROW_HEIGHT : BOOKMARK_ROW_MIN_HEIGHT
  const indexOf = (id: string | undefined) => rows.findIndex(({ bookmark }) => bookmark.id === id)
  const go = (index: number) => {
    const bookmark = rows[index]?.bookmark
    if (bookmark?.fitMode) onGo(bookmark)
  }
  const walk = useListWalk({
    count: rows.length,
    start: () => Math.max(0, indexOf(selectedId)),
    reveal: (index) => list.current?.virtualizer.scrollToIndex(index),
    press: go,
    click(index, { target }) {
      const row = rows[index]
      if (row && target.closest('[data-expand]')) onToggle(row.bookmark)
      else go(index)
    },
    onKey({ key }, index) {
      const row = rows[index]
      if (!row) return false
      if (key === 'ArrowRight' && row.isExpanded) walk.go(index + 1)
      else if (key === 'ArrowLeft' && !row.isExpanded && row.depth > 0)
        walk.go(indexOf(row.bookmark.parent ?? undefined))
      else if (row.hasChildren && key === (row.isExpanded ? 'ArrowLeft' : 'ArrowRight')) onToggle(row.bookmark)
      else return key === 'ArrowLeft' || key === 'ArrowRight'
      return true
    },
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: another one is selected.
  useEffect(() => {
    const index = indexOf(selectedId)
    if (index >= 0) list.current?.virtualizer.scrollToIndex(index)
  }, [selectedId])
  return (
    <VirtualizedList
      _ref={list}
      items={rows}
      estimateSize={() => rowHeight}
      getItemKey={(index) => rows[index]?.bookmark.id ?? index}
      overscan={8}
      scrollerProps={{ ...walk.listProps, role: 'tree', 'aria-label': 'Bookmarks' }}
    >
      {({ item: row, virtualItem: { index } }) => (
        <div className={cx('h-full px-2', row.depth === 0 && index > 0 && 'border-fore-500 border-t')}>
          <Row {...walk.entryProps(index)} row={row} search={search} isSelected={row.bookmark.id === selectedId} />
        </div>
      )}
    </VirtualizedList>
  )
}
