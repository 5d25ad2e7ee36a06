import { appendQueryParams } from '@/core/navigation/routes'
import { isWebViewHost, requestHost } from '@/core/platform/desktop-host'
import { getLocalStorageItem, setLocalStorageItem } from '@/core/storage/local-storage'
import type { Thunk } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUser, isGuestUserId, isStaff, type UserFields, type UserRecord } from '@/core/user/current-user'
import { newId } from '@/core/values/ids'
import { omitByValue } from '@/core/values/records'
import { fetchProfile, saveProfile } from '@/services/account'
import { userAvatarPath } from '@/services/endpoints'
import { type SignInOptions, startSignIn, updateStoredProfile } from '@/services/sign-in'
import { fileUploadCreate } from '@/services/uploads'
import { messageError } from '@/ui/toasts/toasts-slice'

interface UserNames {
  firstName?: string | null
  lastName?: string | null
  fullName?: string | null
}

export function getUserFullName({ firstName, lastName }: UserNames, fallback = 'Guest'): string {
  return firstName || lastName ? `${firstName ?? ''} ${lastName ?? ''}` : fallback
}

/** First and last letter come from the full name where the others are missing. */
export function getUserInitials({ firstName, lastName, fullName }: UserNames): string {
  const words = fullName?.split(/\s+/).filter(Boolean) ?? []
  const first = firstName || words[0]
  const last = lastName || (words.length > 1 ? words.at(-1) : '')
  return (first?.[0] ?? '') + (last?.[0] ?? '')
}

/** Guests may have an account on the server, too: what they lack is an e-mail address. */
export function isAnonymousUser(user: Partial<UserRecord> | null | undefined): boolean {
  return !user?.id || isGuestUserId(user.id) || !user.email
}

/** Of others: guests are told nobody's address, so that alone says nothing. */
export const isNameless = ({ firstName, lastName, email }: UserNames & { readonly email?: string | null }): boolean =>
  !firstName && !lastName && !email

export const getIsCurrentUserAnonymous = (state: RootState): boolean => isAnonymousUser(getCurrentUser(state))
export const isCurrentUserGuest = (state: RootState): boolean => isGuestUserId(getCurrentUser(state).id)
export const isCurrentUserStaff = (state: RootState): boolean => isStaff(getCurrentUser(state))

const DEVICE_KEY = 'deviceid'

/** Names this device towards sign-in and analytics. */
export async function getDeviceId(): Promise<string> {
  if (isWebViewHost()) return (await requestHost<{ deviceId: string }>('getAnalyticsDeviceId')).deviceId
  return getLocalStorageItem(DEVICE_KEY) ?? setLocalStorageItem(DEVICE_KEY, newId())
}

export type StartOptions = Omit<SignInOptions, 'getAcrValues'> & { acrValues?: Readonly<Record<string, string>> }

/** What the identity server is told about a sign-in besides who asks: pairs of a key and a value. */
const startWith =
  (purpose: string) =>
  ({ acrValues = {}, ...options }: StartOptions = {}): Thunk<Promise<unknown>> =>
  async () => {
    const pairs = Object.entries(acrValues).map(([key, value]) => `${key}:${value}`)
    const getAcrValues = async () => `deviceid:${await getDeviceId()} ${purpose}${pairs.join(' ')}`
    try {
      await startSignIn({ ...options, getAcrValues })
    } catch (failure) {
      console.error('Starting to sign in failed', failure)
      // Browsers let only such pages prove who they are.
      const reason = window.isSecureContext
        ? 'The sign-in page can’t be reached. Check your connection and try again.'
        : 'You can sign in only where the address of this page begins with https.'
      messageError(reason, { messageId: 'sign in' })
    }
  }

/** Leads back to this page, which finds these marks in its address then. */
export function redirectWith(...marks: readonly string[]): NonNullable<StartOptions['redirectData']> {
  const { pathname, search } = window.location
  const query = new URLSearchParams(search)
  for (const mark of marks) query.set(mark, 'true')
  return { redirect: { pathname, search: `?${query}` } }
}

export const signinAction = startWith('')
export const signupAction = startWith('register:register ')

/** Saves the fields with the account. A new e-mail address isn't the user's before the mailed link was opened. */
export const editProfileAction =
  (fields: UserFields): Thunk<Promise<void>> =>
  async (_dispatch, getState) => {
    const { firstName: givenName, lastName: familyName, ...others } = fields
    await saveProfile(omitByValue({ ...others, givenName, familyName }, undefined))
    const { email: _unconfirmed, ...saved } = fields
    const profile = await fetchProfile().catch(() => saved)
    await updateStoredProfile({ ...getCurrentUser(getState()), ...profile })
  }

export const requireProfileAction = (): Thunk<Promise<void>> => async (_dispatch, getState) => {
  if (getIsCurrentUserAnonymous(getState())) return
  const profile = await fetchProfile()
  await updateStoredProfile({ ...getCurrentUser(getState()), ...profile })
}

function readAddress(answer: string): string | undefined {
  try {
    const address: unknown = JSON.parse(answer)
    return typeof address === 'string' ? address : undefined
  } catch {
    return undefined
  }
}

export const updateUserAvatarAction =
  (file: File): Thunk<Promise<void>> =>
  async (_dispatch, getState) => {
    let answer = ''
    await fileUploadCreate(
      { id: newId(), kind: 'userAvatar', path: userAvatarPath, file, fileName: file.name },
      {
        method: 'PUT',
        onSuccess: (text) => {
          answer = text
        },
      },
    )
    const address = readAddress(answer)
    if (!address) return
    // The address stays the same for every picture, so caches would go on showing the old one.
    const avatar = appendQueryParams(address, { date: new Date().toISOString() })
    await updateStoredProfile({ ...getCurrentUser(getState()), avatar })
  }
