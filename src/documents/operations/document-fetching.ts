import {
  ForbiddenError,
  HttpError,
  hasStatus,
  isPassingFailure,
  matchError,
  NetworkRequestError,
  NotFoundError,
  QuilloryError,
  UnexpectedError,
} from '@/core/errors'
import { getState } from '@/core/store/access'
import { askForRecords } from '@/core/store/server-answers'
import { getCurrentUser } from '@/core/user/current-user'
import { recordsById } from '@/core/values/records'
import { fetchAllDocuments, fetchDocument, headDocument } from '@/services/document-requests'
import { messageCritical, messageError } from '@/ui/toasts/toasts-slice'
import {
  type DocumentApiRecord,
  type DocumentRecord,
  type DocumentWithPagesApiRecord,
  documentFromApi,
  documentWithPagesFromApi,
  isCloudDocument,
  isDocumentDeleted,
  isLocallyDeleted,
} from '../store/document-records'
import {
  changeDocument,
  findDocument,
  getDeletedDocuments,
  getDocumentEntries,
  getDocumentsFetchStatus,
  setDocumentFromFetch,
  setDocumentsFetchStatus,
  setDocumentsFromFetch,
} from '../store/documents-slice'
import { getDocumentPages } from '../store/pages-slice'
import { clearDocumentData, clearInBackground, WITHOUT_PAGES } from './local-removal'
import { aboutPages } from './page-commands'
import { bringBackAgain } from './set-back-server'

const currentUserId = () => getCurrentUser(getState()).id

// ---- the list ----

let listFetch: Promise<void> = Promise.resolve()

const AGAIN_MS = 20_000
let again: ReturnType<typeof setTimeout> | undefined

/** What was wrong may pass without a word. Until then, whoever looks at the list reads that it is old. */
function fetchListAgain(): void {
  clearTimeout(again)
  again = setTimeout(() => {
    if (getDocumentsFetchStatus(getState()) === 'failed') listFetch = fetchList()
  }, AGAIN_MS)
}

const isInServersTrash = (document: DocumentRecord) => isDocumentDeleted(document) && !isLocallyDeleted(document)

/**
 * Reads the cloud documents of which the list says something new or old. Those that lay in the trash when it was asked for
 * may have been restored elsewhere: until that is heard here, the list alone knows.
 */
function readerOfListed() {
  const trashed = new Set(getDeletedDocuments(getState()).flatMap((one) => (isInServersTrash(one) ? one.id : [])))
  const isKnown = (document: DocumentRecord) =>
    isCloudDocument(document) && !(trashed.has(document.id) && isInServersTrash(document))
  return () => recordsById(Object.values(getDocumentEntries(getState())).filter(isKnown))
}

async function fetchList(): Promise<void> {
  try {
    // A long list takes its time, and documents are opened, renamed and deleted meanwhile.
    const listed = await askForRecords('documents', readerOfListed(), async () =>
      recordsById((await fetchAllDocuments<DocumentApiRecord>()).map(documentFromApi(currentUserId()))),
    )
    bringBackAgain(Object.keys(listed))
    // The trash has a list of its own, which may arrive before the end of this one.
    const removedIds = setDocumentsFromFetch(Object.values(listed).filter((document) => !isInServersTrash(document)))
    for (const id of removedIds) clearInBackground(id)
  } catch (failure) {
    setDocumentsFetchStatus('failed')
    if (isPassingFailure(failure)) fetchListAgain()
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

interface Fetch {
  readonly documentId: string
  readonly data?: { readonly pageCount?: number }
}

export async function fetchDocumentAction({ documentId, data }: Fetch): Promise<void> {
  const getKnown = () => {
    const known = findDocument(documentId)
    return known ? recordsById([known]) : {}
  }
  const getKnownPages = () => recordsById(getDocumentPages(documentId)(getState()))
  let pages: Awaited<ReturnType<typeof getKnownPages>> = {}
  const { [documentId]: document } = await askForRecords(`document ${documentId}`, getKnown, async () => {
    const documents: DocumentRecord[] = []
    pages = await askForRecords(aboutPages(documentId), getKnownPages, async () => {
      const answer = (await fetchDocument({ documentId })) as DocumentWithPagesApiRecord
      const fetched = documentWithPagesFromApi(currentUserId(), data)(answer)
      documents.push(fetched.document)
      return recordsById(fetched.pages)
    })
    return recordsById(documents)
  })
  // Deleted here since it was asked for, it stays so.
  if (!document) return
  setDocumentFromFetch({ document, pages: Object.values(pages) })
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
  if (!findDocument(documentId)) return
  changeDocument(documentId, { ...WITHOUT_PAGES, accessRevoked: true })
  await clearDocumentData(documentId)
}

function getDocumentErrorMessage(error: unknown): string | undefined {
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
