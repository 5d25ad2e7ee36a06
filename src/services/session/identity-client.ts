import { ErrorResponse, UserManager, WebStorageStateStore } from 'oidc-client-ts'
import { deepLink, rootRoute, signinCallbackRoute, silentCallbackRoute } from '@/core/navigation/routes'
import { getPdfConfig } from '@/core/platform/environment'
import { AUTHORITY, OIDC_SCOPE } from './stored-session'

// Only whoever signs in, renews a session or signs out needs this module and its library.

const storage = new WebStorageStateStore({ store: window.localStorage })

export const identityClient = new UserManager({
  authority: AUTHORITY,
  client_id: getPdfConfig().clientId,
  response_type: 'code',
  scope: OIDC_SCOPE,
  redirect_uri: deepLink(signinCallbackRoute)(),
  silent_redirect_uri: deepLink(silentCallbackRoute)(),
  post_logout_redirect_uri: deepLink(rootRoute)(),
  userStore: storage,
  stateStore: storage,
  // Renewed when a request needs it, and never in a tab that nobody uses.
  automaticSilentRenew: false,
  // The ID token says the same. A second request that fails would cost the refresh token that the first one brought.
  loadUserInfo: false,
  filterProtocolClaims: true,
})

/** The server itself says that the session is over; whatever else goes wrong may pass. */
export const isSessionOver = (failure: unknown): boolean =>
  failure instanceof ErrorResponse && ['invalid_grant', 'login_required'].includes(failure.error ?? '')

// Whoever turned back on the way has left notes for the return.
identityClient.clearStaleState().catch((failure) => console.warn('Clearing up after earlier sign-ins failed', failure))
