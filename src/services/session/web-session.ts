import { singleFlight } from '@/core/async/calls'
import { loadPart } from '@/core/async/load-part'
import { logServerError } from '@/core/diagnostics/log-server'
import { NetworkRequestError, UnauthorizedError } from '@/core/errors'
import { Listeners } from '@/core/messaging/listeners'
import { whileNoOtherTab } from '@/core/messaging/one-tab'
import { localStorageKey } from '@/core/storage/local-storage'
import type { UserRecord } from '@/core/user/current-user'
import type { SignInOptions } from '../sign-in'
import {
  type AnonymousUserCredentials,
  isRefusal,
  readAnonymousCredentials,
  requestAnonymousSession,
  sessionFromTokens,
  type Tokens,
} from './anonymous-account'
import {
  isAnonymousSession,
  isTokenExpiring,
  notSignedIn,
  readSession,
  removeSession,
  SESSION_KEY,
  type StoredSession,
  withUserFields,
  writeSession,
} from './stored-session'

const loadIdentityClient = () => loadPart(() => import('./identity-client'))

/** By then, the first screen has what it needs. */
const LATER_MS = 3000

/** By the time the token is over, a new release may have replaced the part that renews it: nothing would be sent any more. */
export function prepareRenewal(): void {
  const session = readSession()
  if (session?.access_token && !isAnonymousSession(session))
    setTimeout(() => loadIdentityClient().catch(() => undefined), LATER_MS)
}

/** Hears of every change of the session, and whether another tab has made it. */
export const sessionChanged = new Listeners<[isFromOtherTab: boolean]>()

globalThis.addEventListener?.('storage', ({ key }) => {
  if (key === SESSION_KEY) sessionChanged.trigger(true)
})

function keepSession(session: StoredSession): StoredSession {
  writeSession(session)
  sessionChanged.trigger(false)
  return session
}

/** Until somebody signs in again. The server may not have heard of it, nor may all that was kept here be gone yet. */
const signedOut = localStorageKey('signedOut')
export const hasSignedOut = (): boolean => signedOut.get() !== null

// ---- tokens ----

const hasHeldToken = ({ expires_at = 0 }: StoredSession) => expires_at > Date.now() / 1000

/** Told once, by the tab that found out */
export const sessionLost = new Listeners()

/** Who it was stays known: their documents are kept until somebody else signs in. */
function endSession({ refresh_token: _over, ...session }: StoredSession): void {
  keepSession({ ...session, access_token: '' })
}

async function renewNamedSession(session: StoredSession): Promise<StoredSession> {
  const { identityClient, isSessionOver } = await loadIdentityClient()
  try {
    await identityClient.signinSilent()
  } catch (failure) {
    if (!hasSignedOut()) {
      if (!isSessionOver(failure)) throw failure
      endSession(session)
      sessionLost.trigger()
      throw notSignedIn()
    }
  }
  // Somebody has left meanwhile, and the library may just have written the session anew.
  if (hasSignedOut()) {
    removeSession()
    throw notSignedIn()
  }
  sessionChanged.trigger(false)
  return readSession() ?? session
}

async function renewAnonymousSession(session: StoredSession): Promise<StoredSession> {
  const credentials = readAnonymousCredentials()
  try {
    if (credentials) return keepSession(await requestAnonymousSession(credentials))
  } catch (failure) {
    if (!isRefusal(failure)) throw failure
    void logServerError('Anonymous session is invalid and not recoverable', { '@x': failure })
  }
  endSession(session)
  throw notSignedIn()
}

/**
 * Whatever number of requests meet the same old token, in whatever tabs: it is renewed once. They share one refresh token,
 * which is good for one use.
 */
export const renewSession = singleFlight((refusedToken?: string) =>
  whileNoOtherTab('renew session', async (): Promise<StoredSession> => {
    const session = readSession()
    if (!session?.access_token) throw notSignedIn()
    if (session.access_token !== refusedToken && !isTokenExpiring(session)) return session
    return isAnonymousSession(session) ? renewAnonymousSession(session) : renewNamedSession(session)
  }),
)

/** What isn't the end of the session may pass, and is told as a failure of the network. */
function toPassingFailure(failure: unknown): NetworkRequestError {
  const known = NetworkRequestError.tryFrom(failure)
  if (known) return known
  void logServerError('[oidc] SilentRenewError', { error: String(failure) })
  return new NetworkRequestError('SIGN_IN').withCause(failure).captureInSentry()
}

let wasHere = false

/** Whoever clears the browser's data takes the session along, without having signed out. */
function noteSession(session: StoredSession | null): void {
  if (!session && wasHere && !hasSignedOut()) sessionLost.trigger()
  wasHere = session !== null
}

/** For a request; renewed when it is about to expire. */
export async function getAccessToken(): Promise<string> {
  const session = readSession()
  noteSession(session)
  if (!session?.access_token) throw notSignedIn()
  if (!isTokenExpiring(session)) return session.access_token
  try {
    return (await renewSession(session.access_token)).access_token
  } catch (failure) {
    if (UnauthorizedError.is(failure)) throw failure
    const passing = toPassingFailure(failure)
    if (hasHeldToken(session)) return session.access_token
    throw passing
  }
}

export async function signInAnonymous(credentials: AnonymousUserCredentials): Promise<void> {
  keepSession(await requestAnonymousSession(credentials))
}

/** For hosts around the page that have signed somebody in themselves */
async function setUserWithTokens(tokens: Tokens, profileFields?: object): Promise<StoredSession> {
  signedOut.remove()
  return keepSession(sessionFromTokens(tokens, profileFields))
}
if (typeof window === 'object') {
  const shared = window as { QUILLORY?: object }
  shared.QUILLORY = { ...shared.QUILLORY, setUserWithTokens }
}

// ---- signing in and out ----

const redirectData = localStorageKey('authRedirectData')

/** Where somebody was who went to sign in, and what opened the page for it. Told once. */
export function takeAuthRedirectData(): NonNullable<SignInOptions['redirectData']> {
  const stored = redirectData.get('{}')
  redirectData.remove()
  try {
    return JSON.parse(stored) ?? {}
  } catch {
    return {}
  }
}

/** Leaves the page for that of the identity server. */
export async function startSignInRedirect({ noRedirect, redirectData: given, getAcrValues }: SignInOptions) {
  const { identityClient } = await loadIdentityClient()
  const { pathname, search } = window.location
  const state = given ?? (noRedirect ? undefined : { redirect: { pathname, search } })
  if (state) redirectData.set(JSON.stringify(state))
  await identityClient.signinRedirect({
    state,
    ...(getAcrValues && { acr_values: await getAcrValues() }),
    ...(hasSignedOut() && { prompt: 'login' }),
  })
}

/** On the page to which the identity server sends people back. The next page finds the new session. */
export async function completeSignInRedirect(): Promise<void> {
  const { identityClient } = await loadIdentityClient()
  const { state } = await identityClient.signinRedirectCallback()
  // Other tabs may have gone to sign in, too.
  if (state) redirectData.set(JSON.stringify(state))
  signedOut.remove()
}

/** Inside the hidden frame in which a session without a refresh token is renewed */
export async function completeSilentSignIn(): Promise<void> {
  const { identityClient } = await loadIdentityClient()
  await identityClient.signinSilentCallback()
}

export function leaveSession(): void {
  signedOut.set(true)
  removeSession()
}

/** The server hears of it last: whatever fails before, the session has gone from here. */
export async function signOutRedirect(clearUp: () => Promise<void>): Promise<void> {
  const idToken = readSession()?.id_token
  leaveSession()
  await clearUp()
  const { identityClient } = await loadIdentityClient()
  await identityClient.signoutRedirect(idToken ? { id_token_hint: idToken } : {})
}

export async function updateStoredProfile(user: UserRecord): Promise<void> {
  const session = readSession()
  if (!session) throw notSignedIn()
  keepSession({ ...session, profile: withUserFields(session.profile, user) })
}
