import { isAnonymousUser, requireProfileAction } from '@/account/profile'
import { refreshUserSettings } from '@/account/settings-changes'
import { identifyAnalyticsUser } from '@/account/usage-events'
import { addBreadcrumb, setReportContext } from '@/core/diagnostics/crash-reporting'
import { tellLeaving } from '@/core/messaging/leaving'
import { visitToken } from '@/core/messaging/visit'
import { replaceLocation } from '@/core/navigation/browser-history'
import { rootRoute } from '@/core/navigation/routes'
import { isWebViewHost } from '@/core/platform/desktop-host'
import { dispatch, getPersistor, getState } from '@/core/store/access'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import {
  getCurrentUser,
  getCurrentUserRecord,
  isGuestUserId,
  isSignedIn,
  selectAuthToken,
  setCurrentUser,
} from '@/core/user/current-user'
import { deepEqual } from '@/core/values/deep-equal'
import { setAuthHooks } from '@/services/http-client'
import { readAnonymousCredentials } from '@/services/session/anonymous-account'
import { hostHooks, hostSession, hostSessionChanged, openHostSession } from '@/services/session/host-session'
import {
  canSignIn,
  profileToUser,
  readSession,
  type SessionProfile,
  withUserFields,
  writeSession,
} from '@/services/session/stored-session'
import {
  getAccessToken,
  hasSignedOut,
  leaveSession,
  prepareRenewal,
  renewSession,
  sessionChanged,
  sessionLost,
  signOutRedirect,
  startSignInRedirect,
  updateStoredProfile,
} from '@/services/session/web-session'
import { setSignInSession } from '@/services/sign-in'
import { messageError } from '@/ui/toasts/toasts-slice'
import { finishWorkWhenAsked } from './finish-work'

/** What the store shows of the session. One that has ended keeps its user, who will want to go on. */
function showSession(): void {
  const session = readSession()
  const user = session && profileToUser(session.profile)
  if (user && !deepEqual(user, getCurrentUserRecord(getState()))) setCurrentUser(user)
  const token = session?.access_token || null
  if (selectAuthToken(getState()) === token) return
  dispatch('authTokenSet', token)
  const { sub, sid }: Partial<SessionProfile> = session?.profile ?? {}
  setReportContext('oidc', { sub })
  addBreadcrumb({
    category: 'auth',
    level: 'debug',
    message: token ? 'UserLoaded' : 'UserUnloaded',
    data: { sub, sid },
  })
}

declare module '@/core/store/root-state' {
  interface RootState {
    leftSession?: string
  }
}

/**
 * Browsers write their local storage seconds after their databases, so a session that was left may be there again when
 * the browser has crashed. The end of its token, which opens nothing, tells which one it was.
 */
const leftSession = defineStore(store, { key: 'leftSession', initialState: '', persist: true, reach: 'window' })
const getTokenEnd = () => readSession()?.access_token.slice(-16) ?? ''

/** To be called before signing out. */
export const noteLeftSession = (): void => leftSession.setState(getTokenEnd())

/** Whether the account whose data are here has left, or made room for another one */
function isAccountLeft(): boolean {
  const known = getCurrentUserRecord(getState())
  const session = readSession()
  return known !== null && (session ? !isAnonymousUser(known) && known.id !== session.profile.sub : hasSignedOut())
}

/**
 * Whoever signed in shortly before the browser crashed has no session any more, for the same reason. The sign-in page still
 * knows them and leads back at once. They are asked once: who doesn't want to sign in can go on here.
 */
function findLostSession(): void {
  const known = getCurrentUserRecord(getState())
  if (!known || isAnonymousUser(known) || readSession() || hasSignedOut()) return
  writeSession({ access_token: '', token_type: 'Bearer', profile: withUserFields({ sub: known.id }, known) })
  sessionLost.trigger()
}

const forgetAccount = async () => (await import('./forget-account')).forgetAccount()

/**
 * Nothing that is here belongs to whoever comes next, so the page clears up and begins anew: each does so itself, for it
 * may know what no other one has saved. Without the server there would be no page any more, and where nothing is saved, no
 * documents.
 */
export async function beginAnew(): Promise<void> {
  // Whatever is half done in a document of this device stays with it.
  tellLeaving()
  if (isAccountLeft()) await forgetAccount()
  const isReachable = await fetch(rootRoute.url(), { method: 'HEAD' }).then(
    ({ ok }) => ok,
    () => false,
  )
  if (isReachable && getPersistor()) {
    window.location.replace(rootRoute())
    return
  }
  showSession()
  replaceLocation(rootRoute())
}

function followSession(isFromOtherTab: boolean): void {
  if (!isAccountLeft()) {
    showSession()
    refreshAccount()
  } else if (isFromOtherTab) void beginAnew()
}

const warn = (what: string) => (failure: unknown) => console.warn(`${what} failed`, failure)

let refreshed: string | undefined

/** At every start, and when somebody signs in: another device may have changed all this. */
function refreshAccount(): void {
  const [{ id }, hasToken] = [getCurrentUser(getState()), isSignedIn(getState())]
  const account = hasToken ? id : ''
  if (account === refreshed) return
  refreshed = account
  void identifyAnalyticsUser({ isLoggedIn: hasToken })
  if (hasToken || isGuestUserId(id)) refreshUserSettings().catch(warn('Fetching the settings'))
  if (!hasToken) return
  dispatch(requireProfileAction()).catch(warn('Fetching the profile'))
  if (readAnonymousCredentials()) void import('./claim-account').then((part) => part.claimAnonymousAccount())
}

let leaving: Promise<void> | undefined

async function getToken(): Promise<string> {
  try {
    return await getAccessToken()
  } catch (failure) {
    await leaving
    throw failure
  }
}

/** Shows whoever is signed in in the application around the page. */
async function followHost(isFromOtherWindow: boolean): Promise<void> {
  const known = getCurrentUserRecord(getState())
  await openHostSession().catch(warn('Asking the application who is signed in'))
  const isLeft =
    known && !isAnonymousUser(known) && (!isSignedIn(getState()) || getCurrentUser(getState()).id !== known.id)
  if (isLeft && isFromOtherWindow) await beginAnew()
  else refreshAccount()
}

/** The token has left the address: loaded again, the page is that of whoever is signed in here. */
function beginWithoutVisit(): Promise<never> {
  window.location.reload()
  return new Promise(() => {})
}

/** Lets requests be sent in the name of whoever is signed in. Called once, when the saved state is there. */
export async function openAuthGate(): Promise<void> {
  finishWorkWhenAsked()
  if (visitToken) {
    const { openVisit } = await import('./visit')
    if (!(await openVisit(visitToken))) return beginWithoutVisit()
  } else if (isWebViewHost()) {
    setSignInSession(hostSession)
    setAuthHooks(hostHooks)
    hostSessionChanged.add((isFromOtherWindow) => void followHost(isFromOtherWindow))
    // Until it has said who is there, nobody sees the page of a guest.
    await followHost(false)
  } else if (canSignIn) {
    setSignInSession({ startSignIn: startSignInRedirect, signOut: signOutRedirect, updateStoredProfile })
    setAuthHooks({
      getAuthToken: getToken,
      refreshTokenAndGetUser: renewSession,
      onAccessDenied: async () => messageError('Access denied'),
    })
    sessionChanged.add(followSession)
    sessionLost.add(() => {
      leaving = import('./sign-in-again').then(({ signInAgain }) => signInAgain())
    })
    if (getTokenEnd() && getTokenEnd() === leftSession.getState()) leaveSession()
    if (isAccountLeft()) await forgetAccount()
    findLostSession()
    showSession()
    prepareRenewal()
  }
  refreshAccount()
}
