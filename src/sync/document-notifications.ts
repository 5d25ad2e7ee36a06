import { throttle } from '@/core/async/calls'
import { dispatch, getState } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { deepEqual } from '@/core/values/deep-equal'
import { type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { newUuid } from '@/core/values/ids'
import { uniqueValues } from '@/core/values/lists'
import { MINUTE_MS } from '@/core/values/numbers'
import { getAnnotation } from '@/documents/annotations/collection'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { type BookmarkApiRecord, bookmarkFromApi } from '@/documents/operations/bookmark-requests'
import { refreshUploadedDocumentAction } from '@/documents/operations/document-edits'
import {
  fetchDocumentAction,
  fetchDocumentsAction,
  markAccessRevokedAction,
} from '@/documents/operations/document-fetching'
import { layerAddedAction, layerRemovedAction, layerUpdatedAction } from '@/documents/operations/layer-operations'
import { type LayerApiRecord, layerFromApi } from '@/documents/operations/layer-requests'
import { purgeDocuments, removeDocumentAction } from '@/documents/operations/local-removal'
import { takeEcho } from '@/documents/operations/own-changes'
import { pageAddedAction, pageDeletedAction, pageUpdatedAction } from '@/documents/operations/page-operations'
import { bringBackAgain } from '@/documents/operations/set-back-server'
import { addBookmarks, changeBookmark, removeBookmarks } from '@/documents/store/bookmarks'
import { emitDocumentApvReady, emitDocumentDeleted, emitDocumentReady } from '@/documents/store/document-events'
import {
  type DocumentRecord,
  isDocumentDeleted,
  isOfThisDevice,
  isTrashable,
  sortTags,
} from '@/documents/store/document-records'
import { withWishedTags } from '@/documents/store/document-wishes'
import {
  changeDocument,
  changeDocuments,
  findDocument,
  restoreDeletedDocuments,
  setDocumentOpenedAt,
  updateDocument,
} from '@/documents/store/documents-slice'
import type { PageApiRecord } from '@/documents/store/page-records'
import {
  type CalibrationRecord,
  fromApiCalibration,
  removePageScales,
  setPageScales,
} from '@/documents/store/page-scales'
import { getPageById } from '@/documents/store/pages-slice'
import { removeDocumentTabs } from '@/documents/store/tabs'
import { failUpload } from '@/services/uploads'
import { canvasPageAnnotationsCommandsFromWebSocket } from './apply-commands'
import { sendAgainTo } from './command-queue'
import { confirmExternalSync, hubSubscriber } from './live-hub'
import { joinDocument } from './presence-news'
import type { IncomingCommand } from './server-annotations/incoming-commands'
import { keepDocumentWhole } from './whole-document'

const currentUserId = () => getCurrentUser(getState()).id

const fetchAgain = (documentId: string) =>
  fetchDocumentAction({ documentId }).catch((failure) => console.warn('Fetching a changed document failed', failure))

// ---- documents as wholes ----

interface DocumentPayload {
  readonly actionPerformed: string
  readonly documentId: string
  readonly actionUser?: string
  readonly actionUsers?: readonly string[]
  readonly version?: number
  readonly lastModified?: string
  readonly uniqueId?: string
  readonly done?: boolean
  readonly success?: boolean
  readonly listModel?: { readonly pageCount?: number }
  /** Those that the user gives it by now, where nothing else has changed */
  readonly tags?: readonly string[]
}

/** What comes within this time is one change. */
const MANY_MS = 200

/** Of all windows that hear of a sync, one does it. */
const tabSyncId = newUuid()
const syncIdentity = () => `${tabSyncId}-${currentUserId()}`

const isOwn = ({ actionUser }: DocumentPayload) => actionUser === currentUserId()

/** More at once are fetched as one list. */
const FEW = 5

let newcomers: string[] = []

/** Another device may be adding hundreds. */
const fetchNewcomers = throttle(
  async () => {
    const ids = newcomers
    newcomers = []
    if (ids.length > FEW) await fetchDocumentsAction({ force: true })
    // The list may have been asked for before.
    for (const id of ids) if (!findDocument(id)) await fetchAgain(id)
  },
  MANY_MS,
  { eager: true },
)

type DocumentHandler = (payload: DocumentPayload) => unknown

const DOCUMENT_NOTIFICATION_HANDLERS: Readonly<Record<string, DocumentHandler>> = {
  async Shared({ documentId, actionUser: userId }) {
    sendAgainTo(documentId)
    await fetchAgain(documentId)
    window.dispatchEvent(new CustomEvent('documentShared', { detail: { documentId, userId } }))
  },
  RoleChanged({ documentId }) {
    sendAgainTo(documentId)
    return fetchAgain(documentId)
  },
  ShareRemoved: ({ documentId, actionUsers }) =>
    actionUsers?.includes(currentUserId()) ? markAccessRevokedAction(documentId) : undefined,
  AccessRevoked: ({ documentId }) => markAccessRevokedAction(documentId),
  DocumentListReady({ documentId }) {
    dispatch(emitDocumentReady({ documentId }))
    if (findDocument(documentId)) return
    newcomers.push(documentId)
    return fetchNewcomers()
  },
  DocumentMigrated: ({ documentId }) => dispatch(emitDocumentApvReady({ documentId })),
  DocumentModified({ documentId, version, lastModified, actionUsers }) {
    if (version === undefined) return
    const updatedAt = Date.parse(lastModified ?? '') || Date.now()
    const own = actionUsers?.includes(currentUserId()) && { updatedByMeAt: updatedAt }
    // Every window hears it from the server.
    updateDocument(documentId, ({ updatedByMeAt: _earlier, ...document }) => ({
      ...document,
      cloudVersion: version,
      updatedAt,
      ...own,
    }))
  },
  Changed: (payload) => (isOwn(payload) && takeEcho(payload.documentId) ? undefined : fetchAgain(payload.documentId)),
  DocumentAccessed(payload) {
    const { documentId } = payload
    if (!isOwn(payload)) return fetchAgain(documentId)
    const { openedAt = 0 } = findDocument(documentId) ?? {}
    if (Date.now() - openedAt > MINUTE_MS) setDocumentOpenedAt(documentId, Date.now())
  },
  DocumentUploadProgress: ({ documentId, done, listModel }) =>
    done ? refreshUploadedDocumentAction({ documentId, document: listModel ?? {} }) : undefined,
  Upload: ({ documentId, success }) =>
    success === false && failUpload('cloudDocument', documentId, { type: 'processingFailed' }),
  ExternalSyncCompleted({ documentId }) {
    const source = findDocument(documentId)?.fileSource
    const lastSyncDate = new Date().toISOString()
    changeDocument(documentId, { isSyncing: false, ...(source && { fileSource: { ...source, lastSyncDate } }) })
  },
  ExternalSyncRequesting: ({ documentId }) => confirmExternalSync(documentId, syncIdentity()),
  ExternalSyncConfirmed({ documentId, uniqueId }) {
    if (uniqueId !== syncIdentity()) return
    window.dispatchEvent(new CustomEvent('exportToCloud', { detail: { documentKey: { documentId } } }))
  },
}

const findDocuments = (payloads: readonly DocumentPayload[]) =>
  uniqueValues(payloads.map(({ documentId }) => documentId)).flatMap((id) => findDocument(id) ?? [])
const idsOf = (documents: readonly DocumentRecord[]) => documents.map(({ id }) => id)

/** Thousands can be deleted, restored or tagged at once: each change of the store works through all documents. */
const HANDLERS_OF_MANY: Readonly<Record<string, (payloads: readonly DocumentPayload[]) => void>> = {
  Delete(payloads) {
    const documents = findDocuments(payloads).filter((document) => !isDocumentDeleted(document))
    for (const { id } of documents) dispatch(emitDocumentDeleted({ documentId: id }))
    const trashed = idsOf(documents.filter((document) => isTrashable(document, currentUserId())))
    const deletedAt = Date.now()
    changeDocuments(Object.fromEntries(trashed.map((id) => [id, { deletedAt }])))
    for (const id of trashed) dispatch(removeDocumentTabs(id))
    for (const id of idsOf(documents)) if (!trashed.includes(id)) removeDocumentAction(id)
  },
  Restored(payloads) {
    for (const { documentId } of payloads) {
      sendAgainTo(documentId)
      if (!findDocument(documentId)) void fetchAgain(documentId)
    }
    const deleted = idsOf(findDocuments(payloads).filter(isDocumentDeleted))
    if (deleted.length > 0) restoreDeletedDocuments(deleted)
  },
  PermanentlyDeleted(payloads) {
    const ids = idsOf(findDocuments(payloads))
    for (const documentId of ids) dispatch(emitDocumentDeleted({ documentId }))
    if (ids.length > 0) purgeDocuments(ids)
  },
  Tagged(payloads) {
    const told = new Map(payloads.map(({ documentId, tags = [] }) => [documentId, tags]))
    const changes = findDocuments(payloads).flatMap(({ id, tags: before }) => {
      const tags = sortTags(withWishedTags(getState(), id, told.get(id) ?? []))
      // The echo of what was done here
      return deepEqual(tags, before) ? [] : [[id, { tags }] as const]
    })
    changeDocuments(Object.fromEntries(changes))
  },
}

declare global {
  interface WindowEventMap {
    /** This window shall bring a document back into the drive that it came from. */
    exportToCloud: CustomEvent<{ readonly documentKey: { readonly documentId: string } }>
  }
}

/** Parts that stand above this folder may answer further notifications. */
export function addDocumentNotificationHandler(
  name: string,
  handler: (payload: { readonly id?: string }) => void,
): void {
  Object.assign(DOCUMENT_NOTIFICATION_HANDLERS, { [name]: handler })
}

/** What the server says of a document that is still on its way there is an echo, but for these. */
const ABOUT_UPLOADS = new Set(['DocumentListReady', 'Upload'])

let gathered: DocumentPayload[] = []
function handleGathered(name: string): void {
  const payloads = gathered
  gathered = []
  HANDLERS_OF_MANY[name]?.(payloads)
}
/** The first one at once, and what comes soon after it together */
const handleSoon = throttle(handleGathered, MANY_MS, { eager: true })
let lastName = ''

function handleDocument({ payload }: { readonly payload: DocumentPayload }): void {
  const name = payload.tags ? 'Tagged' : payload.actionPerformed
  // What happens to a document keeps its order.
  if (name !== lastName) handleSoon.finalize()
  lastName = name
  if (isOfThisDevice(findDocument(payload.documentId)) && !ABOUT_UPLOADS.has(payload.actionPerformed)) {
    bringBackAgain([payload.documentId])
    return
  }
  if (Object.hasOwn(HANDLERS_OF_MANY, name)) {
    gathered.push(payload)
    handleSoon(name).catch((failure) => console.error('Answering notifications failed', failure))
    return
  }
  const handler = DOCUMENT_NOTIFICATION_HANDLERS[name]
  if (handler)
    Promise.resolve(handler(payload)).catch((failure) => console.error('Answering a notification failed', failure))
  else console.debug('Unknown notification', name)
}

/** What happens to any document of the user, in all their windows */
export const listenDocumentNotifications = (): (() => void) =>
  hubSubscriber<{ payload: DocumentPayload }>('ReceiveDocument')(handleDocument)

// ---- layers ----

interface LayerPayload {
  readonly actionPerformed: 'LayerAdded' | 'LayerUpdated' | 'LayerRemoved'
  readonly documentId: string
  readonly layer?: LayerApiRecord
  readonly layerId?: string
}

function handleLayer({ payload }: { readonly payload: LayerPayload }): void {
  const { actionPerformed, documentId, layer, layerId } = payload
  if (layerId && actionPerformed === 'LayerRemoved') dispatch(layerRemovedAction({ documentId }, { id: layerId }))
  if (!layer) return
  const act = actionPerformed === 'LayerAdded' ? layerAddedAction : layerUpdatedAction
  dispatch(act({ documentId }, layerFromApi(layer)))
}

// ---- pages ----

interface PageDataPayload {
  readonly documentId: string
  readonly pageId?: string
  readonly actionPerformed?: 'PageAdded' | 'PageUpdated' | 'PageRemoved'
  readonly page?: PageApiRecord
  readonly pageAnnotation?: IncomingCommand
  readonly resources?: IncomingCommand['resources']
  readonly calibration?: CalibrationRecord
  readonly calibrationAction?: 'Set' | 'Delete'
  readonly bookmarkAction?: 'Add' | 'Update' | 'Delete'
  readonly bookmark?: BookmarkApiRecord
  readonly id?: string
}

const PAGE_DATA_BATCH_MS = 50

const batches = new Map<string, IncomingCommand[]>()

/** What comes for a page within a moment is one change. */
function queuePageDataCommand(pageKey: PageKey, command: IncomingCommand, document: DocumentHandle): void {
  const place = `${pageKey.documentId} ${pageKey.pageId}`
  const batch = batches.get(place)
  if (batch) {
    batch.push(command)
    return
  }
  const commands = [command]
  batches.set(place, commands)
  setTimeout(() => {
    batches.delete(place)
    canvasPageAnnotationsCommandsFromWebSocket(pageKey, commands, document).catch((failure: unknown) =>
      console.error('Taking in the markups of others failed', failure),
    )
  }, PAGE_DATA_BATCH_MS)
}

function handleAnnotation(
  { documentId, pageId = '', pageAnnotation, resources }: PageDataPayload,
  document: DocumentHandle,
) {
  const page = getPageById(pageId)(getState())
  if (!page || !pageAnnotation) return
  const pageKey = pageKeyOf({ documentId }, page)
  const { commandType, annotId = '', currentRevision = 0 } = pageAnnotation
  // The echo of what was done here
  if (commandType === 'AddAnnot' && getAnnotation(getState(), pageKey, annotId)) return
  const command = { ...pageAnnotation, ...(resources && { resources }) }
  const isUpdate = commandType === 'UpdateAnnot'
  queuePageDataCommand(pageKey, isUpdate ? { ...command, currentRevision: currentRevision + 1 } : command, document)
}

function handleBookmark({ documentId, bookmarkAction, bookmark, id = '' }: PageDataPayload): void {
  if (bookmarkAction === 'Delete') removeBookmarks(documentId, [id])
  if (!bookmark) return
  const record = { ...bookmarkFromApi(documentId)(bookmark), id }
  if (bookmarkAction === 'Add') addBookmarks(documentId, [record])
  else changeBookmark(documentId, id, record)
}

function handlePageData(payload: PageDataPayload, document: DocumentHandle): void {
  const { documentId, pageId = '', calibration, calibrationAction, bookmarkAction, actionPerformed, page } = payload
  if (payload.pageAnnotation) handleAnnotation(payload, document)
  else if (calibrationAction === 'Delete') removePageScales([pageId])
  else if (calibration && calibrationAction === 'Set') {
    setPageScales([{ id: '', title: '', ...fromApiCalibration(calibration), documentId, pageId }])
  } else if (bookmarkAction) handleBookmark(payload)
  else if (actionPerformed === 'PageRemoved') void dispatch(pageDeletedAction(documentId, pageId))
  else if (page) dispatch((actionPerformed === 'PageAdded' ? pageAddedAction : pageUpdatedAction)(documentId, page))
}

/** What others do in an open document */
export function listenDocumentDataNotifications(documentId: string, document: DocumentHandle): () => void {
  const whole = keepDocumentWhole(documentId)
  const isMeant = (payload: { readonly documentId: string }) =>
    payload.documentId === documentId && !isOfThisDevice(findDocument(documentId))
  const stops = [
    hubSubscriber<{ payload: LayerPayload }>('ReceiveLayerData')((message) => {
      if (isMeant(message.payload)) handleLayer(message)
    }),
    // A late message of the document that was left would land in this one.
    hubSubscriber<{ payload: PageDataPayload }>('ReceivePageData')(({ payload }) => {
      if (isMeant(payload)) handlePageData(payload, document)
    }),
    joinDocument(documentId, currentUserId(), whole.catchUp),
    whole.stop,
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
