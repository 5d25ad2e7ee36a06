import type { ReactNode } from 'react'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { getCurrentUser, isSignedIn, type UserRecord } from '@/core/user/current-user'
import { canSignIn } from '@/services/session/stored-session'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { Popover } from '@/ui/kit/popover'
import { Tooltip } from '@/ui/kit/tooltip'
import { UserAvatar } from '@/ui/kit/user-avatar'
import { cx } from '@/ui/style/class-names'
import { useIsOnline } from './online'
import { openSettings } from './open-settings'
import { getUserFullName, isAnonymousUser, signinAction, signupAction } from './profile'
import { ProfilePicture } from './profile-picture/profile-picture'
import { authLogout } from './session'

const OnlineDot = ({ isOnline, className }: { readonly isOnline: boolean; readonly className: string }) => (
  <span
    className={cx(
      'absolute grid size-2.5 place-items-center rounded-full text-white',
      isOnline ? 'bg-lime-600' : 'bg-carmine-500',
      className,
    )}
  >
    <QlIcon icon={isOnline ? ICON_DEFINITIONS.check : ICON_DEFINITIONS.cross} width={isOnline ? 6 : 5} />
  </span>
)

function OnlineIndicator({ isOnline }: { readonly isOnline: boolean }) {
  const picture = (
    <span
      role="img"
      aria-label={isOnline ? 'Online' : 'Offline'}
      className="relative ml-auto grid size-7 place-items-center"
    >
      <QlIcon icon={ICON_DEFINITIONS.cloudUpload} width={18} className="text-fore-300" />
      <OnlineDot isOnline={isOnline} className="top-0 right-0" />
    </span>
  )
  if (isOnline) return picture
  const reason = (
    <>
      Your network is currently unavailable
      <span className="block font-normal">Please check your data or WIFI connection.</span>
    </>
  )
  return (
    <Tooltip content={reason} size="sm" side="left" delayDuration={600}>
      {picture}
    </Tooltip>
  )
}

/** Closes the menu, for in a native window the page stays. */
const Choice = (props: ButtonProps) => (
  <Popover.Close asChild>
    <Button {...props} />
  </Popover.Close>
)

const PILL = { cta: true, shape: 'pill', size: 'sm' } as const

interface ProfileProps {
  readonly picture: ReactNode
  readonly name: string
  readonly children: ReactNode
}

const Profile = ({ picture, name, children }: ProfileProps) => (
  <div className="flex flex-col items-center gap-1 text-center">
    {picture}
    <div className="mt-2 line-clamp-2 font-semibold wrap-anywhere">{name}</div>
    {children}
  </div>
)

function GuestContent() {
  return (
    <Profile picture={<UserAvatar isAnonymous size={64} />} name="Anonymous">
      {canSignIn && (
        <>
          <p className="text-xs text-fore-200">
            Unlock full real-time collaboration, seamless syncing, and extended markup tools with an account
          </p>
          <div className="mt-3 flex w-full flex-col gap-2 *:justify-center">
            <Choice {...PILL} primary plain onClick={() => dispatch(signupAction())}>
              Create account
            </Choice>
            <Choice {...PILL} outline ghost onClick={() => dispatch(signinAction())}>
              Log in
            </Choice>
          </div>
        </>
      )}
    </Profile>
  )
}

function UserContent({ user }: { readonly user: UserRecord }) {
  const hasSession = useStoreSelector(isSignedIn)
  const email = String(user.email)
  return (
    <Profile picture={<ProfilePicture user={user} size={64} />} name={getUserFullName(user, email).trim()}>
      <div className="text-xs text-fore-200 wrap-anywhere">{email}</div>
      {!hasSession && (
        <>
          <p className="mt-2 text-xs text-fore-200">
            Your sign-in has ended. Until you sign in again, your work stays on this device.
          </p>
          <Choice {...PILL} primary plain className="mt-1" onClick={() => dispatch(signinAction())}>
            Sign in again
          </Choice>
        </>
      )}
    </Profile>
  )
}

/** Who is signed in, and the way out; for guests, the way in. A dot tells that nothing of theirs reaches the server. */
export function AccountMenu({ children }: { readonly children?: ReactNode }) {
  const user = useStoreSelector(getCurrentUser)
  const hasSession = useStoreSelector(isSignedIn)
  const isOnline = useIsOnline()
  const isGuest = isAnonymousUser(user)
  return (
    <Popover.Root>
      <Popover.Trigger asChild>
        <Button size={null} aria-label="User profile" className="size-control shrink-0 justify-center rounded-md">
          <span className="relative">
            <UserAvatar user={user} isAnonymous={isGuest} size={24} />
            {(!isOnline || !(isGuest || hasSession)) && (
              <OnlineDot isOnline={false} className="-top-1 -right-1 box-content border-2 border-back-200" />
            )}
          </span>
        </Button>
      </Popover.Trigger>
      <Popover.Content align="end" sideOffset={6} aria-label="User profile" className="w-[250px] p-3">
        <div className="flex h-7 items-center">
          {!isGuest && (
            <Choice size="sm" onClick={authLogout}>
              Log out
            </Choice>
          )}
          <OnlineIndicator isOnline={isOnline} />
        </div>
        {isGuest ? <GuestContent /> : <UserContent user={user} />}
        <div className="mt-3 border-fore-500 border-t pt-2">
          <Choice
            size="sm"
            className="w-full justify-center text-sm"
            onClick={() => openSettings(isGuest ? 'appSettings' : 'personal')}
          >
            <QlIcon icon={ICON_DEFINITIONS.settings} width={14} />
            {isGuest ? 'Settings' : 'Profile settings'}
          </Choice>
          {children}
        </div>
      </Popover.Content>
    </Popover.Root>
  )
}
