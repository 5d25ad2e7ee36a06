import { type KeyboardEvent, useRef, useState } from 'react'
import { getHistory } from '@/core/navigation/browser-history'
import { useStoreSelector } from '@/core/store/access'
import { showFolder } from '@/documents/store/document-filters'
import { type DocumentRecord, isCloudDocument } from '@/documents/store/document-records'
import { isTagFolderMode } from '@/documents/store/tag-folders'
import { ACTIVE_ENTRY, useListWalk } from '@/ui/kit/list/use-list-walk'
import { VirtualGrid, type VirtualGridHandle } from '@/ui/kit/list/virtual-grid'
import { cx } from '@/ui/style/class-names'
import { documentIdsDrag } from '../tag-folders/folder-drop'
import { useSelectedIds } from '../tag-folders/selected-ids'
import { type FolderEntry, folderLabel, TagFolder } from '../tag-folders/tag-folder'
import { useEntryActions } from './document-actions'
import { DocumentRow, MobileDocumentRow } from './document-row'
import { DocumentTile } from './document-tile'
import { EntriesMenu } from './entries-menu'
import { useSteadyClicks } from './entry-gestures'
import type { RowSize } from './row-columns'
import { extendSelection, NO_SELECTION, type SelectionProps, selectAll } from './selection'

export type Entry = DocumentRecord | FolderEntry
const isFolder = (entry: Entry | undefined): entry is FolderEntry => entry !== undefined && 'path' in entry
const idOf = ({ id }: Entry) => id

/** Documents and folders beside each other, or below */
interface EntryLayout {
  readonly isList: boolean
  readonly size: RowSize
  readonly columns: number
  readonly columnWidth: number
  readonly rowHeight: number
  readonly isMobile: boolean
}

interface DocumentEntriesProps extends SelectionProps {
  /** Folders first */
  readonly entries: readonly Entry[]
  readonly documentIds: readonly string[]
  readonly layout: EntryLayout
}

const STEPS: Readonly<Record<string, (columns: number) => number>> = {
  ArrowUp: (columns) => -columns,
  ArrowDown: (columns) => columns,
  ArrowLeft: () => -1,
  ArrowRight: () => 1,
}

/** What the mouse does with Shift and Ctrl, by keys */
function useEntryWalk({ entries, documentIds, layout, selection, setSelection }: DocumentEntriesProps) {
  const { open, batch } = useEntryActions()
  const { columns } = layout
  const grid = useRef<VirtualGridHandle>(null)

  function extend(index: number, next: number): void {
    const [from, to] = [entries[index], entries[next]]
    if (!from || !to) return
    walk.go(next)
    if (!isFolder(from) && !isFolder(to)) setSelection((current) => extendSelection(current, from.id, to.id))
  }
  function handleKey({ key, ctrlKey, metaKey, shiftKey }: KeyboardEvent, index: number): boolean {
    const entry = entries[index]
    const step = STEPS[key]?.(columns)
    if ((ctrlKey || metaKey) && key === 'a') setSelection((current) => selectAll(current, documentIds))
    else if (key === 'Escape' && selection.ids.size > 0) setSelection(() => NO_SELECTION)
    else if (key === ' ' && entry && !isFolder(entry)) batch(entry.id, shiftKey)
    else if (shiftKey && step) extend(index, index + step)
    else return false
    return true
  }
  const walk = useListWalk({
    count: entries.length,
    columns,
    reveal: (index) => grid.current?.reveal(index),
    press(index) {
      const entry = entries[index]
      if (isFolder(entry)) showFolder(entry.path)
      else if (entry) open(entry.id)
    },
    // Entries know gestures of their own.
    click: null,
    onKey: handleKey,
  })
  return { grid, walk }
}

/** How far which list was scrolled last: the browser's Back leads there again. */
let left = { list: '', top: 0 }

export function DocumentEntries(props: DocumentEntriesProps) {
  const { entries, layout, selection, setSelection } = props
  const { isList, size, columns, columnWidth, rowHeight, isMobile } = layout
  const { grid, walk } = useEntryWalk(props)
  const steadyClicks = useSteadyClicks()
  const getSelected = useSelectedIds()
  const canDrag = useStoreSelector(isTagFolderMode)
  const isSelecting = selection.ids.size > 0
  // Another visit, a search or another layout makes another list of it.
  const nameList = () => [getHistory().location.key, entries.length, rowHeight].join(' ')
  const [initialOffset] = useState(() => (left.list === nameList() ? left.top : 0))

  function drawDocument(document: DocumentRecord) {
    const entry = { document, isSelected: selection.ids.has(document.id) }
    if (!isList) {
      return <DocumentTile {...entry} isSelecting={isSelecting} columnWidth={columnWidth} isTouch={isMobile} />
    }
    return isMobile ? (
      <MobileDocumentRow {...entry} isSelecting={isSelecting} size={size} />
    ) : (
      <DocumentRow {...entry} size={size} />
    )
  }
  function draw(entry: Entry, index: number) {
    const option = {
      ...walk.entryProps(index),
      role: 'option',
      'aria-selected': selection.ids.has(entry.id),
      'aria-label': isFolder(entry) ? `Folder "${folderLabel(entry)}"` : `Document "${entry.title}"`,
      className: cx('h-full contain-strict', !isList && 'rounded-2xl p-px', ACTIVE_ENTRY),
    }
    if (isFolder(entry)) {
      return (
        <div {...option}>
          <TagFolder folder={entry} size={isList ? size : undefined} isMobile={isMobile} />
        </div>
      )
    }
    return (
      <div
        {...option}
        data-document={entry.id}
        {...(canDrag && isCloudDocument(entry) && documentIdsDrag(entry.id, getSelected))}
      >
        {drawDocument(entry)}
      </div>
    )
  }
  const list = (
    <VirtualGrid
      _ref={grid}
      items={entries}
      getKey={idOf}
      columns={columns}
      rowHeight={rowHeight}
      initialOffset={initialOffset}
      scrollerProps={{
        ...walk.listProps,
        ...steadyClicks,
        onScroll({ currentTarget }) {
          left = { list: nameList(), top: currentTarget.scrollTop }
        },
        role: 'listbox',
        'aria-label': 'Documents',
        'aria-multiselectable': true,
      }}
    >
      {draw}
    </VirtualGrid>
  )
  // A finger that rests on an entry chooses it.
  return isMobile ? list : <EntriesMenu {...{ selection, setSelection }}>{list}</EntriesMenu>
}
