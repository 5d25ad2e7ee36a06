import { dispatch, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { deleteBookmarkAction } from '@/documents/operations/bookmark-operations'
import { type BookmarkRecord, selectDocumentBookmarks } from '@/documents/store/bookmarks'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { askUser } from '@/ui/kit/dialog/ask-user'
import { T, translate } from '@/ui/messages/lookup'
import { messageCritical, messageSuccess } from '@/ui/toasts/toasts-slice'
import { PanelHeaderButton } from '../panels/side-panel/panel-header-button'
import { AddBookmark, addBookmarkAt } from './add-bookmark'
import { requestBookmark, selectBookmark, useCanEditBookmarks, useSelectedBookmark } from './bookmark-choice'

async function askToDelete(bookmark: BookmarkRecord): Promise<void> {
  const isSure = await askUser({
    title: translate('canvas.bookmark.delete.form.title'),
    description: (
      <T t="canvas.bookmark.delete.form.description" bookmark={<b className="text-fore-100">{bookmark.title}</b>} />
    ),
    confirmText: translate('actions.confirm'),
  })
  if (!isSure) return
  try {
    await dispatch(deleteBookmarkAction(bookmark.documentId, bookmark.id))
    selectBookmark(null)
    messageSuccess('Bookmark deleted')
  } catch (failure) {
    messageCritical('deleting a bookmark', failure)
  }
}

const NOTHING_SELECTED = 'Go to a bookmark first'

interface BookmarkActionsProps {
  readonly documentKey: DocumentKey
}

/** In the header of the panel: a new bookmark, and what can be done with the one that was gone to */
export function BookmarkActions({ documentKey }: BookmarkActionsProps) {
  const selected = useSelectedBookmark(documentKey)
  const canEdit = useCanEditBookmarks(documentKey)
  const isEmpty = useStoreSelector((state) => selectDocumentBookmarks(state, documentKey.documentId).length === 0)
  if (!canEdit) return null
  const whyNot = selected ? undefined : NOTHING_SELECTED
  const add = { label: translate('canvas.bookmark.emptyState.button'), icon: ICON_DEFINITIONS.plus }
  return (
    <>
      {isEmpty ? (
        <PanelHeaderButton {...add} onClick={() => addBookmarkAt(documentKey, 'first')} />
      ) : (
        <AddBookmark documentKey={documentKey} trigger={<PanelHeaderButton {...add} />} />
      )}
      <PanelHeaderButton
        label={translate('canvas.bookmark.edit.form.title')}
        icon={ICON_DEFINITIONS.edit}
        whyNot={whyNot}
        onClick={() => selected && requestBookmark({ bookmarkId: selected.id })}
      />
      <PanelHeaderButton
        label="Delete bookmark"
        icon={ICON_DEFINITIONS.trash}
        whyNot={whyNot}
        onClick={() => selected && void askToDelete(selected)}
      />
    </>
  )
}
