import { dispatch, useStoreSelector } from '@/core/store/access'
import { getCurrentUser, isSignedIn } from '@/core/user/current-user'
import { canSignIn } from '@/services/session/stored-session'
import { Button } from '@/ui/kit/button/button'
import { DropdownMenu } from '@/ui/kit/menu'
import { UserAvatar } from '@/ui/kit/user-avatar'
import { getUserFullName, isAnonymousUser, signinAction } from './profile'
import { authLogout } from './session'
import { updateUserSettingsAction } from './settings-changes'
import { SignInButtons } from './sign-in-buttons'
import { useThemeMode } from './theme-mode'

/** Who is signed in, and the way out; for guests, the way in */
export function AccountMenu() {
  const user = useStoreSelector(getCurrentUser)
  const hasSession = useStoreSelector(isSignedIn)
  const isDark = useThemeMode() === 'dark'
  if (!canSignIn) return null
  if (isAnonymousUser(user)) return <SignInButtons />
  const name = getUserFullName(user, String(user.email)).trim()
  const person = { ...user, firstName: user.firstName ?? undefined, lastName: user.lastName ?? undefined }
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <Button size={null} aria-label={`Account of ${name}`} className="h-control rounded-md px-1.5">
          <UserAvatar user={person} size="xs" />
        </Button>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content className="w-64">
        <div className="flex items-center gap-2.5 px-2 py-1.5">
          <UserAvatar user={person} size="sm" />
          <div className="min-w-0">
            <div className="text-sm font-semibold wrap-anywhere">{name}</div>
            <div className="text-xs text-fore-200 wrap-anywhere">{String(user.email)}</div>
          </div>
        </div>
        <DropdownMenu.Separator />
        <DropdownMenu.MenuItem
          type="checkbox"
          showIndicator
          select
          checked={isDark}
          onCheckedChange={(isOn) => void dispatch(updateUserSettingsAction({ themeMode: isOn ? 'dark' : 'light' }))}
        >
          Dark mode
        </DropdownMenu.MenuItem>
        {!hasSession && (
          <>
            <DropdownMenu.Separator />
            <p className="px-2 pt-1 pb-0.5 text-xs text-fore-200">
              Your sign-in has ended. Until you sign in again, your work stays on this device.
            </p>
            <DropdownMenu.Item onSelect={() => dispatch(signinAction())}>Sign in again</DropdownMenu.Item>
          </>
        )}
        <DropdownMenu.Item onSelect={authLogout}>Sign out</DropdownMenu.Item>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
