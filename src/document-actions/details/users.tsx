import { useStoreSelector } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import type { DocumentRecord } from '@/documents/store/document-records'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import type { AvatarSize } from '@/ui/kit/avatar'
import { UserAvatar } from '@/ui/kit/user-avatar'
import { cx } from '@/ui/style/class-names'

const MOST_SHOWN = 2

interface DocumentUsersProps {
  readonly document: DocumentRecord
  readonly size?: AvatarSize
  /** Of each picture: the line that keeps it apart from its neighbour */
  readonly avatarClassName?: string
}

/** Who else has the document: two of them, and how many more there are */
export function DocumentUsers({ document, size = 'md', avatarClassName }: DocumentUsersProps) {
  const currentUser = useStoreSelector(getCurrentUser)
  const { userCount = 0, userIds, userSampleIds = [], users, usersSample } = document
  if (userCount === 0) return null
  const shown = (userIds ?? userSampleIds)
    .filter((id) => id !== currentUser.id)
    .slice(0, MOST_SHOWN)
    .flatMap((id) => users?.[id] ?? usersSample?.[id] ?? [])
  // The user is among those who are counted.
  const rest = userCount - shown.length - 1
  return (
    <span className="flex items-center">
      {shown.length === 0 && <QlIcon icon={ICON_DEFINITIONS.usersAlt} width={12} />}
      {shown.map((user, index) => (
        <UserAvatar
          key={user.id}
          user={user}
          size={size}
          noDefaultImage
          className={cx('box-content', index > 0 && '-ml-1.5', avatarClassName)}
          style={{ zIndex: MOST_SHOWN - index }}
        />
      ))}
      {rest > 0 && <span className="ml-1 tabular-nums">{rest > 99 ? '99+' : `+${rest}`}</span>}
    </span>
  )
}
