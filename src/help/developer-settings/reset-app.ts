import { openDB } from 'idb'
import { createTabChannel } from '@/core/messaging/tab-channel'
import { getHistory, pushLocation } from '@/core/navigation/browser-history'
import { rootRoute } from '@/core/navigation/routes'
import { dispatch, getPersistor } from '@/core/store/access'
import { appResetAction, store } from '@/core/store/store'

declare global {
  interface Window {
    /** For tests, and for whoever helps somebody by telephone */
    __clearApp__?: typeof clearApp
    __resetApp__?: typeof resetApp
    clearDocument?: typeof clearDocument
  }
}

const otherWindows = createTabChannel<Record<'stop' | 'reload', undefined>>('clearing the application')

/** What is still in memory must not be saved again. */
function stopSaving(): void {
  store.freeze()
  getPersistor()?.stop()
}

async function clearDatabase(name: string): Promise<void> {
  const database = await openDB(name)
  try {
    // Deleting would wait for all windows that have it open.
    await Promise.all([...database.objectStoreNames].map((storeName) => database.clear(storeName)))
  } finally {
    database.close()
  }
}

interface ClearOptions {
  /** What the browser keeps beside the databases, too: settings of this device, sessions, cookies */
  readonly clearStorage?: boolean
}

/** Deletes everything that the application has stored on this device. Other windows would write old data back, so they stop. */
export async function clearApp({ clearStorage = false }: ClearOptions = {}): Promise<void> {
  otherWindows.emit('stop')
  for (const { name } of await indexedDB.databases()) if (name) await clearDatabase(name)
  dispatch(appResetAction())
  await getPersistor()?.purge()
  if (clearStorage) {
    localStorage.clear()
    sessionStorage.clear()
    for (const cookie of document.cookie.split(';')) {
      // biome-ignore lint/suspicious/noDocumentCookie: not every browser has the newer way.
      document.cookie = `${cookie.split('=')[0]?.trim()}=;expires=${new Date().toUTCString()};path=/`
    }
  }
  otherWindows.emit('reload')
}

async function resetApp(options?: ClearOptions): Promise<void> {
  await clearApp(options)
  stopSaving()
  window.location.reload()
}

/** Forgets what this device has of a document, and fetches the list anew: one of the cloud comes back as it is there. */
async function clearDocument(documentId: string): Promise<void> {
  const [{ removeDocumentAction }, { fetchDocumentsAction }] = await Promise.all([
    import('@/documents/operations/local-removal'),
    import('@/documents/operations/document-fetching'),
  ])
  // Its screen would wait for pages that nobody fetches.
  if (getHistory().location.pathname.includes(documentId)) pushLocation(rootRoute())
  removeDocumentAction(documentId)
  await fetchDocumentsAction({ force: true })
}

/** Called once, at the start. */
export function installResetHooks(): void {
  otherWindows.on('stop', stopSaving)
  otherWindows.on('reload', () => window.location.reload())
  window.__clearApp__ = clearApp
  window.__resetApp__ = resetApp
  window.clearDocument = clearDocument
}

/** Nothing of one environment may reach the next. */
export async function switchEnvironment(name: string | null): Promise<void> {
  await clearApp()
  stopSaving()
  localStorage.clear()
  if (name) localStorage.setItem('env', name)
  window.location.assign('/')
}
