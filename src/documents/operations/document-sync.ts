import { getIsCurrentUserAnonymous } from '@/account/profile'
import { delayResolve, serialQueue } from '@/core/async/calls'
import {
  ForbiddenError,
  HttpError,
  matchError,
  NetworkRequestError,
  NotFoundError,
  QuilloryError,
  UnexpectedError,
} from '@/core/errors'
import { isUnsaved } from '@/core/storage/unsaved-work'
import { dispatch, getState } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { pluralize } from '@/core/values/text'
import { getConsumedLink, removeConsumedLink } from '@/services/account'
import {
  deleteDocument,
  deleteDocumentPermanently,
  emptyDeletedDocuments,
  fetchAllDeletedDocuments,
  fetchAllDocuments,
  fetchDocument,
  headDocument,
  restoreDocument,
} from '@/services/document-requests'
import { logCriticalError, messageCritical, messageError, messageInfo } from '@/ui/toasts/toasts-slice'
import { discardDocumentData, hasMarkupsHere } from '../opening/document-offload'
import { hasStoredDocument } from '../storage/browser-storage'
import { isTrashView } from '../store/document-filters'
import {
  type DocumentApiRecord,
  type DocumentRecord,
  type DocumentWithPagesApiRecord,
  documentFromApi,
  documentWithPagesFromApi,
  isCloudDocument,
  isCloudOrVirtual,
  isDocumentDeleted,
  isLocallyDeleted,
  isTrashable,
} from '../store/document-records'
import {
  addDocuments,
  findDocument,
  getDeletedFetchStatus,
  getDocumentEntries,
  getDocumentsFetchStatus,
  getStaleDeletedIds,
  markDocumentsDeleted,
  permanentlyDeleteDocuments,
  removeDocument,
  restoreDeletedDocuments,
  revertDocument,
  setDeletedFetchStatus,
  setDocument,
  setDocumentFromFetch,
  setDocumentsFetchStatus,
  setDocumentsFromFetch,
  setStaleDeletedIds,
} from '../store/documents-slice'
import { removeDocumentTabs } from '../store/tabs'
import { forEachDocument } from './many-documents'

const findDocuments = (ids: readonly string[]) => ids.flatMap((id) => findDocument(id) ?? [])
const currentUserId = () => getCurrentUser(getState()).id
const hasStatus = (failure: unknown, ...statuses: number[]) =>
  HttpError.is(failure) && statuses.includes(failure.status)

// ---- what this device keeps of a document ----

const clearDocumentData = (documentId: string): Promise<void> => dispatch(discardDocumentData(documentId))

/** Nobody waits for what is deleted from the disk. Of many documents, it goes one after the other. */
const clearInTurn = serialQueue()(async (documentId: string) => {
  // It may be back meanwhile.
  if (!findDocument(documentId)) await clearDocumentData(documentId)
})

function clearInBackground(documentId: string): void {
  clearInTurn(documentId).catch((failure) => console.error('Deleting what a document left behind failed', failure))
}

export function removeDocumentAction(documentId: string): void {
  removeDocument(documentId)
  clearInBackground(documentId)
}

export function purgeDocuments(documentIds: readonly string[]): void {
  permanentlyDeleteDocuments(documentIds)
  for (const id of documentIds) clearInBackground(id)
}

/** Its pages were deleted with its data: whoever opens it must fetch them again. */
const withoutPages = ({
  hasRemoteResources: _pages,
  offloaded: _offloaded,
  dataOffloaded: _data,
  ...document
}: DocumentRecord): DocumentRecord => document

// ---- the list ----

let listFetch: Promise<void> = Promise.resolve()

async function fetchList(): Promise<void> {
  try {
    const documents = await fetchAllDocuments<DocumentApiRecord>()
    const removedIds = setDocumentsFromFetch(documents.map(documentFromApi(currentUserId())))
    for (const id of removedIds) clearInBackground(id)
  } catch (failure) {
    setDocumentsFetchStatus('failed')
    if (!NetworkRequestError.is(failure)) console.error('Fetching the list of documents failed', failure)
  }
}

/** Once for each time the page is loaded, unless `force` asks for it again. */
export function fetchDocumentsAction({ force = false } = {}): Promise<void> {
  const status = getDocumentsFetchStatus(getState())
  if (status === 'inProgress' || (status && !force)) return listFetch
  setDocumentsFetchStatus('inProgress')
  listFetch = fetchList()
  return listFetch
}

// ---- one document ----

export async function fetchDocumentAction({ documentId, data }: { documentId: string; data?: { pageCount?: number } }) {
  const answer = (await fetchDocument({ documentId })) as DocumentWithPagesApiRecord
  const fetched = documentWithPagesFromApi(currentUserId(), data)(answer)
  setDocumentFromFetch(fetched)
  return fetched
}

export async function requireDocumentAction(documentId: string, { withRemoteResources = false } = {}): Promise<void> {
  const document = findDocument(documentId)
  if (document && (!isCloudDocument(document) || !withRemoteResources || document.hasRemoteResources)) return
  await fetchDocumentAction({ documentId })
}

async function isUpToDate(document: DocumentRecord | null): Promise<boolean> {
  if (!document?.hasRemoteResources || document.version !== document.cloudVersion) return false
  const { status, headers } = await headDocument({ documentId: document.id })
  if (status >= 400) throw new HttpError(status, undefined, undefined)
  return (Number(headers['x-document-version']) || 0) === document.cloudVersion
}

/** Fetches a document if the server has something new, and learns whether it may still be seen. */
export async function fetchDocumentIfStaleAction(documentId: string): Promise<void> {
  const document = findDocument(documentId)
  if (document && (!isCloudDocument(document) || document.accessRevoked)) return
  try {
    if (!(await isUpToDate(document))) await fetchDocumentAction({ documentId })
  } catch (failure) {
    if (hasStatus(failure, 403)) {
      await markAccessRevokedAction(documentId)
      throw new ForbiddenError('FORBIDDEN_FETCH_DOCUMENT', 'Access to this document is forbidden.').withData({
        documentId,
      })
    }
    if (hasStatus(failure, 404)) throw new NotFoundError('NOT_FOUND_FETCH_DOCUMENT', 'Document not found')
    if (NetworkRequestError.is(failure)) throw failure
    throw new UnexpectedError('fetchDocumentUpToDate').withData({ documentId }).withCause(failure)
  }
}

export async function markAccessRevokedAction(documentId: string): Promise<void> {
  const document = findDocument(documentId)
  if (!document) return
  setDocument({ ...withoutPages(document), accessRevoked: true })
  await clearDocumentData(documentId)
}

export function getDocumentErrorMessage(error: unknown): string | undefined {
  if (!(error instanceof QuilloryError)) return undefined
  const noPermission = 'You do not have permission to view this document'
  return matchError<string | undefined>(error, {
    FORBIDDEN: () => {
      const title = findDocument(String((error.data as { documentId?: string } | undefined)?.documentId))?.title
      return title ? `${noPermission}: ${title}.` : `${noPermission}.`
    },
    NOT_FOUND: () => `${noPermission}.`,
    '*': () => undefined,
  })
}

export function showDocumentError(error: unknown): void {
  const text = getDocumentErrorMessage(error)
  if (text) messageError(text)
  else messageCritical('loading document details', error)
}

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

/** Own documents of the cloud go to the trash, all others are gone; each comes back if the server refuses. */
export async function deleteDocumentsAction(documentIds: readonly string[]): Promise<Deletion> {
  const documents = findDocuments(documentIds)
  const trashed = documents.filter((document) => isTrashable(document, currentUserId()))
  moveToTrash(trashed.map(({ id }) => id))
  const isRecoverable = new Set(trashed)
  const failures = await forEachDocument(documents, async (document) => {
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
  const known = current.filter(({ id }) => findDocument(id))
  addDocuments(
    current.map((document) => {
      const { accessRevoked: _revoked, ...stored } = findDocument(document.id) ?? ({} as DocumentRecord)
      return { ...stored, ...document, ...(stored.deletedAt && { deletedAt: stored.deletedAt }) }
    }),
  )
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

/** What the user looks at: the trash or all others */
export const refreshDocumentListAction = (): Promise<void> =>
  isTrashView(getState()) ? fetchDeletedDocumentsAction({ force: true }) : fetchDocumentsAction({ force: true })

export async function restoreDocumentsAction(documentIds: readonly string[]): Promise<void> {
  const documents = findDocuments(documentIds).filter(isDocumentDeleted)
  restoreDeletedDocuments(documents.map(({ id }) => id))
  const failures = await forEachDocument(documents, ({ id }) => restoreDocument({ documentId: id }))
  for (const [document, failure] of failures) {
    dispatch(removeDocumentTabs(document.id))
    if (hasStatus(failure, 404)) {
      purgeDocuments([document.id])
      messageInfo('That document was permanently deleted and can no longer be restored.')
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

// ---- files that the browser has thrown away ----

/** A document without a file and without markups is of no use. With markups, opening the file again brings both together. */
export async function cleanUpEvictedDocumentsAction(): Promise<void> {
  const local = Object.values(getDocumentEntries(getState())).filter((document) => !isCloudOrVirtual(document))
  let removed = 0
  for (const { id } of local) {
    // Its file waits for room on the disk.
    if (isUnsaved(id)) continue
    // A read that fails says nothing about the file.
    const isThere = await hasStoredDocument(id).catch(() => true)
    if (isThere || (await hasMarkupsHere(id))) continue
    removeDocumentAction(id)
    removed++
  }
  if (removed === 0) return
  const were = removed === 1 ? 'was' : 'were'
  messageInfo(
    `${removed} unsaved ${pluralize('document', removed)} ${were} automatically cleaned up by your browser. To avoid this we recommend uploading the document to the cloud.`,
    { timeout: 'none' },
  )
}
