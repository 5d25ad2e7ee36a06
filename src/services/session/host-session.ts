import { singleFlight } from '@/core/async/calls'
import { Listeners } from '@/core/messaging/listeners'
import { isWebViewHost, requestHost } from '@/core/platform/desktop-host'
import { dispatch, getState } from '@/core/store/access'
import { selectAuthToken, setCurrentUser, type UserRecord } from '@/core/user/current-user'
import { hasFields, isText } from '@/core/values/checks'
import type { SignInSession } from '../sign-in'
import { notSignedIn } from './stored-session'

// Inside the desktop application, that is who signs people in. The page holds no session of its own.

/** Somebody has signed in or out, in this window or in another one. */
export const hostSessionChanged = new Listeners<[isFromOtherWindow: boolean]>()

const otherWindows = isWebViewHost() ? new BroadcastChannel('host-session') : undefined
otherWindows?.addEventListener('message', () => hostSessionChanged.trigger(true))

const isUser = hasFields({ id: isText })

/** Asked for anew each time: the application renews it. */
const getHostToken = singleFlight(async (): Promise<string | null> => {
  const { authToken } = await requestHost<{ authToken?: string | null }>('auth/getAuthToken')
  const token = authToken || null
  if (selectAuthToken(getState()) !== token) dispatch('authTokenSet', token)
  return token
})

export const hostHooks = {
  async getAuthToken(): Promise<string> {
    const token = await getHostToken()
    if (!token) throw notSignedIn()
    return token
  },
  refreshTokenAndGetUser: getHostToken,
}

async function showHostUser(): Promise<void> {
  const { userProfile } = await requestHost<{ userProfile?: UserRecord | null }>('auth/getUserProfile')
  setCurrentUser(isUser(userProfile) ? (userProfile as UserRecord) : null)
}

export const hostSession: SignInSession = {
  async startSignIn() {
    const { success } = await requestHost<{ success?: boolean }>('auth/authenticate')
    if (!success) return
    // The page stays: nothing is saved here, and a guest's documents would go with it.
    await openHostSession()
    hostSessionChanged.trigger(false)
    otherWindows?.postMessage(null)
  },
  async signOut(clearUp) {
    await clearUp()
    await requestHost('auth/logout')
    otherWindows?.postMessage(null)
  },
  async updateStoredProfile(user) {
    setCurrentUser(user)
  },
}

/** Shows who is signed in there. */
export async function openHostSession(): Promise<void> {
  if (await getHostToken()) await showHostUser()
}
