import { type CSSProperties, useMemo, useRef, useState } from 'react'
import { getGridSize } from '@/account/settings'
import { updateGridSizeAction } from '@/account/settings-changes'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { useMergedRefs } from '@/core/hooks/refs'
import { useLatestRef } from '@/core/hooks/values'
import { pushLocation } from '@/core/navigation/browser-history'
import { documentRoute } from '@/core/navigation/routes'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import { getCurrentUserId, isGuestUserId } from '@/core/user/current-user'
import { EMPTY_ARRAY } from '@/core/values/lists'
import { getFolderPath, isTrashView } from '@/documents/store/document-filters'
import { getDocumentEntries } from '@/documents/store/documents-slice'
import { getTagFolder, isTagFolderMode } from '@/documents/store/tag-folders'
import { useColumns } from '@/ui/kit/list/virtual-grid'
import { cx } from '@/ui/style/class-names'
import type { DashboardStatus } from '../empty-states/dashboard-status'
import { EMPTY_STATES } from '../empty-states/empty-states'
import { LoadingDocuments } from '../empty-states/loading-documents'
import { OutdatedNote } from '../empty-states/outdated-note'
import { type FolderEntry, folderEntries } from '../tag-folders/tag-folder'
import { type EntryActions, EntryActionsContext } from './document-actions'
import { DocumentEntries, type Entry } from './document-entries'
import { parseLayout, ROW_HEIGHTS, selectLayoutValue } from './layout-choice'
import { GridDocumentViewHead, ListDocumentViewHead } from './list-header'
import { PullToRefresh } from './pull-to-refresh'
import {
  isAllSelected,
  type SelectionProps,
  selectAll,
  selectDocuments,
  selectOnly,
  selectRange,
  toggleSelected,
} from './selection'
import { TagsRoom, tagsNeed } from './tags-room'

interface DocumentsListProps extends SelectionProps {
  readonly documentIds: readonly string[]
  readonly status: DashboardStatus | undefined
  /** Under a finger, documents open at a tap, and there is no head. */
  readonly isMobile: boolean
}

/** The same for as long as the list is there, so that entries aren't drawn anew for them */
function useActions({ documentIds, setSelection }: DocumentsListProps): EntryActions {
  const latest = useLatestRef({ documentIds, setSelection })
  const [actions] = useState(
    (): EntryActions => ({
      open(documentId) {
        // What was deleted is brought back before it is read again.
        if (isTrashView(getState())) latest.current.setSelection(() => selectDocuments([documentId]))
        else pushLocation(documentRoute({ documentId }))
      },
      select: (id) => latest.current.setSelection((current) => selectOnly(current, id)),
      batch(id, isRange) {
        const { documentIds: shown, setSelection: change } = latest.current
        change((current) => (isRange ? selectRange(current, id, shown) : toggleSelected(current, id)))
      },
    }),
  )
  return actions
}

/** Folders within the one that is shown, and the way out of it */
function useFolders(): readonly FolderEntry[] {
  const path = useStoreSelector(getFolderPath)
  const folder = useStoreSelector((state) =>
    isTagFolderMode(state) && !isTrashView(state) ? getTagFolder(state, path) : undefined,
  )
  return useMemo(() => (folder ? folderEntries(path, Object.keys(folder)) : EMPTY_ARRAY), [path, folder])
}

/** The width of tiles follows the hand, and is kept where that lets go. */
function useColumnWidth() {
  const kept = useStoreSelector(getGridSize)
  const [pulled, setPulled] = useState<number | null>(null)
  const resize = (width: number, isFinal: boolean) => {
    setPulled(width)
    const finish = () => setPulled(null)
    if (isFinal) void dispatch(updateGridSizeAction(width)).then(finish, finish)
  }
  return [pulled ?? kept, resize] as const
}

/** The documents of a view, as lines or tiles */
export function DocumentsList(props: DocumentsListProps) {
  const { documentIds, status, selection, setSelection, isMobile } = props
  const documents = useStoreSelector(getDocumentEntries)
  const isGuest = isGuestUserId(useStoreSelector(getCurrentUserId))
  const layoutValue = useStoreSelector(selectLayoutValue)
  const { isList, size } = parseLayout(layoutValue)
  const [columnWidth, resize] = useColumnWidth()
  const [measure, columns] = useColumns(isList ? undefined : columnWidth)
  const [tagsRoom, setTagsRoom] = useState(0)
  const measureTags = useResizeObserverRef<HTMLDivElement>(([entry]) => setTagsRoom(entry?.contentRect.width ?? 0))
  const body = useRef<HTMLDivElement>(null)
  const folders = useFolders()
  const entries = useMemo(
    (): readonly Entry[] => [...folders, ...documentIds.flatMap((id) => documents[id] ?? [])],
    [folders, documentIds, documents],
  )
  // Of all documents, not of those that are shown: the columns stand still while somebody types into the search.
  const needOfTags = useMemo(() => tagsNeed(Object.values(documents)), [documents])
  const rowHeight = isList ? ROW_HEIGHTS[size][isMobile ? 'mobile' : 'wide'] : Math.round(columnWidth / 2)
  const isAll = isAllSelected(selection, documentIds)
  const head = {
    isAllSelected: isAll,
    isPartlySelected: selection.ids.size > 0 && !isAll,
    onSelectAll: (isOn: boolean) => setSelection((current) => selectAll(current, isOn ? documentIds : [])),
  }
  // Where there are folders to go on to, nothing is missing.
  const EmptyState =
    status && status !== 'loading' && folders.every(({ isBack }) => isBack) ? EMPTY_STATES[status] : undefined
  const hasEntries = entries.length > 0 && status !== 'loading'
  return (
    <EntryActionsContext value={useActions(props)}>
      <div
        className="@container flex min-h-0 flex-1 flex-col px-2"
        style={{ '--tags-need': `${needOfTags}px` } as CSSProperties}
      >
        {!isMobile && status !== 'empty' && (
          <div className="border-fore-500 border-b">
            {isList ? (
              <ListDocumentViewHead size={size} measureTags={measureTags} {...head} />
            ) : (
              <GridDocumentViewHead columnWidth={columnWidth} setColumnWidth={resize} {...head} />
            )}
          </div>
        )}
        <OutdatedNote />
        <div
          ref={useMergedRefs(measure, body)}
          className={cx('relative flex min-h-0 flex-1 flex-col', !isList && 'pt-2')}
        >
          {status === 'loading' && <LoadingDocuments rowHeight={rowHeight} columns={columns} />}
          {!isGuest && <PullToRefresh container={body} />}
          {hasEntries && (
            <div className={EmptyState ? 'shrink-0' : 'min-h-0 flex-1'} style={{ height: EmptyState && rowHeight }}>
              <TagsRoom value={tagsRoom}>
                <DocumentEntries
                  key={layoutValue}
                  entries={entries}
                  documentIds={documentIds}
                  layout={{ isList, size, columns, columnWidth, rowHeight, isMobile }}
                  selection={selection}
                  setSelection={setSelection}
                />
              </TagsRoom>
            </div>
          )}
          {EmptyState && (
            <div data-empty-list className="min-h-0 flex-1 overflow-auto">
              <EmptyState />
            </div>
          )}
        </div>
      </div>
    </EntryActionsContext>
  )
}
