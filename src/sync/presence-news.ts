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
  stopFollowingAbsent,
  viewerCame,
  viewerLeft,
} from './presence'

/** So long, a broken line may take to be mended: who is followed is waited for. */
const ABSENCE_MS = 30_000
/** By then, a new connection has heard of whoever presents now. */
const HEARING_MS = 2000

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
  // After a broken line, somebody else may present: whoever was first goes on only if nobody does.
  let isPresenterKnown = false
  const tellPresenting = () => {
    if (isPresenterKnown && findMyPresentingUser(getPresence(getState()))) sendPresent(documentId, true)
  }
  const presentAgain = debounce(() => {
    isPresenterKnown = true
    tellPresenting()
  }, HEARING_MS)
  const stops = [
    () => learnAllNames.cancel(),
    () => presentAgain.cancel(),
    onHubConnectionStart(({ connectionId }) => {
      areAllNamed = false
      isPresenterKnown = false
      if (connectionId) connectionStarted(connectionId)
    }),
    onHubConnect(({ connected, userId, connectionId, isBroken }) => {
      if (!connected) {
        viewerLeft(connectionId)
        setTimeout(stopFollowingAbsent, isBroken ? ABSENCE_MS : 0, connectionId)
        return
      }
      viewerCame({ userId, connectionId })
      void learnAllNames()
      tellPresenting()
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
      followAgain()
      void presentAgain()
      onStart?.()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
    resetPresence()
  }
}
