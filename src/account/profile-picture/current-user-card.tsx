import { useStoreSelector } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { IconTitleSubtitle } from '@/ui/kit/avatar'
import { UserAvatar } from '@/ui/kit/user-avatar'
import { getUserFullName, isAnonymousUser } from '../profile'
import { ProfilePicture } from './profile-picture'

/** Who is signed in */
export function CurrentUserCard() {
  const user = useStoreSelector(getCurrentUser)
  const isAnonymous = isAnonymousUser(user)
  return (
    <IconTitleSubtitle
      className="min-w-0 max-w-[220px] gap-3"
      icon={isAnonymous ? <UserAvatar isAnonymous size="md" /> : <ProfilePicture user={user} size="md" />}
      title={isAnonymous ? 'Anonymous' : String(user.fullName || getUserFullName(user).trim())}
      subtitle={String(user.email ?? '')}
    />
  )
}
