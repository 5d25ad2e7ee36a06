import { useState } from 'react'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { deleteBookmarkAction } from '@/documents/operations/bookmark-operations'
import { type BookmarkRecord, selectDocumentBookmarks } from '@/documents/store/bookmarks'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Button } from '@/ui/kit/button/button'
import { ConfirmDialog } from '@/ui/kit/dialog/confirm-dialog'
import { getEditorTranslation, T } from '@/ui/messages/lookup'
import { messageCritical, messageSuccess } from '@/ui/toasts/toasts-slice'
import { PanelHeaderButton } from '../panels/side-panel/panel-header-button'
import { AddBookmark, addBookmarkAt } from './add-bookmark'
import { requestBookmark, selectBookmark, useCanEditBookmarks, useSelectedBookmark } from './bookmark-choice'

interface DeleteBookmarkProps {
  /** None while the dialog is closed */
  readonly bookmark: BookmarkRecord | undefined
  readonly onClose: () => void
}

function DeleteBookmark({ bookmark, onClose }: DeleteBookmarkProps) {
  const [isBusy, setIsBusy] = useState(false)
  const remove = async () => {
    if (!bookmark) return
    setIsBusy(true)
    try {
      await dispatch(deleteBookmarkAction(bookmark))
      selectBookmark(null)
      messageSuccess('Bookmark deleted')
      onClose()
    } catch (failure) {
      messageCritical('deleting a bookmark', failure)
    }
    setIsBusy(false)
  }
  return (
    <ConfirmDialog.Root open={bookmark !== undefined} onOpenChange={(isOpen) => isOpen || onClose()}>
      <ConfirmDialog.Content className="w-90">
        <ConfirmDialog.Title>{getEditorTranslation('canvas.bookmark.delete.form.title')}</ConfirmDialog.Title>
        <ConfirmDialog.Description className="mt-2 mb-4 text-sm text-fore-200">
          <T
            t="canvas.bookmark.delete.form.description"
            bookmark={<b className="text-fore-100">{bookmark?.title}</b>}
          />
        </ConfirmDialog.Description>
        <div className="flex justify-end gap-2">
          <ConfirmDialog.DefaultCancelButton>
            {getEditorTranslation('actions.cancel')}
          </ConfirmDialog.DefaultCancelButton>
          <Button cta variant="plain" shape="pill" color="danger" loading={isBusy} onClick={remove}>
            {getEditorTranslation('actions.confirm')}
          </Button>
        </div>
      </ConfirmDialog.Content>
    </ConfirmDialog.Root>
  )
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
  const [deleted, setDeleted] = useState<BookmarkRecord>()
  if (!canEdit) return null
  const whyNot = selected ? undefined : NOTHING_SELECTED
  const add = { label: getEditorTranslation('canvas.bookmark.emptyState.button'), icon: ICON_DEFINITIONS.plus }
  return (
    <>
      {isEmpty ? (
        <PanelHeaderButton {...add} onClick={() => addBookmarkAt(documentKey, 'first')} />
      ) : (
        <AddBookmark documentKey={documentKey} trigger={<PanelHeaderButton {...add} />} />
      )}
      <PanelHeaderButton
        label={getEditorTranslation('canvas.bookmark.edit.form.title')}
        icon={ICON_DEFINITIONS.edit}
        whyNot={whyNot}
        onClick={() => selected && requestBookmark({ bookmarkId: selected.id })}
      />
      <PanelHeaderButton
        label="Delete bookmark"
        icon={ICON_DEFINITIONS.trash}
        whyNot={whyNot}
        onClick={() => setDeleted(selected)}
      />
      <DeleteBookmark bookmark={deleted} onClose={() => setDeleted(undefined)} />
    </>
  )
}
