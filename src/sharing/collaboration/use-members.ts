import { useMemo, useState } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { getDocumentAnnotations } from '@/documents/annotations/collection'
import type { DocumentRecord } from '@/documents/store/document-records'
import {
  findMyPresentingUser,
  startFollowing,
  startPresenting,
  stopFollowing,
  stopPresenting,
  usePresence,
  type Viewer,
} from '@/sync/presence'
import { listMembers, type Member, sortActiveMembers, sortMembers } from './members'

type From = Parameters<typeof startPresenting>[2]

export function useMembers(document: DocumentRecord) {
  const myId = useStoreSelector((state) => getCurrentUser(state).id)
  const mine = usePresence(({ canvasMyConnectionId }) => canvasMyConnectionId)
  const others = usePresence(({ canvasActiveUsers }) => canvasActiveUsers)
  const presenting = usePresence(({ canvasPresentingUsers }) => canvasPresentingUsers)
  const following = usePresence(({ canvasFollowingUser }) => canvasFollowingUser)
  const [lastFollowed, setLastFollowed] = useState(following?.connectionId)
  if (following && following.connectionId !== lastFollowed) setLastFollowed(following.connectionId)
  const isPresenting = usePresence(findMyPresentingUser) !== undefined
  const markups = useStoreSelector((state) => getDocumentAnnotations(state, { documentId: document.id }))
  const { id: documentId, users, ownerId } = document

  const lists = useMemo(() => {
    const viewers: Viewer[] = [...(mine ? [{ userId: myId, connectionId: mine }] : []), ...others]
    const authors = new Set(
      Object.values(markups ?? {}).flatMap((page) => Object.values(page ?? {}).map(({ userId }) => userId)),
    )
    const hasMarkups = (userId: string) => authors.has(userId)
    const situation = { viewers, presenting, lastFollowed, mine, ownerId, hasMarkups }
    const members = listMembers(users, viewers)
    return { hasMarkups, all: sortMembers(members, situation), active: sortActiveMembers(members, situation) }
  }, [mine, myId, others, presenting, lastFollowed, ownerId, users, markups])

  const isMine = ({ connectionId }: Member) => connectionId !== undefined && connectionId === mine
  const isFollowed = ({ connectionId }: Member) =>
    connectionId !== undefined && connectionId === following?.connectionId
  const presents = ({ connectionId }: Member) => presenting.some((viewer) => viewer.connectionId === connectionId)

  /** What pressing somebody does; nothing for who isn't here */
  function actionOf(member: Member, from: From) {
    const { user, connectionId } = member
    if (!connectionId) return undefined
    if (isMine(member) && isPresenting)
      return { key: 'stopPresenting', run: () => stopPresenting(documentId, from) } as const
    if (isMine(member))
      return { key: 'startPresenting', run: () => startPresenting(documentId, user.id, from) } as const
    if (isFollowed(member)) return { key: 'stopFollowing', run: () => stopFollowing(from) } as const
    return { key: 'startFollowing', run: () => startFollowing({ userId: user.id, connectionId }, from) } as const
  }
  return { ...lists, isMine, isFollowed, presents, actionOf, count: Object.keys(users ?? {}).length }
}

export type Members = ReturnType<typeof useMembers>
