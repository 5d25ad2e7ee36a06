import { keyedSingleFlight, serialQueue } from '@/core/async/calls'
import { pause } from '@/core/async/pause'
import { CancelledError, HttpError, hasStatus, isPassingFailure, UnexpectedError } from '@/core/errors'
import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { sharedName } from '@/core/messaging/visit'
import { isFullDisk } from '@/core/storage/disk-space'
import { tellSuccess, tellUser } from '@/core/storage/tell-user'
import { getPersistor, getState } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { newId } from '@/core/values/ids'
import { uniqueValues } from '@/core/values/lists'
import { joinList } from '@/core/values/text'
import { getResourceDownloadUri, uploadResource } from '@/documents/annotations/resources'
import { getPreparedDocumentFile } from '@/documents/files/document-export'
import { type DocumentHandle, withDocument } from '@/documents/opening/document-handle'
import { findStoredFile, putDocumentFile } from '@/documents/storage/browser-storage'
import {
  DOCUMENT_STATUS,
  type DocumentRecord,
  type DocumentWithPagesApiRecord,
  documentWithPagesFromApi,
  hasPageFiles,
  isCloudDocument,
  isUploadWanted,
} from '@/documents/store/document-records'
import { changeDocument, findDocument, getDocumentById, handDocumentOver } from '@/documents/store/documents-slice'
import { type PageRecord, pageToApi } from '@/documents/store/page-records'
import { changePageHere, getDocumentPageIds, getDocumentPages, namePageFiles } from '@/documents/store/pages-slice'
import { getPendingDocumentFile, tellFileChanged } from '@/documents/worker/open-documents'
import { changePagesInTurn } from '@/documents/worker/page-turns'
import { createDocumentRequest, deleteDocument, fetchDocument, restoreDocument } from '@/services/document-requests'
import { resourcePath } from '@/services/endpoints'
import { fileUploadCreate, fileUploadSetAction, MOST_UPLOAD_BYTES } from '@/services/uploads'
import { bookmarkSender, detailSender, layerSender, pageSender, type Sender, scaleSender } from './upload-contents'
import { markupSender } from './upload-markups'
import { followUpload } from './uploads-elsewhere'

const CLOUD_DOCUMENT_UPLOAD_KIND = 'cloudDocument'

/** The document as it is now. Whoever has deleted it ends the upload. */
function requireDocument(id: string): DocumentRecord {
  const document = findDocument(id)
  if (!document || !isUploadWanted(document)) throw new CancelledError('CANCELLED_UPLOAD', 'It is no longer wanted')
  return document
}

// ---- the files and the pages in them ----

const namesOf = ({ id, title }: DocumentRecord) => ({ id, kind: CLOUD_DOCUMENT_UPLOAD_KIND, fileName: title })

/** Everybody sees how far it is. */
const sendOwnFile = (document: DocumentRecord, file: File | Promise<File>, fileId = document.id): Promise<void> =>
  fileUploadCreate({ ...namesOf(document), path: resourcePath, params: { resourceId: fileId }, file })

/**
 * The file and the list of its pages are those of one moment. Later changes of the pages leave the file alone, as they do
 * in the cloud, and are sent as such. Gives the file's id if it was sent just now.
 */
async function settleFile(handle: DocumentHandle): Promise<string | undefined> {
  const { id } = handle
  // The server keeps what an earlier version has sent by the document's name.
  const fileId = requireDocument(id).uploadedHash === undefined ? id : newId()
  const file = await changePagesInTurn(id, async () => {
    const document = requireDocument(id)
    if (hasPageFiles(document)) return undefined
    // Nobody waits for gigabytes that the server refuses: the list of uploads says so at once.
    const { size = 0 } = (await findStoredFile(id)) ?? {}
    if (size > MOST_UPLOAD_BYTES)
      await sendOwnFile(document, Promise.reject(new HttpError(413, 'Content Too Large', undefined)))
    // The local copy becomes what the server has: markups of the file are known by names that both give them.
    const prepared = await getPreparedDocumentFile(handle, document.title || 'Document.pdf')
    await putDocumentFile(fileId, PDF_MIME_TYPE, prepared, id)
    namePageFiles(id, getDocumentPageIds(id)(getState()), fileId)
    tellFileChanged(id)
    await getPersistor()?.flush()
    return prepared
  })
  // What the server may have by this name is older.
  if (!file) return undefined
  await sendOwnFile(requireDocument(id), file, fileId)
  return fileId
}

const isOnServer = (fileId: string): Promise<boolean> =>
  getResourceDownloadUri(fileId).then(
    () => true,
    (failure) => {
      if (hasStatus(failure, 404)) return false
      throw failure
    },
  )

/** Sends a file that the server doesn't have. */
async function sendFile(document: DocumentRecord, fileId: string): Promise<void> {
  const { id, title } = document
  if (await isOnServer(fileId)) {
    if (fileId === id) fileUploadSetAction({ ...namesOf(document), progress: 1, status: 'succeeded' })
    return
  }
  const stored = getPendingDocumentFile(fileId) ?? (await findStoredFile(fileId))
  UnexpectedError.assert(stored, 'The file of a document that is to be uploaded is gone', { fileId })
  const file = new File([stored], title || 'Document.pdf', { type: PDF_MIME_TYPE })
  await (fileId === id ? sendOwnFile(document, file) : uploadResource(fileId, file))
}

const filesOf = (id: string, pages: readonly PageRecord[]): string[] =>
  uniqueValues(pages.map(({ resourceReference }) => resourceReference?.id ?? id))

async function sendFiles(id: string, pages: readonly PageRecord[], sentFileId?: string): Promise<void> {
  for (const fileId of filesOf(id, pages)) if (fileId !== sentFileId) await sendFile(requireDocument(id), fileId)
}

// ---- all that belongs to the document ----

const fetchAnswer = (id: string) => fetchDocument({ documentId: id }) as Promise<DocumentWithPagesApiRecord>

/** What was there of it may have been deleted on another device; but it is this one's, and still wanted here. */
async function askOrRestore<T>(id: string, ask: () => Promise<T>): Promise<T> {
  try {
    return await ask()
  } catch (failure) {
    if (!hasStatus(failure, 404)) throw failure
    await restoreDocument({ documentId: id })
    return ask()
  }
}

/** The server has it all: from now on its word holds, and what is drawn next is sent by itself. */
function handOver(answer: DocumentWithPagesApiRecord, takeRevisions: () => void): void {
  takeRevisions()
  const fetched = documentWithPagesFromApi(getCurrentUser(getState()).id)(answer)
  handDocumentOver(fetched)
  for (const page of fetched.pages) changePageHere(fetched.document.id, page.id, { cloudAnnotationsStatus: 'done' })
}

/** Others' documents aren't made anew: whoever has made them brings them back. */
async function isMissing({ id, lostSince, role }: DocumentRecord): Promise<boolean> {
  if (lostSince === undefined) return true
  try {
    await fetchAnswer(id)
    return false
  } catch (failure) {
    if (role !== 'owner' || !hasStatus(failure, 404)) throw failure
  }
  // All of it is lost. The saved state may still have it as one of the cloud.
  changeDocument(id, { lostSince: undefined })
  await getPersistor()?.flush()
  return true
}

/** Makes the document on the server. */
async function create(id: string, sentFileId: string | undefined): Promise<void> {
  const pages = getDocumentPages(id)(getState())
  await sendFiles(id, pages, sentFileId)
  const { title, fileSource, sentPageIds = [] } = requireDocument(id)
  // Others may have come since its own file was taken.
  changeDocument(id, { sentPageIds: uniqueValues([...sentPageIds, ...pages.map((page) => page.id)]) })
  const answer = await createDocumentRequest({
    id,
    name: title || 'Document',
    resourceId: id,
    pages: pages.map((page) => pageToApi(page, id)),
    ...(fileSource && { source: fileSource }),
  })
  if (!answer?.documentId) throw new UnexpectedError('Could not create document')
  // It may have been deleted just before it was there.
  if (!isUploadWanted(findDocument(id))) await deleteDocument({ documentId: id })
}

/** Sends what the server lacks, and again what has changed meanwhile, until nothing is left. */
async function sendContents(id: string): Promise<void> {
  const refused: string[] = []
  const refuse = (what: string) => void refused.push(what)
  const [first, layers, markups, bookmarks, scales] = await askOrRestore(id, () =>
    Promise.all([
      fetchAnswer(id),
      layerSender(id, refuse),
      markupSender(id, refuse),
      bookmarkSender(id, refuse),
      scaleSender(id, refuse),
    ]),
  )
  const { document } = first
  // Markups name their page and layer, which the server must know before them.
  const pages = pageSender(id, document, (some) => sendFiles(id, some))
  const senders: readonly Sender[] = [detailSender(id, document), pages, layers, markups.send, bookmarks, scales]
  const findNext = () => {
    requireDocument(id)
    for (const findChanges of senders) {
      const send = findChanges()
      if (send) return send
    }
    return undefined
  }
  let answer = first
  for (let isDone = false; !isDone; ) {
    // Most documents have nothing but their pages: then all is known.
    let send = findNext()
    if (send) {
      for (; send; send = findNext()) await send()
      answer = await fetchAnswer(id)
    }
    // A page that is just being added comes along, too.
    isDone = await changePagesInTurn(id, async () => {
      if (findNext()) return false
      handOver(answer, markups.takeRevisions)
      return true
    })
  }
  if (refused.length > 0)
    tellUser(`“${findDocument(id)?.title}” is in the cloud, but the server did not take ${joinList(refused)}.`, id)
}

/** Another window may have done it before it was closed, and this one may not have heard of that yet. */
async function isDoneElsewhere(id: string): Promise<boolean> {
  // The saved state may be from before the server had lost it.
  if (findDocument(id)?.lostSince !== undefined) return false
  const saved = await getPersistor()?.read()
  return saved !== undefined && isCloudDocument(getDocumentById(id)(saved.state))
}

async function uploadOnce(id: string, stopFollowing: () => void): Promise<void> {
  if (await isDoneElsewhere(id)) return
  stopFollowing()
  changeDocument(id, { status: undefined })
  await withDocument({ documentId: id }, async (handle) => {
    const sentFileId = await settleFile(handle)
    if (await isMissing(requireDocument(id))) await create(id, sentFileId)
    await sendContents(id)
    await getPersistor()?.flush()
  })
  tellSuccess(aboutLoss(id))
  globalThis.dispatchEvent?.(new CustomEvent('documentUploaded', { detail: { id } }))
}

// ---- in one window, until it is done ----

const { uploadFailed, uploadCutOff, uploadWithoutRoom, uploadOnFullDevice } = DOCUMENT_STATUS

const FIRST_PAUSE_MS = 1000
const LONGEST_PAUSE_MS = 60_000

/** One after the other: each needs the whole document in memory. */
const inTurn = serialQueue()(uploadOnce)

const aboutLoss = (id: string) => `what the server has lost of ${id}`

/** It is tried again whenever the server tells of the document; the user has read it once. */
const toldLost = new Set<string>()

function tellLost(document: DocumentRecord | null): void {
  if (document?.lostSince === undefined || toldLost.has(document.id)) return
  const { id, title } = document
  toldLost.add(id)
  tellUser(
    `The server has lost “${title}”, or your latest state of it, and you may not put it back there. It stays on this device, where you can read and download it.`,
    aboutLoss(id),
  )
}

/** What the upload waits for; nothing where it would fail each time */
function findWait(failure: unknown): number | undefined {
  if (isFullDisk(failure)) return uploadOnFullDevice
  if (!isPassingFailure(failure)) return undefined
  return hasStatus(failure, 507) ? uploadWithoutRoom : uploadCutOff
}

async function uploadUntilDone(id: string, stopFollowing: () => void): Promise<void> {
  for (let failures = 0; isUploadWanted(findDocument(id)); failures++) {
    try {
      return await inTurn(id, stopFollowing)
    } catch (failure) {
      if (!isUploadWanted(findDocument(id))) return
      const status = findWait(failure)
      if (status === undefined) {
        changeDocument(id, { isUploading: undefined, status: uploadFailed })
        tellLost(findDocument(id))
        throw failure
      }
      console.warn('An upload waits', String(failure))
      changeDocument(id, { status })
      // The list of uploads doesn't know yet of one that had no room to begin with. Whoever takes it away there has read it.
      if (status === uploadOnFullDevice && failures === 0)
        fileUploadSetAction({ ...namesOf(requireDocument(id)), progress: 0, status: 'failed' })
      await pause(Math.min(FIRST_PAUSE_MS * 2 ** failures, LONGEST_PAUSE_MS))
    }
  }
}

const running = keyedSingleFlight<string, void>()

/**
 * Moves a document of this device to the user's cloud storage, as `isUploading` says. It can be read and changed meanwhile.
 * Whatever breaks leaves it whole here, and the next try, in whichever window, goes on where that was.
 */
export const uploadDocument = (id: string): Promise<void> =>
  running(id, () => {
    const stopFollowing = followUpload(id)
    const upload = () => uploadUntilDone(id, stopFollowing)
    return navigator.locks ? navigator.locks.request(sharedName(`upload ${id}`), upload) : upload()
  })
