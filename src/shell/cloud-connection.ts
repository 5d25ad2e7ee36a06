import { memoizeLast } from '@/core/async/calls'
import { loadPart } from '@/core/async/load-part'
import { isPassingFailure } from '@/core/errors'
import { getState } from '@/core/store/access'
import { store } from '@/core/store/store'
import { getCurrentUserRecord, isSignedIn } from '@/core/user/current-user'
import { expireDocumentPictures } from '@/document-actions/thumbnails/expire-pictures'
import { setCloudDocuments } from '@/documents/operations/cloud-documents'
import { migrateDocumentAction } from '@/documents/operations/document-edits'
import { fetchDocumentIfStaleAction, fetchDocumentsAction } from '@/documents/operations/document-fetching'
import { watchServerStarts } from '@/documents/operations/set-back-server'
import { sendDocumentWishes } from '@/documents/operations/wish-sender'
import { isUploadWanted } from '@/documents/store/document-records'
import { getDocumentWishes } from '@/documents/store/document-wishes'
import { getDocumentById, getDocumentEntries, getDocumentsFetchStatus } from '@/documents/store/documents-slice'
import { takeBackDocuments } from '@/documents/store/waiting-documents'
import { limitCloudFiles } from '@/sync/cloud-files'
import { listenDocumentNotifications } from '@/sync/document-notifications'
import { onHubConnectionStart, reconnectLiveHub } from '@/sync/live-hub'
import { connectMarkups } from '@/sync/markup-connection'
import { listenToAccount } from './account-news'
import { claimAnonymousAccount } from './auth-gate/claim-account'

/** Without a connection, a document is read and marked up as it was last seen. */
async function bringUpToDate(documentId: string): Promise<void> {
  await claimAnonymousAccount()
  try {
    await fetchDocumentIfStaleAction(documentId)
  } catch (failure) {
    if (!isPassingFailure(failure) || !getDocumentById(documentId)(getState())?.hasRemoteResources) throw failure
  }
}

/** What was saved without a connection, before signing in, or when the page was closed too early */
function sendKept(): void {
  const { markups, signatures } = getState()
  if (markups)
    import('@/sync/markup-library/library-sync')
      .then(({ syncMarkupLibraryQueue }) => syncMarkupLibraryQueue())
      .catch((failure) => console.warn('Sending saved markups failed', failure))
  if (signatures)
    import('@/sync/signatures')
      .then(({ sendUnsentSignatures }) => sendUnsentSignatures())
      .catch((failure) => console.warn('Sending signatures failed', failure))
}

/** What others did to the user's documents, and what was on its way to the server */
async function catchUp({ isStart = false } = {}): Promise<void> {
  const hasWishes = Object.keys(getDocumentWishes(getState())).length > 0
  sendKept()
  // Documents that somebody has opened by a link before signing in would be missing, and go from the screen.
  await claimAnonymousAccount()
  // What was deleted without a connection would come back for a moment.
  await sendDocumentWishes().catch((failure) => console.warn('Going on with documents failed', failure))
  // Whoever begins with the list of documents has just fetched it.
  const isFresh = isStart && !hasWishes && getDocumentsFetchStatus(getState()) === 'success'
  if (!isFresh) void fetchDocumentsAction({ force: true })
}

/** Every window is ready to go on with an upload, whichever has begun it. */
const goOnWithUploads = memoizeLast((documents: ReturnType<typeof getDocumentEntries>) => {
  const ids = Object.values(documents).flatMap((document) => (isUploadWanted(document) ? document.id : []))
  if (ids.length === 0) return
  loadPart(() => import('@/sync/cloud-upload'))
    .then(({ uploadDocument }) => Promise.all(ids.map(uploadDocument)))
    .catch((failure) => console.warn('Going on with uploads failed', failure))
})

/** From here on, whoever is signed in has their documents as the server has them. */
export function connectCloud(): void {
  watchServerStarts()
  limitCloudFiles()
  let isStart = true
  let userId: string | undefined
  let stopListening: (() => void) | undefined
  let stopSending: (() => void) | undefined
  const check = () => {
    const state = getState()
    const id = isSignedIn(state) ? getCurrentUserRecord(state)?.id : undefined
    if (id === userId) return
    userId = id
    setCloudDocuments(
      id
        ? {
            bringUpToDate,
            migrate: async (documentId) => void (await migrateDocumentAction({ documentId })),
            fetchWhole: async (documentId) =>
              (await loadPart(() => import('@/sync/whole-document'))).fetchWholeDocument(documentId),
          }
        : undefined,
    )
    stopListening?.()
    stopListening = undefined
    stopSending?.()
    stopSending = undefined
    reconnectLiveHub()
    if (!id) return
    takeBackDocuments(id)
    void catchUp({ isStart })
    // Nobody repeats what happened while the connection was lost. It may have been so from the start.
    let isLater = false
    const onStart = () => {
      if (isLater || getDocumentsFetchStatus(getState()) === 'failed') void catchUp()
      isLater = true
    }
    const followUploads = () => goOnWithUploads(getDocumentEntries(getState()))
    followUploads()
    const stops = [
      listenDocumentNotifications(),
      listenToAccount(),
      onHubConnectionStart(onStart),
      store.subscribe(followUploads),
    ]
    // What failed in a short break, which the live connection has borne with
    window.addEventListener('online', sendKept)
    stopListening = () => {
      window.removeEventListener('online', sendKept)
      for (const stop of stops) stop()
    }
    stopSending = connectMarkups(id)
  }
  // One window of the owner's brings a changed document back into its drive.
  window.addEventListener('exportToCloud', ({ detail }) => {
    import('@/document-actions/external-sync/write-back')
      .then(({ exportDocumentToCloud }) => exportDocumentToCloud(detail.documentKey.documentId))
      .catch((failure) => console.warn('Bringing a document back into its drive failed', failure))
  })
  store.subscribe(check)
  check()
  isStart = false
  expireDocumentPictures()
}
