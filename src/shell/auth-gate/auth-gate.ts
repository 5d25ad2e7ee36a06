import { isAnonymousUser } from '@/account/profile'
import { dispatch, getState } from '@/core/store/access'
import { getCurrentUser, getCurrentUserRecord, selectAuthToken, setCurrentUser } from '@/core/user/current-user'
import { deepEqual } from '@/core/values/deep-equal'
import { setAuthHooks } from '@/services/http-client'
import { canSignIn, profileToUser, readSession } from '@/services/session/stored-session'
import {
  getAccessToken,
  hasSignedOut,
  renewSession,
  sessionChanged,
  signOutRedirect,
  startSignInRedirect,
  updateStoredProfile,
} from '@/services/session/web-session'
import { setSignInSession } from '@/services/sign-in'
import { messageError } from '@/ui/toasts/toasts-slice'
import { forgetAccount, hasAccountData } from './forget-account'

/** What the store shows of the session. One that has ended keeps its user, who will want to go on. */
function showSession(): void {
  const session = readSession()
  const token = session?.access_token || null
  if (selectAuthToken(getState()) !== token) dispatch('authTokenSet', token)
  const user = session && profileToUser(session.profile)
  if (user && !deepEqual(user, getCurrentUserRecord(getState()))) setCurrentUser(user)
}

/** Whether the account whose data are here has left, or made room for another one. */
function isAccountLeft(): boolean {
  const session = readSession()
  if (!session) return hasSignedOut()
  const known = getCurrentUser(getState())
  return !isAnonymousUser(known) && known.id !== session.profile.sub
}

function takeSession(isFromOtherTab = false): void {
  if (isAccountLeft()) {
    // Nothing that is on the screen belongs to the next one: the page begins anew, and clears up first.
    if (isFromOtherTab) {
      window.location.replace('/')
      return
    }
    if (hasAccountData(getState())) void forgetAccount()
  }
  showSession()
}

/** Lets requests be sent in the name of whoever is signed in. Called once, when the saved state is there. */
export function openAuthGate(): void {
  if (!canSignIn) return
  setSignInSession({ startSignIn: startSignInRedirect, signOut: signOutRedirect, updateStoredProfile })
  setAuthHooks({
    getAuthToken: getAccessToken,
    refreshTokenAndGetUser: renewSession,
    onAccessDenied: async () => messageError('Access denied'),
  })
  takeSession()
  sessionChanged.add(takeSession)
}
