import { type KeyboardEvent, useMemo, useRef, useState } from 'react'
import { getGridSize } from '@/account/settings'
import { updateGridSizeAction } from '@/account/settings-changes'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { useMergedRefs } from '@/core/hooks/refs'
import { useLatestRef } from '@/core/hooks/values'
import { pushLocation } from '@/core/navigation/browser-history'
import { documentRoute } from '@/core/navigation/routes'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { getCurrentUserId, isGuestUserId } from '@/core/user/current-user'
import type { DocumentRecord } from '@/documents/store/document-records'
import { getDocumentEntries } from '@/documents/store/documents-slice'
import { ACTIVE_ENTRY, useListWalk } from '@/ui/kit/list/use-list-walk'
import { useColumns, VirtualGrid, type VirtualGridHandle } from '@/ui/kit/list/virtual-grid'
import { cx } from '@/ui/style/class-names'
import type { DashboardStatus } from '../empty-states/dashboard-status'
import { EMPTY_STATES } from '../empty-states/empty-states'
import { LoadingDocuments } from '../empty-states/loading-documents'
import { type EntryActions, EntryActionsContext } from './document-actions'
import { DocumentRow, MobileDocumentRow } from './document-row'
import { DocumentTile } from './document-tile'
import { parseLayout, ROW_HEIGHTS, selectLayoutValue } from './layout-choice'
import { GridDocumentViewHead, ListDocumentViewHead } from './list-header'
import { PullToRefresh } from './pull-to-refresh'
import {
  extendSelection,
  isAllSelected,
  NO_SELECTION,
  type Selection,
  selectAll,
  selectOnly,
  selectRange,
  toggleSelected,
} from './selection'
import { TagsRoom } from './tags-room'

interface DocumentsListProps {
  readonly documentIds: readonly string[]
  readonly status: DashboardStatus | undefined
  readonly selection: Selection
  readonly setSelection: (change: (current: Selection) => Selection) => void
  /** Under a finger, documents open at a tap, and there is no head. */
  readonly isMobile: boolean
}

const openDocument = (documentId: string) => pushLocation(documentRoute({ documentId }))
const idOf = ({ id }: DocumentRecord) => id

const ARROWS: Readonly<Record<string, 1 | -1>> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 }

/** What the selection can do, by pointer and by keys */
function useSelectionActions({ documentIds, setSelection }: DocumentsListProps) {
  const shown = useLatestRef(documentIds)
  const change = useLatestRef(setSelection)
  const [actions] = useState(
    (): EntryActions => ({
      open: openDocument,
      select: (id) => change.current((current) => selectOnly(current, id)),
      batch: (id, isRange) =>
        change.current((current) => (isRange ? selectRange(current, id, shown.current) : toggleSelected(current, id))),
    }),
  )
  return actions
}

/** The documents of a view, as lines or tiles */
export function DocumentsList(props: DocumentsListProps) {
  const { documentIds, status, selection, setSelection, isMobile } = props
  const entries = useStoreSelector(getDocumentEntries)
  const layout = useStoreSelector(selectLayoutValue)
  const { isList, size } = parseLayout(layout)
  const gridSize = useStoreSelector(getGridSize)
  const [draggedWidth, setDraggedWidth] = useState<number | null>(null)
  const columnWidth = draggedWidth ?? gridSize
  const [measure, columns] = useColumns(isList ? undefined : columnWidth)
  const grid = useRef<VirtualGridHandle>(null)
  const body = useRef<HTMLDivElement>(null)
  const [tagsRoom, setTagsRoom] = useState(0)
  const measureTags = useResizeObserverRef<HTMLDivElement>(([entry]) => setTagsRoom(entry?.contentRect.width ?? 0))
  const isGuest = isGuestUserId(useStoreSelector(getCurrentUserId))
  const actions = useSelectionActions(props)
  const documents = useMemo(() => documentIds.flatMap((id) => entries[id] ?? []), [documentIds, entries])
  const isSelecting = selection.ids.size > 0
  const isAll = isAllSelected(selection, documentIds)

  function handleKey(event: KeyboardEvent, index: number): boolean {
    const id = documentIds[index]
    if (id === undefined) return false
    const isCommand = event.ctrlKey || event.metaKey
    if (isCommand && event.key === 'a') setSelection((current) => selectAll(current, documentIds))
    else if (event.key === 'Escape' && isSelecting) setSelection(() => NO_SELECTION)
    else if (event.key === ' ') actions.batch(id, event.shiftKey)
    else if (event.shiftKey && ARROWS[event.key]) {
      const step = (ARROWS[event.key] ?? 0) * (event.key.endsWith('Up') || event.key.endsWith('Down') ? columns : 1)
      const next = documentIds[index + step]
      if (next === undefined) return true
      setSelection((current) => extendSelection(current, id, next))
      walk.go(index + step)
    } else return false
    return true
  }
  const walk = useListWalk({
    count: documents.length,
    columns,
    reveal: (index) => grid.current?.reveal(index),
    press: (index) => documentIds[index] && openDocument(documentIds[index]),
    onKey: handleKey,
  })

  const selectAllProps = {
    isAllSelected: isAll,
    isPartlySelected: isSelecting && !isAll,
    onSelectAll: (isOn: boolean) => setSelection((current) => selectAll(current, isOn ? documentIds : [])),
  }
  function resize(width: number, isFinal: boolean) {
    setDraggedWidth(width)
    if (isFinal) void dispatch(updateGridSizeAction(width)).finally(() => setDraggedWidth(null))
  }
  const rowHeight = isList ? ROW_HEIGHTS[size][isMobile ? 'mobile' : 'wide'] : Math.round(columnWidth / 2)
  const EmptyState = status && status !== 'loading' ? EMPTY_STATES[status] : undefined

  function draw(document: DocumentRecord, index: number) {
    const entry = { document, isSelected: selection.ids.has(document.id), isSelecting }
    const Row = isMobile ? MobileDocumentRow : DocumentRow
    return (
      // biome-ignore lint/a11y/useFocusableInteractive: the list has the focus for all of them.
      <div
        role="option"
        id={walk.entryId(index)}
        aria-selected={entry.isSelected}
        aria-label={`Document "${document.title}"`}
        data-active={index === walk.active || undefined}
        className={cx('h-full contain-strict', !isList && 'rounded-2xl p-px', ACTIVE_ENTRY)}
        onPointerDown={() => walk.setActive(index)}
      >
        {isList ? (
          <Row {...entry} size={size} />
        ) : (
          <DocumentTile {...entry} columnWidth={columnWidth} isTouch={isMobile} />
        )}
      </div>
    )
  }
  return (
    <EntryActionsContext value={actions}>
      <div className="@container flex min-h-0 flex-1 flex-col px-2">
        {!isMobile && status !== 'empty' && (
          <div className="border-b border-fore-500">
            {isList ? (
              <ListDocumentViewHead size={size} measureTags={measureTags} {...selectAllProps} />
            ) : (
              <GridDocumentViewHead columnWidth={columnWidth} setColumnWidth={resize} {...selectAllProps} />
            )}
          </div>
        )}
        <div ref={useMergedRefs(measure, body)} className={cx('relative min-h-0 flex-1', !isList && 'pt-2')}>
          {status === 'loading' && <LoadingDocuments rowHeight={rowHeight} columns={columns} />}
          {EmptyState && (
            <div className="h-full overflow-auto">
              <EmptyState />
            </div>
          )}
          {!isGuest && <PullToRefresh container={body} />}
          {!status && (
            <TagsRoom value={tagsRoom}>
              <VirtualGrid
                key={layout}
                _ref={grid}
                items={documents}
                getKey={idOf}
                columns={columns}
                rowHeight={rowHeight}
                scrollerProps={{
                  ...walk.listProps,
                  role: 'listbox',
                  'aria-label': 'Documents',
                  'aria-multiselectable': true,
                }}
              >
                {draw}
              </VirtualGrid>
            </TagsRoom>
          )}
        </div>
      </div>
    </EntryActionsContext>
  )
}
