import { getCustomTemplates } from '@/account/custom-templates'
import { isAnonymousUser } from '@/account/profile'
import { resetAnalytics } from '@/account/usage-events'
import { TOOLS_FILE_KEY } from '@/builder/pdf-tools/tool-page/stored-inputs'
import { getPersistor, getState } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import { rootReducer } from '@/core/store/reducers'
import type { RootState } from '@/core/store/root-state'
import { sliceRegistry } from '@/core/store/slices'
import { appResetAction, clearUserData, setWholeState } from '@/core/store/store'
import { selectUiValue } from '@/core/store/ui-state'
import { getCurrentUserId, getCurrentUserRecord } from '@/core/user/current-user'
import { uniqueValues } from '@/core/values/lists'
import { annotationResourceStore } from '@/documents/annotations/resources'
import { pagesOfWork, parseWork, unfinishedWork } from '@/documents/annotations/unfinished-work'
import { deleteDocumentFiles } from '@/documents/opening/document-offload'
import { documentDataStore } from '@/documents/opening/put-away-data'
import { deleteStoredDocument } from '@/documents/storage/browser-storage'
import { isCloudDocument } from '@/documents/store/document-records'
import {
  type DocumentsState,
  documentsSlice,
  dropDocumentState,
  getDocumentEntries,
  removeDocument,
} from '@/documents/store/documents-slice'
import { getPagedDocumentIds } from '@/documents/store/pages-slice'
import { leaveDocumentsToDevice, putDocumentsAside } from '@/documents/store/waiting-documents'
import { clearConsumedLinks, fetchAccountEnd } from '@/services/account'
import { readCommandsText } from '@/sync/command-store'
import { clearImageCache } from '@/ui/kit/cached-image/image-cache'

/** Documents of this device with all that was drawn on them, tools, and what belongs to the device itself */
const KEPT_KEYS: ReadonlySet<string> = new Set([
  'documents',
  'waitingDocuments',
  'canvasTabs',
  'canvasTools',
  'canvasHistory',
  'documentViewer',
  'documentsPages',
  'bookmarks',
  'documentLayers',
  'documentCalibrations',
  'canvasAnnotationsHash',
  'canvasAnnotationsCollection',
  'canvasAnnotationsDeletedQueue',
  'leftSession',
  'userLocalSettings',
  'messages',
  'onTouchDevice',
  'transientUi',
  'width',
  '_persist',
])
const KEPT_UI = ['breakpoint'] as const

const withoutCloud = (documents: DocumentsState): DocumentsState => ({
  ...documents,
  entries: Object.fromEntries(Object.entries(documents.entries).filter(([, document]) => !isCloudDocument(document))),
})

documentsSlice.handleExternalAction(clearUserData, (state) => {
  const start = createLegacyRootState() as unknown as Record<string, unknown>
  const startOf = (key: string) => start[key] ?? sliceRegistry.get(key)?.getState({} as RootState)
  const cleared = Object.entries(state).map(([key, value]) => [key, KEPT_KEYS.has(key) ? value : startOf(key)])
  const ui = {
    ...(start.ui as object),
    ...Object.fromEntries(KEPT_UI.map((name) => [name, selectUiValue(name)(state)])),
  }
  const documents = withoutCloud(documentsSlice.getState(state))
  const next = { ...Object.fromEntries(cleared), ui, documents } as RootState
  const user = getCurrentUserRecord(state)
  return user && !isAnonymousUser(user) ? putDocumentsAside(next, user.id) : next
})

/** Of the thousands of cloud documents that an account may have, most were never opened here. */
function listOpened(state: RootState): string[] {
  const paged = new Set(getPagedDocumentIds(state))
  return Object.values(getDocumentEntries(state)).flatMap((document) =>
    isCloudDocument(document) && (document.hasRemoteResources || paged.has(document.id)) ? document.id : [],
  )
}

const withoutAccount =
  (opened: readonly string[]) =>
  (state: RootState): RootState =>
    [
      ...opened.flatMap((id) => [removeDocument.toBeDispatched(id), dropDocumentState.toBeDispatched(id)]),
      clearUserData.toBeDispatched(),
      appResetAction(),
      // Every window does the same by itself.
    ].reduce<RootState>((rest, action) => rootReducer(rest, { ...action, noBroadcast: true }), state)

/**
 * Pictures of markups, and what was half done when the browser ended: what belongs to nothing that stays. A
 * copied markup shows the picture of another document.
 */
async function deleteUnnamed(kept: () => RootState): Promise<void> {
  const [pictures, unfinished, putAway] = await Promise.all([
    annotationResourceStore.transaction((records) => records.getAll()),
    unfinishedWork.transaction((records) => records.getAll()),
    documentDataStore.transaction((records) => records.getAll()),
  ])
  if (pictures.length + unfinished.length === 0) return
  const named = [JSON.stringify(kept()), JSON.stringify(putAway), await readCommandsText()]
  const isNamed = (id: string | undefined) => id && named.some((text) => text.includes(id))
  const keysOf = (records: readonly { key: string }[]) => records.map(({ key }) => key)
  await Promise.all([
    annotationResourceStore.delAll(
      keysOf(pictures.filter(({ key, val }) => !isNamed(key) && !isNamed(val.documentKey?.documentId))),
    ),
    unfinishedWork.delAll(keysOf(unfinished.filter(({ val }) => !pagesOfWork(parseWork(val) ?? {}).some(isNamed)))),
  ])
}

const warn = (failure: unknown) => console.error('Something of the last account could not be deleted', failure)

/** A window that has slept may know of a sign-out only now: what is saved by then belongs to the next person. */
async function isSomebodyElseHere(): Promise<boolean> {
  const known = getCurrentUserRecord(getState())
  const saved = await getPersistor()?.readSaved().catch(warn)
  const next = saved && getCurrentUserRecord(saved)
  return Boolean(known && next && next.id !== known.id)
}

/** Without a connection, nobody waits long to leave. */
const LONGEST_QUESTION_MS = 5000

/** Here or on another device: then nobody comes back to it. */
export async function isAccountDeleted(): Promise<boolean> {
  const user = getCurrentUserRecord(getState())
  if (!user || isAnonymousUser(user)) return false
  const signal = AbortSignal.timeout(LONGEST_QUESTION_MS)
  return fetchAccountEnd({ userId: user.id }, null, null, { signal }).then(
    ({ isDeleted }) => isDeleted,
    (failure) => {
      console.warn('Whether the account still exists is unknown', failure)
      return false
    },
  )
}

/**
 * What an account has left on this device goes; the documents that are only here stay. The saved state comes after the
 * files: as long as it names the user, the next start does all of this once more.
 */
export async function forgetAccount(): Promise<void> {
  const persistor = getPersistor()
  if (await isSomebodyElseHere()) {
    persistor?.stop()
    setWholeState(withoutAccount(listOpened(getState()))(getState()))
    return
  }
  if (await isAccountDeleted()) {
    leaveDocumentsToDevice(getCurrentUserId(getState()))
    await persistor?.flush().catch(warn)
  }
  const saved = (await persistor?.read().catch(warn))?.state ?? getState()
  // Other windows have opened other documents, or have forgotten already what is open in this one.
  const opened = uniqueValues([saved, getState()].flatMap(listOpened))
  const change = withoutAccount(opened)
  const deleteFiles = () => Promise.all(opened.map((id) => deleteDocumentFiles(id).catch(warn)))
  clearConsumedLinks()
  resetAnalytics()
  await Promise.all([
    deleteFiles(),
    ...Object.keys(getCustomTemplates(saved)).map((id) => deleteStoredDocument(id).catch(warn)),
    deleteStoredDocument(TOOLS_FILE_KEY).catch(warn),
    clearImageCache().catch(warn),
  ])
  await deleteUnnamed(() => change(saved)).catch(warn)
  if (persistor) await persistor.forget(change).catch(warn)
  else setWholeState(change(getState()))
  // Until now, the screen of a document may have kept pictures of its pages.
  await deleteFiles()
}
