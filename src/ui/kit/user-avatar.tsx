/*
 * Draws a round picture of a user and falls back step by step when there is nothing better to
 * show. `UserAvatar` turns its size into pixels and picks the content: a neutral figure, the
 * caller's fallback, initials, or `AvatarImage`. `AvatarImage` follows the load of one address and
 * shows the loading or error content that it was handed. Both default to the same initials, so a
 * slow or broken picture still tells who the user is.
 */
import { type ComponentProps, type ReactNode, useState } from 'react'
import { cx } from '../style/class-names'
import { type AvatarSize, avatarSizePx, InitialsCircle, userInitials } from './avatar'

export interface AvatarUser {
  id: string
  /** Address of a picture */
  avatar?: string | null | undefined
  firstName?: string | null | undefined
  lastName?: string | null | undefined
  fullName?: string | undefined
}

/** Head and shoulders, for people who are not named. */
function UserFallbackIcon(props: ComponentProps<'svg'>) {
  return (
    <svg viewBox="0 0 14 17" fill="currentColor" aria-hidden {...props}>
      <circle cx={7} cy={4} r={4} />
      <path d="M0 17v-2.5A5.5 5.5 0 0 1 5.5 9h3a5.5 5.5 0 0 1 5.5 5.5V17Z" />
    </svg>
  )
}

const PICTURE = 'profile image'

interface AvatarImageProps {
  address: string
  loading: ReactNode
  error: ReactNode
}

function AvatarImage({ address, loading, error }: AvatarImageProps) {
  // The state never goes back to 'loading' by itself. `UserAvatar` sets the address as `key`, so a
  // new address mounts a new instance that starts afresh.
  const [state, setState] = useState<'loading' | 'loaded' | 'error'>('loading')
  if (state === 'error') return error
  return (
    <>
      {state === 'loading' && loading}
      <img
        src={address}
        alt={PICTURE}
        className={cx('absolute inset-0 size-full rounded-full object-cover', state === 'loading' && 'opacity-0')}
        onLoad={() => setState('loaded')}
        onError={() => setState('error')}
      />
    </>
  )
}

export interface UserAvatarProps extends ComponentProps<'div'> {
  user?: AvatarUser | null | undefined
  size?: AvatarSize
  isAnonymous?: boolean
  /** Asks the picture service to fail rather than send its default figure, so that the initials show. */
  noDefaultImage?: boolean
  loadingComponent?: () => ReactNode
  errorComponent?: () => ReactNode
  /** Shown when there is no user */
  fallbackContent?: ReactNode
}

export function UserAvatar({
  user,
  size = 'md',
  isAnonymous = false,
  noDefaultImage = false,
  loadingComponent,
  errorComponent,
  fallbackContent = null,
  style,
  className,
  children,
  ...rest
}: UserAvatarProps) {
  const pixels = avatarSizePx(size)

  // A picture or initials are enough to count as named. Without a user this is falsy, so that case
  // goes on to `fallbackContent`.
  const isNameless = user && !user.avatar && !userInitials(user)
  function picture(): ReactNode {
    // Tested first, so `isAnonymous` hides the picture and initials of a known user and also wins
    // over `fallbackContent`.
    if (isAnonymous || isNameless) {
      return (
        <div className="relative size-full overflow-hidden rounded-full bg-shade-300 text-white">
          <div className="absolute inset-x-0 top-0 -bottom-1/3 flex items-center justify-center">
            <UserFallbackIcon className="w-3/5" />
          </div>
        </div>
      )
    }
    if (!user) return fallbackContent
    const { id, firstName, lastName, fullName } = user
    const initials = <InitialsCircle userId={id} size={pixels} {...{ firstName, lastName, fullName }} />
    if (!user.avatar) return initials
    // Only an address that contains exactly '?d=mp' changes: 'x?d=mp&s=80' becomes 'x?d=404&s=80',
    // while 'x?s=80&d=mp' stays as it is.
    const address = noDefaultImage ? user.avatar.replace('?d=mp', '?d=404') : user.avatar
    return (
      <AvatarImage
        key={address}
        address={address}
        loading={loadingComponent?.() ?? initials}
        error={errorComponent?.() ?? initials}
      />
    )
  }
  return (
    <div
      className={cx('relative flex shrink-0 items-center justify-center rounded-full', className)}
      style={{ width: pixels, height: pixels, ...style }}
      {...rest}
    >
      {picture()}
      {children}
    </div>
  )
}
UserAvatar.displayName = 'UserAvatar'
