import { singleFlight } from '@/core/async/calls'
import { NetworkRequestError } from '@/core/errors'
import { getState } from '@/core/store/access'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { getCurrentUser } from '@/core/user/current-user'
import { setAuthHooks } from '@/services/http-client'
import { fetchServerStarts, type ServerStart } from '@/services/server-starts'
import { hasMarkupsHere } from '../opening/document-offload'
import { hasFilesHere } from '../storage/browser-storage'
import { type DocumentRecord, isCloudDocument, isDocumentDeleted } from '../store/document-records'
import { changeDocuments, findDocument, getDocumentEntries } from '../store/documents-slice'
import { getDocumentPageIds } from '../store/pages-slice'

declare module '@/core/store/root-state' {
  interface RootState {
    serverStart?: { readonly at: number }
  }
}

/** The last one that this device has heard of */
const serverStart = defineStore(store, {
  key: 'serverStart',
  initialState: { at: 0 },
  persist: true,
  reach: 'windows',
})

/** Since when the server lacks what was done to a document, if it was set back to a backup. */
const findLoss = ({ updatedAt = 0 }: DocumentRecord, starts: readonly ServerStart[]): number | undefined =>
  starts.find(({ at, lastChange }) => lastChange < updatedAt && updatedAt < at)?.lastChange

/** Its files may have made room for others since. */
const wasEverOpen = async (id: string): Promise<boolean> => (await hasFilesHere(id)) || hasMarkupsHere(id)

/** What the server has lost of them may be nowhere but here: they are this device's again, and go there anew. */
async function takeBackLost(starts: readonly ServerStart[]): Promise<void> {
  const lost = new Map<string, number>()
  for (const document of Object.values(getDocumentEntries(getState()))) {
    const lostSince = findLoss(document, starts)
    const isKnownWhole = isCloudDocument(document) && document.hasRemoteResources && !isDocumentDeleted(document)
    if (lostSince && isKnownWhole && (await wasEverOpen(document.id))) lost.set(document.id, lostSince)
  }
  const { id: ownerId } = getCurrentUser(getState())
  const changeOf = ([id, lostSince]: readonly [string, number]) => {
    const sentPageIds = getDocumentPageIds(id)(getState())
    return [id, { isCloud: false, isUploading: true, ownerId, sentPageIds, lostSince }] as const
  }
  changeDocuments(Object.fromEntries([...lost].map(changeOf)))
}

const hearStart = singleFlight(async (at: number): Promise<void> => {
  const { at: known } = serverStart.getState()
  if (at <= known) return
  // Whoever comes for the first time knows of nothing that could be lost.
  if (known > 0) await takeBackLost(await fetchServerStarts(known))
  serverStart.setState({ at })
})

const isAnythingLost = () => Object.values(getDocumentEntries(getState())).some(({ lostSince }) => lostSince)

function watchServer() {
  const { at: before } = serverStart.getState()
  return async (at: number): Promise<void> => {
    await hearStart(at)
    // The question was about what the server had before.
    if (serverStart.getState().at !== before && isAnythingLost()) throw new NetworkRequestError('SET_BACK')
  }
}

/** From here on, nothing that the server says counts before it is known whether it was set back to a backup. */
export const watchServerStarts = (): void => setAuthHooks({ watchServer })

/** The server tells of documents that it had lost, or this user with them: what is here of them may go there now. */
export function bringBackAgain(documentIds: readonly string[]): void {
  const waiting = documentIds.filter((id) => {
    const document = findDocument(id)
    return document?.lostSince !== undefined && !document.isUploading
  })
  changeDocuments(Object.fromEntries(waiting.map((id) => [id, { isUploading: true }])))
}
