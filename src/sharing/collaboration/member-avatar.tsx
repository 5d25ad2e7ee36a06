import { isNameless } from '@/account/profile'
import { usePersonColor } from '@/ui/kit/person-color'
import { UserAvatar } from '@/ui/kit/user-avatar'
import type { Member } from './members'
import type { Members } from './use-members'

interface MemberAvatarProps {
  readonly member: Member
  readonly members: Pick<Members, 'isFollowed' | 'isMine' | 'presents'>
  readonly size: number
}

/** Somebody with a ring in their colour while they lead: solid if the user goes along, else dashed */
export function MemberAvatar({ member, members, size }: MemberAvatarProps) {
  const { user, connectionId } = member
  const color = usePersonColor(user.id)
  const isLeading = members.isFollowed(member) || (members.isMine(member) && members.presents(member))
  const ring = isLeading ? 'solid' : members.presents(member) ? 'dashed' : 'none'
  return (
    <span
      className={ring === 'dashed' ? 'animate-pulse rounded-full' : 'rounded-full'}
      style={{ outline: `2px ${ring} ${color}`, outlineOffset: 1 }}
    >
      <UserAvatar user={user} size={size} isAnonymous={isNameless(user)} noDefaultImage>
        {connectionId && (
          <span
            className="absolute top-0 right-0 size-2 rounded-full border border-back-200 bg-lime-500"
            data-active=""
          />
        )}
      </UserAvatar>
    </span>
  )
}
