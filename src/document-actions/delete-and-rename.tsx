import { lazyPart } from '@/core/async/load-part'
import { UnexpectedError } from '@/core/errors'
import { getHistory, pushLocation } from '@/core/navigation/browser-history'
import { rootRoute } from '@/core/navigation/routes'
import { getState } from '@/core/store/access'
import { selectUiValue } from '@/core/store/ui-state'
import { getCurrentUserId } from '@/core/user/current-user'
import { pluralize } from '@/core/values/text'
import {
  deleteDocumentsAction,
  deleteDocumentsPermanentlyAction,
  restoreDocumentsAction,
} from '@/documents/operations/trash'
import { showInTrash } from '@/documents/store/document-filters'
import { type DocumentRecord, isSharedWithMe, isTrashable } from '@/documents/store/document-records'
import { askUser } from '@/ui/kit/dialog/ask-user'
import { showDialog } from '@/ui/kit/dialog/shown-dialog'
import { withActions } from '@/ui/toasts/toast-actions'
import { messageCritical, messageInfo } from '@/ui/toasts/toasts-slice'

type Documents = readonly DocumentRecord[]

// ---- deleting ----

/** What can't be brought back; nothing when all can. */
export function getDeleteWarning(documents: Documents, userId: string): string | undefined {
  const count = documents.length
  const lost = documents.filter((document) => !isTrashable(document, userId))
  if (lost.length === 0) return undefined
  if (lost.length < count) return `${lost.length} of these can't be restored.`
  const shared = documents.filter((document) => isSharedWithMe(document, userId)).length
  if (shared === count) {
    return count === 1 ? "You'll lose access to this document." : `You'll lose access to all ${count} documents.`
  }
  if (shared > 0) return `None of these ${count} documents can be restored.`
  return count === 1
    ? 'This document will be deleted permanently.'
    : `All ${count} documents will be deleted permanently.`
}

/** What was chosen stays so while others are searched for, and would go along unseen. */
function getUnseenWarning(documents: Documents): string {
  const listed = selectUiValue('listedIds')(getState())
  const unseen = documents.filter(({ id }) => listed?.includes(id) === false).length
  // The name of a single one stands beside the button.
  return unseen > 0 && documents.length > 1 ? `The list doesn't show ${unseen} of these ${documents.length}. ` : ''
}

const UNDO_TIME = 10_000

function showDeleteUndoToast(documents: Documents): void {
  const [first] = documents
  const what = documents.length === 1 ? first?.title : `${documents.length} documents`
  const ids = documents.map(({ id }) => id)
  messageInfo(
    withActions(`${what} moved to Recently deleted`, {
      Undo: () => restoreDocumentsAction(ids),
      View() {
        showInTrash(ids)
        // From another screen, too.
        if (getHistory().location.pathname !== rootRoute()) pushLocation(rootRoute())
      },
    }),
    {
      timeout: UNDO_TIME,
    },
  )
}

async function deleteDocuments(documents: Documents): Promise<void> {
  const { trashed, failures } = await deleteDocumentsAction(documents.map(({ id }) => id))
  if (failures.length > 0) {
    const text = `${failures.length} ${pluralize('document', failures.length)} failed to delete`
    messageCritical('deleting documents', new UnexpectedError(text).withData({ failures }))
  }
  if (trashed.length > 0) showDeleteUndoToast(trashed)
}

/** Deletes at once what can be brought back, and asks before anything is lost. Tells whether it was done. */
export async function askToDelete(documents: Documents): Promise<boolean> {
  const title = `Delete ${pluralize('document', documents.length)}`
  const description = getUnseenWarning(documents) + (getDeleteWarning(documents, getCurrentUserId(getState())) ?? '')
  if (description && !(await askUser({ title, description, confirmText: 'Delete' }))) return false
  // It shows at once; the server may take its time.
  void deleteDocuments(documents)
  return true
}

export async function askToDeletePermanently(documents: Documents): Promise<boolean> {
  const [first] = documents
  const isOne = documents.length === 1
  const isConfirmed = await askUser({
    title: isOne ? `Delete "${first?.title}" permanently?` : `Delete ${documents.length} documents permanently?`,
    description: isOne
      ? 'This destroys the document and all its markups immediately — neither you nor Quillory support can bring it back.'
      : `${getUnseenWarning(documents)}This destroys them and all their markups immediately — neither you nor Quillory support can bring them back.`,
    confirmText: 'Delete permanently',
  })
  if (isConfirmed) await deleteDocumentsPermanentlyAction(documents.map(({ id }) => id))
  return isConfirmed
}

// ---- renaming ----

const RenameDialog = lazyPart(async () => (await import('./rename-dialog')).RenameDialog)

export const askToRename = (document: DocumentRecord, longestTitle?: number): void =>
  showDialog((props) => <RenameDialog document={document} longestTitle={longestTitle} {...props} />)
