import { NetworkRequestError } from '@/core/errors'
import type { UserRecord } from '@/core/user/current-user'

export interface SignInOptions {
  /** Leaves the page's address out of what is remembered during the redirect. */
  noRedirect?: boolean
  redirectData?: { external?: boolean; redirect?: { pathname: string; search: string } }
  getAcrValues?(): Promise<string>
}

/** The session with the identity server. */
export interface SignInSession {
  startSignIn(options: SignInOptions): Promise<unknown>
  /** Ends the session in all tabs, clears up, and leaves for the server, which leads back to the start page. */
  signOut(clearUp: () => Promise<void>): Promise<unknown>
  /** Stores the profile with the session, which then tells every tab of the changed user. */
  updateStoredProfile(user: UserRecord): Promise<void>
}

const offline = async (): Promise<never> => {
  throw new NetworkRequestError('OFFLINE')
}

const session: SignInSession = { startSignIn: offline, signOut: offline, updateStoredProfile: offline }

/** Until there is a session, signing in answers as it does without a network. */
export function setSignInSession(installed: Partial<SignInSession>): void {
  Object.assign(session, installed)
}

export const startSignIn: SignInSession['startSignIn'] = (options) => session.startSignIn(options)
export const signOut: SignInSession['signOut'] = (clearUp) => session.signOut(clearUp)
export const updateStoredProfile: SignInSession['updateStoredProfile'] = (user) => session.updateStoredProfile(user)
