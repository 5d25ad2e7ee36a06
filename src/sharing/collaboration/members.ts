import { getUserFullName } from '@/account/profile'
import type { DocumentRecord } from '@/documents/store/document-records'
import type { Viewer } from '@/sync/presence'

type DocumentUser = NonNullable<DocumentRecord['users']>[string]

/** Somebody who has a document; once for each window in which they have it open */
export interface Member {
  readonly user: DocumentUser
  readonly connectionId?: string
}

export const memberKey = ({ user, connectionId = '' }: Member): string => `${user.id} ${connectionId}`
export const memberName = ({ user }: Member): string => getUserFullName(user)

/** All who have the document; those who are here once for each of their windows */
export function listMembers(users: DocumentRecord['users'], viewers: readonly Viewer[]): Member[] {
  return Object.values(users ?? {}).flatMap((user): Member[] => {
    const windows = viewers.filter(({ userId }) => userId === user.id)
    return windows.length > 0 ? windows.map(({ connectionId }) => ({ user, connectionId })) : [{ user }]
  })
}

interface Situation {
  readonly viewers: readonly Viewer[]
  readonly presenting: readonly Viewer[]
  readonly mine: string | null
  readonly ownerId: string | undefined
  readonly hasMarkups: (userId: string) => boolean
}

const placeIn = (viewers: readonly Viewer[], { connectionId }: Member) =>
  viewers.findIndex((viewer) => viewer.connectionId === connectionId)

/** Who presents comes first, then the others as they came. */
export function sortActiveMembers(members: readonly Member[], { presenting, viewers }: Situation): Member[] {
  const rank = (member: Member) => {
    const place = placeIn(presenting, member)
    return place >= 0 ? place : presenting.length + 1 + placeIn(viewers, member)
  }
  return members.filter(({ connectionId }) => connectionId).toSorted((a, b) => rank(a) - rank(b))
}

/** The user, the owner, who is here, who has marked something up, and all others by name */
export function sortMembers(members: readonly Member[], situation: Situation): Member[] {
  const { viewers, mine, ownerId, hasMarkups } = situation
  const rank = (member: Member) => {
    if (mine && member.connectionId === mine) return 0
    if (member.user.id === ownerId) return 1
    if (member.connectionId) return 3 + placeIn(viewers, member)
    return viewers.length + (hasMarkups(member.user.id) ? 4 : 5)
  }
  return members.toSorted((a, b) => rank(a) - rank(b) || memberName(a).localeCompare(memberName(b)))
}
