import { debounce } from '@/core/async/calls'
import { getState } from '@/core/store/access'
import { fetchDocumentAction } from '@/documents/operations/document-fetching'
import { findDocument } from '@/documents/store/documents-slice'
import { listenToDocument, onFollow, onHubConnect, onHubConnectionStart, onPresent, sendPresent } from './live-hub'
import {
  connectionStarted,
  findMyPresentingUser,
  followAgain,
  followerChanged,
  getPresence,
  presentingChanged,
  resetPresence,
  stopFollowing,
  viewerCame,
  viewerLeft,
} from './presence'

/** What a lost connection forgot is said again with the next one. */
function repeatPresence(documentId: string): void {
  if (findMyPresentingUser(getPresence(getState()))) sendPresent(documentId, true)
  followAgain()
}

/** Those who are there are named one after the other. */
const GATHER_MS = 100

/** Who was given the document while this window still opened it is unknown to it. */
function learnNames(documentId: string): void {
  const users = findDocument(documentId)?.users
  if (!users || getPresence(getState()).canvasActiveUsers.every(({ userId }) => userId in users)) return
  fetchDocumentAction({ documentId }).catch((failure) => console.warn('Asking who is here failed', failure))
}

/**
 * From here on, this window hears what happens in a document, and who is here, who presents, and who follows whom. Calls
 * back each time that this has begun.
 */
export function joinDocument(documentId: string, userId: string, onStart?: () => void): () => void {
  const learnAllNames = debounce(() => learnNames(documentId), GATHER_MS)
  let areAllNamed = false
  const stops = [
    () => learnAllNames.cancel(),
    onHubConnectionStart(({ connectionId }) => {
      areAllNamed = false
      if (connectionId) connectionStarted(connectionId)
    }),
    onHubConnect(({ connected, userId, connectionId }) => {
      if (!connected) return viewerLeft(connectionId)
      viewerCame({ userId, connectionId })
      void learnAllNames()
      if (findMyPresentingUser(getPresence(getState()))) sendPresent(documentId, true)
      if (areAllNamed && getPresence(getState()).canvasFollowingUser?.userId === userId) followAgain()
    }),
    onPresent(({ userId, connectionId, isPresenting }) => presentingChanged({ userId, connectionId }, isPresenting)),
    onFollow(({ userId, connectionId, isFollowing }) => {
      followerChanged({ userId, connectionId }, isFollowing)
      // Two who follow each other would push each other's view outwards for ever.
      if (isFollowing && getPresence(getState()).canvasFollowingUser?.connectionId === connectionId) stopFollowing()
    }),
    // Comes last: at once, all who are there are named, and only once.
    listenToDocument(documentId, userId, () => {
      areAllNamed = true
      repeatPresence(documentId)
      onStart?.()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
    resetPresence()
  }
}
