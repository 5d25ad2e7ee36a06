import { getIsCurrentUserAnonymous } from '@/account/profile'
import { delayResolve } from '@/core/async/calls'
import { hasStatus, NetworkRequestError, UnexpectedError } from '@/core/errors'
import { dispatch, getState } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { getConsumedLink, removeConsumedLink } from '@/services/account'
import {
  deleteDocument,
  deleteDocumentPermanently,
  emptyDeletedDocuments,
  fetchAllDeletedDocuments,
  restoreDocument,
} from '@/services/document-requests'
import { logCriticalError, messageCritical, messageError, messageInfo } from '@/ui/toasts/toasts-slice'
import {
  type DocumentApiRecord,
  type DocumentRecord,
  documentFromApi,
  isCloudDocument,
  isDocumentDeleted,
  isLocallyDeleted,
  isTrashable,
} from '../store/document-records'
import {
  changeDocument,
  findDocument,
  getDeletedFetchStatus,
  getDocumentEntries,
  getStaleDeletedIds,
  markDocumentsDeleted,
  restoreDeletedDocuments,
  revertDocument,
  setDeletedFetchStatus,
  setDeletedFromFetch,
  setStaleDeletedIds,
} from '../store/documents-slice'
import { removeDocumentTabs } from '../store/tabs'
import { fetchDocumentsAction } from './document-fetching'
import { purgeDocuments, removeDocumentAction, withoutPages } from './local-removal'
import { forEachDocument } from './many-documents'

const findDocuments = (ids: readonly string[]) => ids.flatMap((id) => findDocument(id) ?? [])
const currentUserId = () => getCurrentUser(getState()).id

// ---- deleting ----

/** Moves them into the trash here; the server is told by whoever calls this. */
function moveToTrash(documentIds: readonly string[]): void {
  markDocumentsDeleted(documentIds, Date.now())
  for (const id of documentIds) dispatch(removeDocumentTabs(id))
}

interface Deletion {
  /** These can be brought back. */
  readonly trashed: readonly DocumentRecord[]
  readonly failures: readonly unknown[]
}

async function deleteOnServer(document: DocumentRecord, isRecoverable: boolean): Promise<void> {
  const { id } = document
  try {
    await deleteDocument({ documentId: id })
  } catch (failure) {
    if (!hasStatus(failure, 404)) {
      revertDocument(isRecoverable ? document : withoutPages(document))
      const isOwner = document.ownerId === currentUserId()
      throw new UnexpectedError(`Failed to delete document ${id}`)
        .withCause(failure)
        .withData({ isOwner, fileSource: document.fileSource, isRecoverable })
    }
  }
  if (getIsCurrentUserAnonymous(getState()) && getConsumedLink(id)) removeConsumedLink(id)
}

/** The server may have a part of a document that was on its way there. Without an answer, it stays as it is here. */
async function takeBackUpload({ id, isUploading }: DocumentRecord): Promise<void> {
  changeDocument(id, { isUploading: undefined })
  await deleteDocument({ documentId: id }).catch((failure) => {
    if (hasStatus(failure, 404)) return
    changeDocument(id, { isUploading })
    throw failure
  })
}

/** Own documents of the cloud go to the trash, all others are gone; each comes back if the server refuses. */
export async function deleteDocumentsAction(documentIds: readonly string[]): Promise<Deletion> {
  const documents = findDocuments(documentIds)
  const trashed = documents.filter((document) => isTrashable(document, currentUserId()))
  moveToTrash(trashed.map(({ id }) => id))
  const isRecoverable = new Set(trashed)
  const failures = await forEachDocument(documents, async (document) => {
    if (document.sentPageIds && !getIsCurrentUserAnonymous(getState())) await takeBackUpload(document)
    if (!isRecoverable.has(document)) removeDocumentAction(document.id)
    if (isCloudDocument(document)) await deleteOnServer(document, isRecoverable.has(document))
    // Each takes a moment, and the page must go on between them.
    else await delayResolve(undefined, 0)
  })
  return { trashed: trashed.filter((document) => !failures.has(document)), failures: [...failures.values()] }
}

// ---- the trash ----

/** The dashboard tells how many of these are left. */
export const DELETED_RETENTION_DAYS = 30

let trashFetch: Promise<void> = Promise.resolve()
let wasTrashErrorShown = false

async function syncTrash(): Promise<void> {
  const fetched = (await fetchAllDeletedDocuments<DocumentApiRecord>()).map(documentFromApi(currentUserId()))
  const [state, listed] = [getState(), new Set(fetched.map(({ id }) => id))]
  const stale = getStaleDeletedIds(state)
  // The server's list may be older than what was done here.
  const stillStale = stale.filter((id) => listed.has(id) && !isDocumentDeleted(findDocument(id)))
  if (stale.length > 0) setStaleDeletedIds(stillStale)

  const elsewhere = Object.values(getDocumentEntries(state)).filter(
    (document) => isDocumentDeleted(document) && !isLocallyDeleted(document) && !listed.has(document.id),
  )
  for (const { id } of elsewhere) removeDocumentAction(id)
  if (elsewhere.length > 0) void fetchDocumentsAction({ force: true })

  const current = fetched.filter(({ id }) => !stillStale.includes(id))
  const known = current.filter(({ id }) => isCloudDocument(findDocument(id)))
  setDeletedFromFetch(current)
  for (const { id } of known) dispatch(removeDocumentTabs(id))
}

export function fetchDeletedDocumentsAction({ force = false } = {}): Promise<void> {
  const state = getState()
  if (getIsCurrentUserAnonymous(state)) return Promise.resolve()
  const status = getDeletedFetchStatus(state)
  if (status === 'inProgress' || status === 'refreshing') return trashFetch
  if (status === 'success' && !force) return trashFetch
  setDeletedFetchStatus(status === 'success' ? 'refreshing' : 'inProgress')
  trashFetch = syncTrash().then(
    () => {
      setDeletedFetchStatus('success')
      wasTrashErrorShown = false
    },
    (failure) => {
      setDeletedFetchStatus('failed')
      if (force || !wasTrashErrorShown) messageError('Could not retrieve deleted documents')
      wasTrashErrorShown = true
      if (!NetworkRequestError.is(failure)) logCriticalError('fetching deleted documents', failure)
    },
  )
  return trashFetch
}

const tellGone = () => messageInfo('That document was permanently deleted and can no longer be restored.')

export async function restoreDocumentsAction(documentIds: readonly string[]): Promise<void> {
  const known = findDocuments(documentIds)
  if (known.length === 0) tellGone()
  const documents = known.filter(isDocumentDeleted)
  restoreDeletedDocuments(documents.map(({ id }) => id))
  const failures = await forEachDocument(documents, ({ id }) => restoreDocument({ documentId: id }))
  for (const [document, failure] of failures) {
    dispatch(removeDocumentTabs(document.id))
    if (hasStatus(failure, 404)) {
      purgeDocuments([document.id])
      tellGone()
    } else {
      revertDocument(document)
      messageCritical('restoring document', failure)
    }
  }
}

export async function deleteDocumentsPermanentlyAction(documentIds: readonly string[]): Promise<void> {
  const documents = findDocuments(documentIds)
  purgeDocuments(documents.map(({ id }) => id))
  const failures = await forEachDocument(documents, ({ id }) => deleteDocumentPermanently({ documentId: id }))
  for (const [document, failure] of failures) {
    if (hasStatus(failure, 404)) continue
    revertDocument(withoutPages(document))
    messageCritical('deleting document permanently', failure)
  }
}

export async function emptyTrashAction(): Promise<void> {
  const ids = Object.values(getDocumentEntries(getState()))
    .filter(isDocumentDeleted)
    .map(({ id }) => id)
  try {
    await emptyDeletedDocuments()
    purgeDocuments(ids)
  } catch (failure) {
    messageCritical('emptying deleted documents', failure)
  }
}
