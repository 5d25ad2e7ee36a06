import { serialQueue } from '@/core/async/calls'
import { IndexedDbError } from '@/core/errors'
import { tellUser } from '@/core/storage/tell-user'
import { dispatch, getPersistor, getState, type StoreAction, type Thunk } from '@/core/store/access'
import { mergeChanges } from '@/core/store/merge-changes'
import type { RootState } from '@/core/store/root-state'
import { type DocumentKey, isPdfDocumentKey, isPersistentDocumentKey } from '@/core/values/document-keys'
import { shallowEqualObjects } from '@/core/values/records'
import { collectAnnotationData, withNewerMarkups } from '../annotations/document-state'
import { deleteStoredDocument } from '../storage/browser-storage'
import { type DocumentRecord, isCloudDocument } from '../store/document-records'
import {
  dropDocumentState,
  getDocumentById,
  offloadData,
  restoreData,
  restoreWithoutData,
  updateDocument,
} from '../store/documents-slice'
import { changePages, getDocumentPageIds } from '../store/pages-slice'
import { forgetJoined, joinedWithRecord, joinRecord, needsRecordToJoin } from './joined-records'
import {
  documentsOfSeveralTabs,
  isLoadedHere,
  isOpenedElsewhere,
  isOpenHere,
  noteLeft,
  noteLoaded,
  noteOffloaded,
  noteOpened,
  noteUnread,
  noteWanted,
  onOpenedElsewhere,
  onSavedElsewhere,
  tellSaved,
} from './other-tabs'
import {
  collectDocumentData,
  type DocumentDataRecord,
  documentDataStore,
  readDocumentData,
  writeDocumentData,
} from './put-away-data'

/** State never changes in place, so looking one level deep is enough. */
const isSameData = (a: DocumentDataRecord, b: DocumentDataRecord): boolean =>
  (Object.keys(a) as (keyof DocumentDataRecord)[]).every((field) =>
    shallowEqualObjects(Object(a[field]), Object(b[field])),
  )

/** Throw-away documents and combined views keep nothing of their own. */
const hasOwnData = (key: DocumentKey): boolean => isPdfDocumentKey(key) && isPersistentDocumentKey(key)

// One document after the other: the screen restores the next one while the one before is still being written.
const inTurn = serialQueue()

/** Each tab keeps the data of its own documents: what another one has drawn meanwhile must not go from its memory. */
const dispatchHere = (action: StoreAction) => dispatch({ ...action, noBroadcast: true })

/** How many still need the data of a document, whatever the screen shows. */
const inUse = new Map<string, number>()

/** On the screen of this window, or being exported, searched, drawn … */
export const isUsedHere = (documentId: string): boolean => isOpenHere(documentId) || inUse.has(documentId)

// ---- out of memory ----

/** A pen that never rests could keep us writing. */
const MAX_WRITES = 3

function canBeOffloaded(document: DocumentRecord | null, state: RootState): document is DocumentRecord {
  if (!document || document.accessRevoked || document.dataOffloaded || document.isUploading) return false
  // What was done to the pages of a combined document is undone with the others at hand.
  if (document.isVirtual) return false
  // The user may be back, here or in another tab.
  if (isUsedHere(document.id) || isOpenedElsewhere(document.id)) return false
  return getDocumentPageIds(document.id)(state).length > 0
}

const offload = inTurn(async (key: DocumentKey): Promise<string | false> => {
  const { documentId } = key
  for (let i = 0; i < MAX_WRITES; i++) {
    const state = getState()
    const document = getDocumentById(documentId)(state)
    if (!canBeOffloaded(document, state)) return false
    if (!isCloudDocument(document) && !document.hasRetrievedDataFromDocument) {
      // Its file is still being read: the document follows as soon as its pages are known.
      updateDocument(documentId, (known) => ({ ...known, offloaded: true }))
      return false
    }
    const data = collectDocumentData(key, state)
    try {
      await writeDocumentData(documentId, data)
    } catch (failure) {
      console.warn('Offloading document data failed, falling back to in-memory state', key, failure)
      return false
    }
    // Only what is safely written leaves the memory.
    const now = getState()
    if (canBeOffloaded(getDocumentById(documentId)(now), now) && isSameData(data, collectDocumentData(key, now))) {
      dispatchHere(offloadData.toBeDispatched(key))
      noteOffloaded(documentId)
      forgetJoined(documentId)
      return documentId
    }
  }
  return false
})

/** Gives windows that save no state what was drawn in this one. */
const shareByRecord = inTurn(async (key: DocumentKey): Promise<void> => {
  const document = getDocumentById(key.documentId)(getState())
  if (!document || document.offloaded || !needsRecordToJoin(document) || !isOpenedElsewhere(document.id)) return
  if (await joinRecord(key)) tellSaved(document.id)
})

/** The other tabs hear of it once the saved state says so, too: there they find where the data is. */
async function putAway(key: DocumentKey): Promise<string | false> {
  const offloaded = await offload(key)
  if (!offloaded) {
    await shareByRecord(key)
    return false
  }
  await getPersistor()
    ?.flush()
    .catch(() => {})
  tellSaved(offloaded)
  return offloaded
}

/** Writes what is known of a document's pages to this device and frees the memory. False when it stayed there. */
export const offloadDocumentData =
  (documentKey: DocumentKey): Thunk<Promise<string | false | null>> =>
  async () => {
    if (!hasOwnData(documentKey)) return null
    noteLeft(documentKey.documentId)
    return putAway(documentKey)
  }

// ---- and back ----

/** Whether anything is drawn on a document, wherever this device keeps it. In doubt, there is. */
export async function hasMarkupsHere(documentId: string): Promise<boolean> {
  if (isOpenedElsewhere(documentId)) return true
  const state = getState()
  const inMemory = collectAnnotationData({ documentId }, state).annotationsCollection
  const isElsewhere = getDocumentById(documentId)(state)?.offloaded
  try {
    const markups = isElsewhere ? (await readDocumentData(documentId))?.annotationsCollection : inMemory
    return Object.values(markups ?? {}).some((page) => Object.keys(page).length > 0)
  } catch {
    return true
  }
}

/**
 * Brings back what this device keeps of a document; false when that is nothing. What another tab has done lies in the
 * state that all tabs save. The user may go on drawing while that is read.
 */
async function takeData(key: DocumentKey, document: DocumentRecord, isStale: boolean): Promise<boolean> {
  const { documentId } = key
  const before = getState()
  const saved = isStale ? await getPersistor()?.read() : undefined
  const join = <Data>(collect: (key: DocumentKey, state: RootState) => Data): Data =>
    saved
      ? (mergeChanges(collect(key, before), collect(key, getState()), collect(key, saved.state)) as Data)
      : collect(key, getState())

  const savedDocument = saved && getDocumentById(documentId)(saved.state)
  const isInState = savedDocument && !savedDocument.offloaded && getDocumentPageIds(documentId)(saved.state).length > 0
  const isJoined = isStale && needsRecordToJoin(document)
  const isInRecord = !isInState && (document.dataOffloaded || savedDocument?.dataOffloaded || isJoined)
  const record = isInRecord ? await readDocumentData(documentId) : undefined
  if (!isInState && !record) return false
  const collect = () => {
    if (!record) return join(collectDocumentData)
    return isJoined ? joinedWithRecord(key, record) : withNewerMarkups(record, join(collectAnnotationData))
  }
  const take = () => void dispatchHere(restoreData.toBeDispatched(key, collect()))
  if (saved) await saved.takeOver(documentId, take)
  else take()
  return true
}

function onReadFailure(document: DocumentRecord, failure: unknown): false {
  console.error('Error retrieving from document data store', document.id, failure)
  // All is here but what another tab has done lately.
  if (!document.offloaded) return false
  const message = `The markups of "${document.title}" could not be read from this device. They are still there: open the document again.`
  tellUser(message)
  throw new IndexedDbError('INDEXED_DB_DOCUMENT_DATA', message).withCause(failure).captureInSentry()
}

/** The browser has thrown the record away. What the file and the server know can be read again. */
function startAnew(key: DocumentKey, document: DocumentRecord): void {
  const { documentId } = key
  const unread = { documentAnnotationsStatus: undefined, cloudAnnotationsStatus: undefined }
  changePages(documentId, Object.fromEntries(getDocumentPageIds(documentId)(getState()).map((id) => [id, unread])))
  if (isCloudDocument(document)) return
  updateDocument(documentId, ({ hasRetrievedDataFromDocument: _isRead, ...rest }) => rest)
  tellUser(`This device no longer has the markups of "${document.title}". Those in the file itself are shown again.`)
}

const restore = inTurn(async (key: DocumentKey, isStale: boolean): Promise<boolean> => {
  const { documentId } = key
  const document = getDocumentById(documentId)(getState())
  if (!document || (!document.offloaded && !isStale)) return false
  const isHere = isLoadedHere(documentId) && !isStale
  const isRestored =
    !isHere &&
    (await takeData(key, document, isStale).catch((failure) => {
      if (isStale) noteUnread(documentId)
      return onReadFailure(document, failure)
    }))
  if (isRestored) return true
  if (document.offloaded) dispatchHere(restoreWithoutData.toBeDispatched(key))
  if (document.dataOffloaded && !isHere) startAnew(key, document)
  return false
})

async function bringBack(documentKey: DocumentKey): Promise<boolean> {
  const { documentId } = documentKey
  const isRestored = await restore(documentKey, noteWanted(documentId))
  noteLoaded(documentId)
  return isRestored
}

/** Other windows with the same documents take over what was drawn here. Those in the cloud hear of it from there. */
export async function shareChanges(): Promise<void> {
  const shared = documentsOfSeveralTabs().filter((id) => !isCloudDocument(getDocumentById(id)(getState())))
  if (shared.length === 0) return
  const persistor = getPersistor()
  await persistor?.flush()
  for (const documentId of shared) {
    if (persistor) tellSaved(documentId)
    else await shareByRecord({ documentId })
  }
}

// Whoever turns to a window on a second screen goes on with what was drawn in this one.
globalThis.addEventListener?.('blur', () => void shareChanges().catch(() => {}))

// Whoever opens it there finds what was drawn here.
onOpenedElsewhere((documentId) => {
  if (isLoadedHere(documentId)) shareByRecord({ documentId }).catch(() => {})
})

// Also when this tab opened it while the other one put it away: what it took over is gone from the saved state.
onSavedElsewhere((documentId) => {
  if (isUsedHere(documentId)) bringBack({ documentId }).catch(() => {})
})

/** Brings back what is known of a document's pages. True when there was something, so that it can be offloaded again. */
export const restoreDocumentData =
  (documentKey: DocumentKey): Thunk<Promise<boolean>> =>
  async () => {
    if (!hasOwnData(documentKey)) return false
    noteOpened(documentKey.documentId)
    return bringBack(documentKey)
  }

/** Keeps the data of a document in memory as long as the function runs. The user may leave the document meanwhile. */
export async function withDocumentData<T>(documentKey: DocumentKey, use: () => Promise<T>): Promise<T> {
  const { documentId } = documentKey
  inUse.set(documentId, (inUse.get(documentId) ?? 0) + 1)
  try {
    if (hasOwnData(documentKey)) await bringBack(documentKey)
    return await use()
  } finally {
    const others = (inUse.get(documentId) ?? 1) - 1
    if (others > 0) inUse.set(documentId, others)
    else inUse.delete(documentId)
    if (hasOwnData(documentKey) && !isOpenHere(documentId)) void putAway(documentKey)
  }
}

/** In turn, for the document may just be put away. */
export const deleteDocumentFiles = inTurn(async (documentId: string): Promise<void> => {
  await deleteStoredDocument(documentId)
  await documentDataStore.del(documentId)
})

/** Forgets all that this device keeps of a document but its record. */
export const discardDocumentData =
  (documentId: string): Thunk<Promise<void>> =>
  async () => {
    dropDocumentState(documentId)
    await deleteDocumentFiles(documentId)
  }
