import { singleFlight } from '@/core/async/calls'
import { requestHost } from '@/core/platform/desktop-host'
import { dispatch, getState } from '@/core/store/access'
import { selectAuthToken, setCurrentUser, type UserRecord } from '@/core/user/current-user'
import { hasFields, isText } from '@/core/values/checks'
import type { SignInSession } from '../sign-in'
import { notSignedIn } from './stored-session'

// Inside the desktop application, that is who signs people in. The page holds no session of its own.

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
    window.location.reload()
    await new Promise(() => undefined)
  },
  async signOut(clearUp) {
    await clearUp()
    await requestHost('auth/logout')
  },
  async updateStoredProfile(user) {
    setCurrentUser(user)
  },
}

export async function openHostSession(): Promise<void> {
  if (await getHostToken()) await showHostUser()
}
