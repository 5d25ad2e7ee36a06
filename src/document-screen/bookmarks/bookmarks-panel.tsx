import { useEffect, useMemo, useRef, useState } from 'react'
import { BookmarkDialog } from '@/canvas/tools/tool-dialogs'
import { useViewport } from '@/canvas/viewport/viewport-context'
import { useStableCallback } from '@/core/hooks/callbacks'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { selectUiValue } from '@/core/store/ui-state'
import type { DocumentKey } from '@/core/values/document-keys'
import { ensureDocumentBookmarks } from '@/documents/operations/bookmark-operations'
import {
  type BookmarkRecord,
  getBookmark,
  getBookmarkStatus,
  selectDocumentBookmarks,
} from '@/documents/store/bookmarks'
import { isCloudDocument } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Button } from '@/ui/kit/button/button'
import { ProgressBarSkeleton } from '@/ui/kit/progress'
import { translate } from '@/ui/messages/lookup'
import { EmptyState } from '../panels/empty-state'
import { PanelConfig, PanelOption } from '../panels/side-panel/panel-config'
import { PanelHeaderPortal } from '../panels/side-panel/panel-header'
import { PanelSearchInput } from '../panels/side-panel/panel-search-input'
import { AddBookmark, AddBookmarkButton, addBookmarkAt } from './add-bookmark'
import {
  type BookmarkRequest,
  requestBookmark,
  selectBookmark,
  setOpenBookmarks,
  useCanEditBookmarks,
  useSelectedBookmark,
} from './bookmark-choice'
import { BookmarkList } from './bookmark-list'
import { bookmarkRows, groupBookmarks, searchBookmarks } from './bookmark-tree'
import { goToBookmark } from './go-to-bookmark'

interface BookmarksPanelProps {
  readonly documentKey: DocumentKey
}

/** Those of a cloud document come from the server; it may fail to answer. */
function useLoadedBookmarks({ documentId }: DocumentKey) {
  const bookmarks = useStoreSelector((state) => selectDocumentBookmarks(state, documentId))
  const status = useStoreSelector(getBookmarkStatus(documentId))
  const isCloud = useStoreSelector((state) => isCloudDocument(getDocumentById(documentId)(state)))
  const [hasFailed, setHasFailed] = useState(false)
  const load = () => {
    setHasFailed(false)
    dispatch(ensureDocumentBookmarks(documentId)).catch((failure) => {
      console.error('Loading bookmarks failed', failure)
      setHasFailed(true)
    })
  }
  const isMissing = isCloud && status === undefined && !hasFailed
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once for each document
  useEffect(() => {
    if (isMissing) load()
  }, [documentId, isMissing])
  return {
    bookmarks,
    isLoading: status === 'inProgress' && bookmarks.length === 0,
    retry: hasFailed ? load : undefined,
  }
}

/** The user wants to see what they have just made. Others may make some, too, and nobody wants to be led away by them. */
function useMadeBookmark(bookmarks: readonly BookmarkRecord[], onMade: (bookmark: BookmarkRecord) => void): void {
  const request = useStoreSelector(selectUiValue('bookmarkRequest'))
  const isExpected = useRef(false)
  const before = useRef(bookmarks)
  const notice = useStableCallback(onMade)
  useEffect(() => {
    const known = new Set(before.current.map(({ id }) => id))
    const [made, other] = bookmarks.filter(({ id }) => !known.has(id))
    if (isExpected.current && made && !other) notice(made)
    before.current = bookmarks
    // The dialog may be gone by the time that the bookmark is seen here.
    isExpected.current = request ? 'parent' in request : false
  }, [bookmarks, request, notice])
}

/** Which branches are open: those that the user opens, and those that lead to what is searched */
function useBookmarkTree(bookmarks: readonly BookmarkRecord[], search: string) {
  const openIds = useStoreSelector(selectUiValue('openBookmarkIds'))
  const expanded = useMemo(() => new Set(openIds), [openIds])
  const found = useMemo(() => searchBookmarks(bookmarks, search), [bookmarks, search])
  const groups = useMemo(() => groupBookmarks(found.matches), [found])
  const rows = useMemo(() => bookmarkRows(groups, expanded), [groups, expanded])
  useEffect(() => {
    if (found.ancestors.size > 0) setOpenBookmarks(found.ancestors)
  }, [found])
  useMadeBookmark(bookmarks, ({ id, parent }) => {
    if (parent) setOpenBookmarks.add(parent)
    selectBookmark(id)
  })
  const parents = [...groups.keys()].filter((id) => id !== null)
  return {
    rows,
    isAllExpanded: parents.length > 0 && parents.every((id) => expanded.has(id)),
    isAllCollapsed: !parents.some((id) => expanded.has(id)),
    expandAll: (isOn: boolean) => setOpenBookmarks(new Set(isOn ? parents : [])),
    toggle: ({ id }: BookmarkRecord) => setOpenBookmarks.toggle(id),
  }
}

interface RequestedDialogProps extends BookmarksPanelProps {
  readonly request: BookmarkRequest
}

function RequestedDialog({ documentKey, request }: RequestedDialogProps) {
  const viewport = useViewport()
  const pageCount = useStoreSelector((state) => getDocumentPageIds(documentKey)(state).length)
  const bookmark = useStoreSelector(
    getBookmark(documentKey.documentId, 'bookmarkId' in request ? request.bookmarkId : ''),
  )
  const isGone = 'bookmarkId' in request && !bookmark
  useEffect(() => {
    // Somebody else has deleted it: what is typed here would make another one.
    if (isGone) requestBookmark(null)
  }, [isGone])
  if (isGone) return null
  return (
    <BookmarkDialog
      documentKey={documentKey}
      pageCount={pageCount}
      currentPage={(viewport?.viewer.getCurrentPage() ?? 0) + 1}
      bookmark={bookmark}
      {...('parent' in request && request)}
      onClose={() => requestBookmark(null)}
    />
  )
}

/** The outline of a document: the way to its chapters, which some may also change */
export function BookmarksPanel({ documentKey }: BookmarksPanelProps) {
  const viewport = useViewport()
  const canEdit = useCanEditBookmarks(documentKey)
  const selected = useSelectedBookmark(documentKey)
  const request = useStoreSelector(selectUiValue('bookmarkRequest'))
  const { bookmarks, isLoading, retry } = useLoadedBookmarks(documentKey)
  const [search, setSearch] = useState('')
  const tree = useBookmarkTree(bookmarks, search)
  const isEmpty = tree.rows.length === 0

  const go = (bookmark: BookmarkRecord) => {
    if (viewport) goToBookmark(bookmark, viewport.viewer)
    selectBookmark(bookmark.id)
  }
  return (
    <div className="flex size-full min-h-0 flex-col">
      {(!isEmpty || search !== '') && (
        <PanelHeaderPortal
          headerClassName="flex items-center gap-1"
          bodyClassName="flex shrink-0 items-center gap-1 px-3 pb-2"
        >
          <PanelSearchInput value={search} onValueChange={setSearch} />
          <PanelConfig whyNot={isEmpty ? translate('canvas.bookmark.noMatch.title') : undefined}>
            <PanelOption
              label={translate('canvas.bookmark.filter.expandAll')}
              value={tree.isAllExpanded}
              onValueChange={tree.expandAll}
            />
            <PanelOption
              label={translate('canvas.bookmark.filter.collapseAll')}
              value={tree.isAllCollapsed}
              onValueChange={(isOn) => tree.expandAll(!isOn)}
            />
          </PanelConfig>
        </PanelHeaderPortal>
      )}
      {isEmpty ? (
        <NoBookmarks
          isLoading={isLoading}
          retry={retry}
          isSearched={search !== ''}
          onAdd={canEdit ? () => addBookmarkAt(documentKey, 'last') : undefined}
        />
      ) : (
        <>
          <div className="min-h-0 flex-1">
            <BookmarkList rows={tree.rows} search={search} selectedId={selected?.id} onToggle={tree.toggle} onGo={go} />
          </div>
          {canEdit && (
            <footer className="shrink-0 border-fore-500 border-t p-2">
              <AddBookmark documentKey={documentKey} trigger={<AddBookmarkButton />} />
            </footer>
          )}
        </>
      )}
      {canEdit && request && <RequestedDialog documentKey={documentKey} request={request} />}
    </div>
  )
}

interface NoBookmarksProps {
  readonly isLoading: boolean
  readonly retry: (() => void) | undefined
  readonly isSearched: boolean
  readonly onAdd: (() => void) | undefined
}

function NoBookmarks({ isLoading, retry, isSearched, onAdd }: NoBookmarksProps) {
  if (isLoading) {
    return (
      <EmptyState.Root>
        <EmptyState.Icon icon={ICON_DEFINITIONS.bookmark} />
        <EmptyState.Title>{translate('canvas.bookmark.loading.title')}</EmptyState.Title>
        <ProgressBarSkeleton className="w-40" />
      </EmptyState.Root>
    )
  }
  if (retry) {
    return (
      <EmptyState.Root>
        <EmptyState.Icon icon={ICON_DEFINITIONS.warning} />
        <EmptyState.Title>The bookmarks could not be loaded</EmptyState.Title>
        <Button outline ghost size="sm" onClick={retry}>
          Try again
        </Button>
      </EmptyState.Root>
    )
  }
  const state = isSearched ? 'noMatch' : 'emptyState'
  return (
    <EmptyState.Root>
      <EmptyState.Icon icon={ICON_DEFINITIONS.bookmark} />
      <EmptyState.Title>{translate(`canvas.bookmark.${state}.title`)}</EmptyState.Title>
      <EmptyState.Description>{translate(`canvas.bookmark.${state}.description`)}</EmptyState.Description>
      {!isSearched && onAdd && <AddBookmarkButton onClick={onAdd} />}
    </EmptyState.Root>
  )
}
