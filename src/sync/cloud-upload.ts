import type { MeasurementScale } from '@/annotations/measurement/scales'
import { type AnnotationRecord, isOnlyInFile, unwrapReference } from '@/annotations/records'
import { retry } from '@/core/async/calls'
import { addBreadcrumb } from '@/core/diagnostics/crash-reporting'
import { HttpError, hasStatus, isPassingFailure, UnexpectedError } from '@/core/errors'
import { hashFile } from '@/core/files/file-hash'
import { dispatch, getState } from '@/core/store/access'
import { getCurrentUser, isGuestUserId } from '@/core/user/current-user'
import { type PageKey, pageKeyOf } from '@/core/values/document-keys'
import type { MarkupCommand } from '@/documents/annotations/change-intents'
import { type AnnotationMap, getPageAnnotationMap } from '@/documents/annotations/collection'
import { getPreparedDocumentFile } from '@/documents/files/document-export'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { withDocumentData } from '@/documents/opening/document-offload'
import { BOOKMARK_ACTIONS, postBookmarkActions } from '@/documents/operations/bookmark-requests'
import { addDocumentTagsAction } from '@/documents/operations/document-edits'
import { fetchDocumentAction } from '@/documents/operations/document-fetching'
import { uploadLayersAction } from '@/documents/operations/layer-operations'
import { putPageCalibration } from '@/documents/operations/page-scale-requests'
import { findStoredFile } from '@/documents/storage/browser-storage'
import { type BookmarkRecord, selectDocumentBookmarks } from '@/documents/store/bookmarks'
import { DOCUMENT_STATUS, type DocumentRecord, type FileSource } from '@/documents/store/document-records'
import { changeDocument, getDocumentById, getDocumentEntries, setDocument } from '@/documents/store/documents-slice'
import { getLayersOfDocument } from '@/documents/store/layers'
import { pageToApi } from '@/documents/store/page-records'
import { getPageScale } from '@/documents/store/page-scales'
import { changePages, getDocumentPages } from '@/documents/store/pages-slice'
import { saveDocumentFile } from '@/documents/worker/pdf-worker-client'
import { createDocumentRequest, deleteDocumentPermanently } from '@/services/document-requests'
import { resourcePath } from '@/services/endpoints'
import { fileUploadCreate, MOST_UPLOAD_BYTES } from '@/services/uploads'
import { postBulkAnnotationCommands } from './markup-requests'
import { buildCommandBatch } from './server-annotations/outgoing-commands'

const CLOUD_DOCUMENT_UPLOAD_KIND = 'cloudDocument'
const MOST_COMMANDS = 300
const MOST_BOOKMARKS = 200

interface DocumentUpload {
  readonly id: string
  readonly title?: string | undefined
  readonly document: DocumentHandle
  readonly source?: FileSource | null | undefined
  readonly withTags?: readonly string[]
}

// ---- the file and its pages ----

/** Documents whose upload ended with the window that ran it, or with the connection */
export const findInterruptedUploads = (): DocumentRecord[] =>
  Object.values(getDocumentEntries(getState())).filter(
    ({ isCloud, isUploading, status, deletedAt }) =>
      !isCloud && !deletedAt && (isUploading || status === DOCUMENT_STATUS.uploadCutOff),
  )

/** The local copy becomes what the server has: markups of the file are known by names that both give them. */
async function uploadFile({ id, title = '', document }: DocumentUpload): Promise<void> {
  const sendFile = (file: File | Promise<never>) =>
    fileUploadCreate({ id, kind: CLOUD_DOCUMENT_UPLOAD_KIND, path: resourcePath, params: { resourceId: id }, file })
  const { size = 0 } = (await findStoredFile(id)) ?? {}
  // Nobody waits for gigabytes that the server refuses: the list of uploads says so at once.
  if (size > MOST_UPLOAD_BYTES) await sendFile(Promise.reject(new HttpError(413, 'Content Too Large', undefined)))
  const file = await getPreparedDocumentFile(document, title || 'Document.pdf')
  const hash = await hashFile(file)
  if (hash && getDocumentById(id)(getState())?.uploadedHash === hash) return
  await saveDocumentFile(id, file)
  try {
    await sendFile(file)
  } catch (failure) {
    if (!hasStatus(failure, 409)) throw failure
    // An earlier attempt got further, and the pages were changed since. Nobody has seen that document yet.
    await deleteDocumentPermanently({ documentId: id })
    await sendFile(file)
  }
  changeDocument(id, { uploadedHash: hash })
}

async function createOnServer({ id, title, source }: DocumentUpload): Promise<void> {
  const pages = getDocumentPages(id)(getState()).map((page) => pageToApi(page, id))
  const answer = await createDocumentRequest({
    id,
    name: title || 'Document',
    resourceId: id,
    pages,
    ...(source && { source }),
  })
  if (!answer?.documentId) throw new UnexpectedError('Could not create document')
}

// ---- what stands on the pages ----

interface PageChanges {
  readonly pageKey: PageKey
  readonly commands: readonly MarkupCommand[]
}

/** Those of the file came with it. */
const ownMarkups = (pageKey: PageKey): AnnotationMap =>
  Object.fromEntries(
    Object.entries(getPageAnnotationMap(getState(), pageKey) ?? {}).filter(([, markup]) => !isOnlyInFile(markup)),
  )

/** Who drew before signing in has drawn it all the same. */
function inOwnName(markup: AnnotationRecord): AnnotationRecord {
  const { id } = getCurrentUser(getState())
  return isGuestUserId(markup.userId) ? { ...markup, userId: id } : markup
}

function findChanges(sent: AnnotationMap, current: AnnotationMap): MarkupCommand[] {
  const changed = Object.values(current).flatMap((annotation): MarkupCommand[] => {
    const before = sent[annotation.id]
    if (before === annotation) return []
    return [
      {
        type: before ? 'update' : 'add',
        annotation: before ? { ...annotation, revision: before.revision + 1 } : annotation,
      },
    ]
  })
  const gone = Object.values(sent).filter(({ id }) => !current[id])
  return [...changed, ...gone.map((annotation): MarkupCommand => ({ type: 'del', annotation }))]
}

/** So many at once, in the order of the pages */
function* inBatches(pages: readonly PageChanges[], most = MOST_COMMANDS): Generator<PageChanges[]> {
  let [batch, room]: [PageChanges[], number] = [[], most]
  for (const { pageKey, commands } of pages)
    for (let from = 0; from < commands.length; ) {
      const part = commands.slice(from, from + room)
      batch.push({ pageKey, commands: part })
      from += part.length
      room -= part.length
      if (room > 0) continue
      yield batch
      batch = []
      room = most
    }
  if (batch.length > 0) yield batch
}

/** Whoever has written a lot by hand has more than the server takes from one person in a few seconds. */
const IN_PORTIONS = { attempts: Infinity, timeout: 3000, abortOn: (failure: unknown) => !hasStatus(failure, 429) }

async function sendMarkups(id: string, pages: readonly PageChanges[]): Promise<void> {
  for (const batch of inBatches(pages)) {
    const named = batch.map(({ pageKey, commands }) => {
      const own = commands.map((command) => ({ ...command, annotation: inOwnName(command.annotation) }))
      return { pageKey, own }
    })
    const entries = await Promise.all(
      named.map(async ({ pageKey, own }) => [pageKey.pageId, await buildCommandBatch(pageKey, own)] as const),
    )
    const batches = Object.fromEntries(entries)
    const answers = await retry(() => postBulkAnnotationCommands({ documentId: id }, batches), IN_PORTIONS)
    const refused = Object.values(answers)
      .flat()
      .find(({ isSuccess }) => !isSuccess)
    if (refused) throw new UnexpectedError('The server refused a markup').withData({ refused })
  }
}

/** Measurements may have had a scale of their own before their page had one. */
function scaleToSend(pageKey: PageKey): MeasurementScale | undefined {
  const state = getState()
  const markups = Object.values(getPageAnnotationMap(state, pageKey) ?? {})
  return getPageScale(state, pageKey.pageId) ?? markups.map((markup) => unwrapReference(markup)?.scale).find(Boolean)
}

// ---- all that belongs to the document ----

/** Compares what the document has now with what the server has got of it, and sends the difference, if there is one. */
function contentSender<Content>(
  read: () => Content,
  sendChanges: (current: Content, sent: Content | undefined) => Promise<unknown> | undefined,
): () => Promise<void> | undefined {
  let sent: Content | undefined
  return () => {
    const current = read()
    return sendChanges(current, sent)?.then(() => {
      sent = current
    })
  }
}

const getPageKeys = (id: string): PageKey[] =>
  getDocumentPages(id)(getState()).map((page) => pageKeyOf({ documentId: id }, page))

const layerSender = (id: string) =>
  contentSender(
    () => getLayersOfDocument(id)(getState()),
    (layers, sent) => (layers === sent ? undefined : dispatch(uploadLayersAction({ documentId: id }))),
  )

const markupSender = (id: string) =>
  contentSender(
    () => new Map(getPageKeys(id).map((pageKey) => [pageKey.pageId, ownMarkups(pageKey)])),
    (current, sent) => {
      const pages = getPageKeys(id).map((pageKey) => {
        const { pageId } = pageKey
        return { pageKey, commands: findChanges(sent?.get(pageId) ?? {}, current.get(pageId) ?? {}) }
      })
      const changed = pages.filter(({ commands }) => commands.length > 0)
      return changed.length > 0 ? sendMarkups(id, changed) : undefined
    },
  )

async function sendBookmarks(
  id: string,
  current: readonly BookmarkRecord[],
  sent: readonly BookmarkRecord[],
): Promise<void> {
  const gone = sent.filter((bookmark) => !current.some((other) => other.id === bookmark.id))
  if (gone.length > 0) await postBookmarkActions(id, gone, BOOKMARK_ACTIONS.DELETE)
  for (let from = 0; from < current.length; from += MOST_BOOKMARKS)
    await postBookmarkActions(id, current.slice(from, from + MOST_BOOKMARKS), BOOKMARK_ACTIONS.ADD)
}

const bookmarkSender = (id: string) =>
  contentSender(
    () => selectDocumentBookmarks(getState(), id),
    (current, sent = []) =>
      current === sent || current.length + sent.length === 0 ? undefined : sendBookmarks(id, current, sent),
  )

async function sendScales(id: string, scales: readonly (readonly [string, MeasurementScale | undefined])[]) {
  for (const [pageId, scale] of scales) if (scale) await putPageCalibration({ pageId, documentId: id }, scale)
}

const scaleSender = (id: string) =>
  contentSender(
    () => new Map(getPageKeys(id).map((pageKey) => [pageKey.pageId, scaleToSend(pageKey)])),
    (current, sent) => {
      const changed = [...current].filter(([pageId, scale]) => scale !== sent?.get(pageId))
      return changed.length > 0 ? sendScales(id, changed) : undefined
    },
  )

/** Sends what isn't there yet, and again what has changed meanwhile, until nothing is left: then the server has it all. */
async function sendContent(id: string): Promise<void> {
  // Markups name their layer, which the server must know before them.
  const senders = [layerSender(id), markupSender(id), bookmarkSender(id), scaleSender(id)]
  function sendNext(): Promise<void> | undefined {
    for (const send of senders) {
      const sending = send()
      if (sending) return sending
    }
    return undefined
  }
  for (let sending = sendNext(); sending; sending = sendNext()) await sending
}

/** From now on the server's word holds; what is drawn next is sent by itself. */
function becomeCloudDocument(id: string): void {
  for (const page of getDocumentPages(id)(getState())) {
    const pageKey = pageKeyOf({ documentId: id }, page)
    const markups = getPageAnnotationMap(getState(), pageKey)
    changePages(id, { [page.id]: { cloudAnnotationsStatus: 'done' } })
    if (!markups) continue
    const confirmed = Object.entries(markups).map(([markupId, markup]) => [
      markupId,
      isOnlyInFile(markup) ? markup : { ...inOwnName(markup), revision: markup.revision || 1 },
    ])
    dispatch('canvasPageAnnotationsSet', pageKey, Object.fromEntries(confirmed))
  }
  const { status: _status, uploadedHash: _hash, ...document } = getDocumentById(id)(getState()) ?? { id }
  // Its pages are here: the screen, where somebody may be drawing, has nothing to wait for.
  const known = { isCloud: true, hasRemoteResources: true, isUploading: false }
  setDocument({ ...document, ...known, ownerId: getCurrentUser(getState()).id })
}

/**
 * Moves a document of this device to the user's cloud storage. It can be read and marked up meanwhile. Whatever breaks
 * leaves it whole here; trying again goes on where that was.
 */
export const uploadDocumentAction = (upload: DocumentUpload): Promise<void> =>
  // Several windows may have it open.
  navigator.locks.request(`upload ${upload.id}`, () => uploadOnce(upload))

async function uploadOnce(upload: DocumentUpload): Promise<void> {
  const { id, document, withTags = [] } = upload
  const known = getDocumentById(id)(getState())
  if (known?.isCloud) return
  if (known) {
    const { status: _ofLastTry, ...fields } = known
    setDocument({ ...fields, isUploading: true })
  }
  try {
    await document.init()
    await withDocumentData({ documentId: id }, async () => {
      await uploadFile(upload)
      await createOnServer(upload)
      addBreadcrumb({ level: 'info', category: 'upload', message: 'Document is ready, syncing data.' })
      await sendContent(id)
      becomeCloudDocument(id)
    })
  } catch (failure) {
    const status = isPassingFailure(failure) ? DOCUMENT_STATUS.uploadCutOff : DOCUMENT_STATUS.uploadFailed
    changeDocument(id, { isUploading: false, status })
    throw failure
  }
  // The document is there: what fails from here on is fetched another time.
  try {
    if (withTags.length > 0) await addDocumentTagsAction([id], withTags)
    await fetchDocumentAction({ documentId: id })
  } catch (failure) {
    console.warn('Fetching an uploaded document failed', failure)
  }
  window.dispatchEvent(new CustomEvent('documentUploaded', { detail: { id } }))
}
