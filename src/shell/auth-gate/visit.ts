import { dispatch } from '@/core/store/access'
import { setCurrentUser } from '@/core/user/current-user'
import { fetchProfile } from '@/services/account'
import { setAuthHooks } from '@/services/http-client'
import { decodeJwtPayload } from '@/services/session/stored-session'
import { setSignInSession } from '@/services/sign-in'
import { messageError, messageInfo } from '@/ui/toasts/toasts-slice'

const ANNOUNCED_MS = 12_000

/** Shows the account that the token is for. False when the server doesn't say whose it is: then nobody is signed in. */
export async function openVisit(token: string): Promise<boolean> {
  setAuthHooks({ getAuthToken: async () => token })
  const profile = await fetchProfile().catch((failure) => console.warn('The token of the link was refused', failure))
  // The server has just accepted the token, and so what it says.
  const id = decodeJwtPayload(token)?.sub
  if (!profile || typeof id !== 'string') return false
  setAuthHooks({ onAccessDenied: async () => messageError('Access denied') })
  setSignInSession({
    // Both lead to a page of its own, where the visit is over.
    startSignIn: async () => window.location.reload(),
    signOut: async () => undefined,
    updateStoredProfile: async (user) => setCurrentUser(user),
  })
  setCurrentUser({ ...profile, id })
  dispatch('authTokenSet', token)
  messageInfo('Signed in using admin authentication', { timeout: ANNOUNCED_MS })
  return true
}
