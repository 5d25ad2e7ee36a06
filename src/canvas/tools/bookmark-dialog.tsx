import { useStore } from '@tanstack/react-form'
import { useState } from 'react'
import { dispatch, getState } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { newUuid } from '@/core/values/ids'
import { addBookmarkAction, changeBookmarkAction } from '@/documents/operations/bookmark-operations'
import { type BookmarkRecord, selectDocumentBookmarks } from '@/documents/store/bookmarks'
import { getPageById } from '@/documents/store/pages-slice'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { DialogButtons, MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import { useAppForm } from '@/ui/kit/form/app-form'
import { FormRoot } from '@/ui/kit/form/fields'
import { fieldValidators, validateNotBlank, validateRequired } from '@/ui/kit/form/validators'
import { messageText } from '@/ui/messages/lookup'
import { messageCritical, messageSuccess } from '@/ui/toasts/toasts-slice'
import { PageNumberInput, usePageOfNumber, validatePageNumber } from './page-number-input'

interface BookmarkDialogProps {
  readonly documentKey: DocumentKey
  readonly pageCount: number
  /** From 1: the page in view */
  readonly currentPage: number
  /** To be edited; without one, a new bookmark is made. */
  readonly bookmark?: BookmarkRecord | undefined
  readonly title?: string
  readonly pageNumber?: number
  readonly parent?: string | null
  /** Among its siblings; by default the last one. */
  readonly position?: number | undefined
  readonly onClose: () => void
}

function nextIndex(documentId: string, parent: string | null): number {
  const siblings = selectDocumentBookmarks(getState(), documentId).filter((bookmark) => bookmark.parent === parent)
  return siblings.reduce((next, { index }) => Math.max(next, index + 1), 0)
}

async function addBookmark(
  { documentKey: { documentId }, parent: wanted = null, position }: BookmarkDialogProps,
  fields: Pick<BookmarkRecord, 'id' | 'title' | 'pageId'>,
): Promise<void> {
  // Somebody else may have deleted it meanwhile: nobody would see what lies below it.
  const isGone = wanted !== null && !selectDocumentBookmarks(getState(), documentId).some(({ id }) => id === wanted)
  const parent = isGone ? null : wanted
  const index = isGone || position === undefined ? nextIndex(documentId, parent) : position
  return dispatch(addBookmarkAction({ ...fields, documentId, parent, index, fitMode: 'full' }))
}

function BookmarkForm(props: BookmarkDialogProps) {
  const { documentKey, pageCount, currentPage, bookmark, title = '', pageNumber = currentPage, onClose } = props
  const { documentId } = documentKey
  const [start] = useState(() => {
    const index = bookmark && getPageById(bookmark.pageId)(getState())?.index
    // The id is the same in each try: the server may have the bookmark, though its answer was lost.
    const id = newUuid()
    return {
      id,
      title: bookmark?.title ?? title,
      pageId: bookmark?.pageId,
      pageNumber: String(index === undefined ? pageNumber : index + 1),
    }
  })
  const form = useAppForm({
    defaultValues: { title: start.title, pageNumber: start.pageNumber },
    async onSubmit({ value }) {
      if (!pageId) return
      const name = value.title.trim()
      try {
        if (bookmark) {
          const changes = {
            ...(name !== start.title && { title: name }),
            ...(pageId !== start.pageId && { pageId }),
          }
          await dispatch(changeBookmarkAction(documentId, bookmark.id, changes))
        } else await addBookmark(props, { id: start.id, title: name, pageId })
        messageSuccess(bookmark ? 'Bookmark updated' : 'Bookmark added')
        onClose()
      } catch (failure) {
        messageCritical(bookmark ? 'updating a bookmark' : 'adding a new bookmark', failure)
      }
    },
  })
  const pageId = usePageOfNumber(
    documentId,
    useStore(form.store, ({ values }) => values.pageNumber),
  )
  const kind = bookmark ? 'edit' : 'add'
  return (
    <form.AppForm>
      <FormRoot className="flex flex-col gap-4 p-5" onSubmit={() => form.handleSubmit()}>
        <Dialog.Title className="text-lg">{messageText(`canvas.bookmark.${kind}.form.title`)}</Dialog.Title>
        <form.AppField name="title" validators={fieldValidators({ validate: [validateRequired, validateNotBlank] })}>
          {(field) => (
            <field.LabelInputField autoFocus="select" label={messageText('canvas.bookmark.form.label.title')} />
          )}
        </form.AppField>
        <form.AppField name="pageNumber" validators={fieldValidators({ validate: validatePageNumber(pageCount) })}>
          {() => (
            <PageNumberInput label={messageText('canvas.bookmark.form.label.pageNumber')} currentPage={currentPage} />
          )}
        </form.AppField>
        <DialogButtons onCancel={onClose}>
          <form.Submit {...MAIN_BUTTON} allowNoChange>
            {messageText(`canvas.bookmark.${kind}.form.button.submit`)}
          </form.Submit>
        </DialogButtons>
      </FormRoot>
    </form.AppForm>
  )
}

/** Makes a bookmark, or changes one. */
export function BookmarkDialog(props: BookmarkDialogProps) {
  return (
    <Dialog.Root open onOpenChange={(isOpen) => !isOpen && props.onClose()}>
      <Dialog.Content size="sm" aria-describedby={undefined}>
        <BookmarkForm {...props} />
      </Dialog.Content>
    </Dialog.Root>
  )
}
