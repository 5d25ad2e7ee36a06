import { getUserFullName } from '@/account/profile'
import { toSearchText } from '@/core/text/search-text'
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
  /** Kept after the user has stopped following, so that nobody jumps to another place then */
  readonly lastFollowed: string | undefined
  readonly mine: string | null
  readonly ownerId: string | undefined
  readonly hasMarkups: (userId: string) => boolean
}

const placeIn = (viewers: readonly Viewer[], { connectionId }: Member) =>
  viewers.findIndex((viewer) => viewer.connectionId === connectionId)

/** Who presents comes first, then whom the user has followed, then the others as they came. */
export function sortActiveMembers(members: readonly Member[], situation: Situation): readonly Member[] {
  const { presenting, viewers, lastFollowed } = situation
  const rank = (member: Member) => {
    const place = placeIn(presenting, member)
    if (place >= 0) return place
    return presenting.length + (member.connectionId === lastFollowed ? 0 : 1 + placeIn(viewers, member))
  }
  return sortedBy(
    members.filter(({ connectionId }) => connectionId),
    rank,
  )
}

/** The user, the owner, who is here, who has marked something up, and all others by name */
export function sortMembers(members: readonly Member[], situation: Situation): readonly Member[] {
  const { viewers, mine, ownerId, hasMarkups } = situation
  const rank = (member: Member) => {
    if (mine && member.connectionId === mine) return 0
    if (member.user.id === ownerId) return 1
    if (member.connectionId) return 3 + placeIn(viewers, member)
    return viewers.length + (hasMarkups(member.user.id) ? 4 : 5)
  }
  return sortedBy(members, rank)
}

const byName = new Intl.Collator()

/** There may be hundreds: each is looked at once. */
function sortedBy(members: readonly Member[], rank: (member: Member) => number): readonly Member[] {
  return members
    .map((member) => ({ member, rank: rank(member), name: memberName(member) }))
    .sort((a, b) => a.rank - b.rank || byName.compare(a.name, b.name))
    .map(({ member }) => member)
}

/** What a search looks through; those without a name are found as what they are. */
export function searchTextOf({ user }: Member): string {
  const text = [user.firstName, user.lastName, user.email].filter(Boolean).join(' ')
  return compactText(text || 'anonymous')
}

export const compactText = (text: string): string => toSearchText(text.replace(/\s/g, ''))
