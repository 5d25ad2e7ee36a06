import { getIsCurrentUserAnonymous } from '@/account/profile'
import { delayResolve } from '@/core/async/calls'
import { hasStatus, NetworkRequestError } from '@/core/errors'
import { dispatch, getState } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { fetchAllDeletedDocuments } from '@/services/document-requests'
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
import { wishForPlace } from '../store/document-wishes'
import {
  findDocument,
  getDeletedDocuments,
  getDeletedFetchStatus,
  getStaleDeletedIds,
  markDocumentsDeleted,
  restoreDeletedDocuments,
  setDeletedFetchStatus,
  setDeletedFromFetch,
  setStaleDeletedIds,
} from '../store/documents-slice'
import { removeDocumentTabs } from '../store/tabs'
import { fetchDocumentsAction } from './document-fetching'
import { purgeDocuments, removeDocumentAction } from './local-removal'
import { sendDocumentWishes } from './wish-sender'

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

/** Own documents of the cloud go to the trash, all others are gone; each comes back if the server refuses. */
export async function deleteDocumentsAction(documentIds: readonly string[]): Promise<Deletion> {
  const documents = findDocuments(documentIds)
  const trashed = documents.filter((document) => isTrashable(document, currentUserId()))
  // The server may have a part of a document that was on its way there.
  const isThere = (document: DocumentRecord) =>
    isCloudDocument(document) || (document.sentPageIds !== undefined && (document.role ?? 'owner') === 'owner')
  const ofCloud = documents.filter(isThere).map(({ id }) => id)
  wishForPlace(ofCloud, 'trash')
  moveToTrash(trashed.map(({ id }) => id))
  for (const document of documents) {
    if (trashed.includes(document)) continue
    removeDocumentAction(document.id)
    // Each takes a moment, and the page must go on between them.
    await delayResolve(undefined, 0)
  }
  const failures = ofCloud.length > 0 ? await sendDocumentWishes() : new Map<string, unknown>()
  const refused = ofCloud.filter((id) => failures.has(id))
  if (refused.length > 0) {
    restoreDeletedDocuments(refused.filter((id) => findDocument(id)))
    void fetchDocumentsAction({ force: true })
  }
  return {
    trashed: trashed.filter(({ id }) => !failures.has(id)),
    failures: refused.map((id) => failures.get(id)),
  }
}

// ---- the trash ----

/** The dashboard tells how many of these are left. */
export const DELETED_RETENTION_DAYS = 30

let trashFetch: Promise<void> = Promise.resolve()
let wasTrashErrorShown = false

async function syncTrash(): Promise<void> {
  const before = getDeletedDocuments(getState())
  const fetched = (await fetchAllDeletedDocuments<DocumentApiRecord>()).map(documentFromApi(currentUserId()))
  const [state, listed] = [getState(), new Set(fetched.map(({ id }) => id))]
  const stale = getStaleDeletedIds(state)
  // The server's list may be older than what was done here.
  const stillStale = stale.filter((id) => listed.has(id) && !isDocumentDeleted(findDocument(id)))
  if (stale.length > 0) setStaleDeletedIds(stillStale)

  const isElsewhere = (document: DocumentRecord | null) =>
    isDocumentDeleted(document) && !isLocallyDeleted(document) && !listed.has(document?.id ?? '')
  const elsewhere = before.filter(({ id }) => isElsewhere(findDocument(id)))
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
  const ids = known.filter(isDocumentDeleted).map(({ id }) => id)
  wishForPlace(ids, 'list')
  restoreDeletedDocuments(ids)
  const failures = await sendDocumentWishes()
  for (const id of ids) {
    const failure = failures.get(id)
    if (!failure) continue
    dispatch(removeDocumentTabs(id))
    if (hasStatus(failure, 404)) {
      purgeDocuments([id])
      tellGone()
    } else {
      markDocumentsDeleted([id], Date.now())
      messageCritical('restoring document', failure)
    }
  }
}

/** Only these: another device may have put further ones into the trash, or taken one of them out, since they were shown. */
export async function deleteDocumentsPermanentlyAction(documentIds: readonly string[]): Promise<void> {
  const ids = findDocuments(documentIds).map(({ id }) => id)
  wishForPlace(ids, 'gone')
  purgeDocuments(ids)
  const failures = await sendDocumentWishes()
  const refused = ids.filter((id) => failures.has(id))
  if (refused.length > 0) {
    messageCritical('deleting documents permanently', failures.get(refused[0] ?? ''))
    setStaleDeletedIds(getStaleDeletedIds(getState()).filter((id) => !refused.includes(id)))
    void fetchDeletedDocumentsAction({ force: true })
  }
  // Those that another device has restored are still there.
  void fetchDocumentsAction({ force: true })
}
