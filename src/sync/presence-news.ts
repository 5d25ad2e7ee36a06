import { getState } from '@/core/store/access'
import { onFollow, onHubConnect, onHubConnectionStart, onPresent, sendFollow, sendPresent } from './live-hub'
import {
  connectionStarted,
  findMyPresentingUser,
  followerChanged,
  getPresence,
  presentingChanged,
  resetPresence,
  stopFollowing,
  viewerCame,
  viewerLeft,
} from './presence'

/**
 * Who is here, who presents, and who follows whom. Begins before the window listens to the document, for then all who are
 * there are named once. What a lost connection forgot is said again with the next one.
 */
export function listenToPresence(documentId: string): () => void {
  const stops = [
    onHubConnectionStart(({ connectionId }) => {
      if (!connectionId) return
      connectionStarted(connectionId)
      const presence = getPresence(getState())
      if (findMyPresentingUser(presence)) sendPresent(documentId, true)
      if (presence.canvasFollowingUser) sendFollow(presence.canvasFollowingUser.connectionId, true)
    }),
    onHubConnect(({ connected, userId, connectionId }) => {
      if (!connected) return viewerLeft(connectionId)
      viewerCame({ userId, connectionId })
      if (findMyPresentingUser(getPresence(getState()))) sendPresent(documentId, true)
    }),
    onPresent(({ userId, connectionId, isPresenting }) => presentingChanged({ userId, connectionId }, isPresenting)),
    onFollow(({ userId, connectionId, isFollowing }) => {
      followerChanged({ userId, connectionId }, isFollowing)
      // Two who follow each other would push each other's view outwards for ever.
      if (isFollowing && getPresence(getState()).canvasFollowingUser?.connectionId === connectionId) stopFollowing()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
    resetPresence()
  }
}
