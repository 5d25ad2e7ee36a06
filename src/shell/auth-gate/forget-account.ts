import { getCustomTemplates } from '@/account/custom-templates'
import { resetAnalytics } from '@/account/usage-events'
import { dispatch, getPersistor, getState } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import { sliceRegistry } from '@/core/store/slices'
import { appResetAction, clearUserData } from '@/core/store/store'
import { selectUiValue } from '@/core/store/ui-state'
import { discardDocumentData } from '@/documents/opening/document-offload'
import { deleteStoredDocument } from '@/documents/storage/browser-storage'
import { isCloudDocument } from '@/documents/store/document-records'
import {
  type DocumentsState,
  documentsSlice,
  getDocumentEntries,
  removeDocument,
} from '@/documents/store/documents-slice'
import { getPagedDocumentIds } from '@/documents/store/pages-slice'
import { removeDocumentTabs } from '@/documents/store/tabs'
import { clearImageCache } from '@/ui/kit/cached-image/image-cache'

/** Documents of this device with all that was drawn on them, tools, and what belongs to the device itself */
const KEPT_KEYS: ReadonlySet<string> = new Set([
  'documents',
  'canvasTabs',
  'canvasTools',
  'canvasHistory',
  'documentViewer',
  'documentsPages',
  'documentBookmarks',
  'documentLayers',
  'documentCalibrations',
  'canvasAnnotationsHash',
  'canvasAnnotationsCollection',
  'canvasAnnotationsDeletedQueue',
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
  return { ...Object.fromEntries(cleared), ui, documents: withoutCloud(documentsSlice.getState(state)) }
})

/** What an account has left on this device goes; the documents that are only here stay. */
export async function forgetAccount(): Promise<void> {
  // Of the thousands that an account may have, most were never opened here.
  const paged = new Set(getPagedDocumentIds(getState()))
  const opened = Object.values(getDocumentEntries(getState())).filter(
    (document) => isCloudDocument(document) && (document.hasRemoteResources || paged.has(document.id)),
  )
  const templates = Object.keys(getCustomTemplates(getState()))
  for (const { id } of opened) {
    dispatch(removeDocumentTabs(id))
    removeDocument(id)
  }
  clearUserData()
  dispatch(appResetAction())
  resetAnalytics()
  const results = await Promise.allSettled([
    ...opened.map(({ id }) => dispatch(discardDocumentData(id))),
    ...templates.map((id) => deleteStoredDocument(id)),
    clearImageCache(),
    getPersistor()?.flush(),
  ])
  for (const result of results)
    if (result.status === 'rejected') console.error('Something of the last account could not be deleted', result.reason)
}
