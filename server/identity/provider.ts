import type { JWK } from 'jose'
import { Provider } from 'oidc-provider'
import type { Database } from '../database/database'
import type { Settings } from '../settings'
import { createOidcStore } from './oidc-store'
import { createSeal } from './secrets'
import { SCOPES, TOKEN_SECONDS } from './tokens'

const DAY = 24 * 3600
/** The phone shell comes back to an address of its own kind. */
const PHONE_ADDRESS = 'com-quillory://pdf'
const CALLBACKS = ['/signin/callback', '/signin/callback/silent']

/** What the ID token and the user information say about a person */
export async function readClaims(db: Database, userId: string) {
  const user = await db.selectFrom('users').selectAll().where('id', '=', userId).executeTakeFirst()
  return (
    user && {
      sub: user.id,
      email: user.email ?? undefined,
      given_name: user.given_name,
      family_name: user.family_name,
      picture: user.avatar ?? undefined,
      Company: user.company,
      Industry: user.industry,
      secondaryEmail: user.secondary_email,
      secondaryEmailConfirmed: user.secondary_email_confirmed,
      analyticsid: user.id,
    }
  )
}

const PROFILE_CLAIMS = [
  'email',
  'given_name',
  'family_name',
  'picture',
  'Company',
  'Industry',
  'secondaryEmail',
  'secondaryEmailConfirmed',
  'analyticsid',
]

/** Signs people in by OpenID Connect. */
export function createProvider(db: Database, settings: Settings, signingKey: JWK): Provider {
  const { publicUrl, clientId, key } = settings
  const scope = SCOPES.join(' ')
  const phoneAddresses = new Set(CALLBACKS.map((path) => `${PHONE_ADDRESS}${path}`))

  const provider = new Provider(publicUrl, {
    adapter: createOidcStore(db, createSeal(key('sign-in'))),
    jwks: { keys: [signingKey] },
    cookies: {
      keys: [key('cookies').toString('base64url')],
      names: { session: 'session', interaction: 'interaction', resume: 'interaction_resume' },
      long: { httpOnly: true, sameSite: 'lax', path: '/', secure: publicUrl.startsWith('https:') },
      short: { httpOnly: true, sameSite: 'lax', secure: publicUrl.startsWith('https:') },
    },
    clients: [
      {
        client_id: clientId,
        // A program in a browser can keep no secret: it proves itself by PKCE.
        token_endpoint_auth_method: 'none',
        application_type: 'web',
        grant_types: ['authorization_code', 'refresh_token'],
        response_types: ['code'],
        redirect_uris: CALLBACKS.map((path) => `${publicUrl}${path}`),
        post_logout_redirect_uris: [`${publicUrl}/`],
        id_token_signed_response_alg: 'ES256',
      },
    ],
    // Browsers name the page that asks, also if it is our own.
    clientBasedCORS: (_context, origin) => origin === new URL(publicUrl).origin,
    responseTypes: ['code'],
    scopes: [...SCOPES],
    claims: { openid: ['sub', 'sid'], profile: PROFILE_CLAIMS },
    conformIdTokenClaims: false,
    discovery: { userinfo_endpoint: `${publicUrl}/identity/userinfo` },
    enabledJWA: { idTokenSigningAlgValues: ['ES256'] },
    routes: {
      authorization: '/identity/authorize',
      end_session: '/identity/logout',
      jwks: '/identity/keys',
      token: '/identity/token',
    },
    interactions: { url: (_context, { uid }) => `/identity/sign-in/${uid}` },
    features: {
      devInteractions: { enabled: false },
      pushedAuthorizationRequests: { enabled: false },
      dPoP: { enabled: false },
      // Its own refuses tokens that are made for the services.
      userinfo: { enabled: false },
      rpInitiatedLogout: {
        enabled: true,
        // Whoever chose to sign out isn't asked once more.
        logoutSource: (context, form) => {
          const submit = 'document.forms[0].submit()'
          const hidden = form.replace(
            '</form>',
            '<input type="hidden" name="logout" value="yes"/><noscript><button>Sign out</button></noscript></form>',
          )
          context.body = `<!doctype html><title>Signing out</title>${hidden}<script>${submit}</script>`
        },
      },
      resourceIndicators: {
        enabled: true,
        defaultResource: () => publicUrl,
        useGrantedResource: () => true,
        getResourceServerInfo: () => ({
          scope,
          audience: publicUrl,
          accessTokenFormat: 'jwt',
          accessTokenTTL: TOKEN_SECONDS,
          jwt: { sign: { alg: 'ES256' } },
        }),
      },
    },
    // The application is part of this service: there is nothing to agree to.
    async loadExistingGrant(context) {
      const { client, session, provider: own } = context.oidc
      if (!client || !session?.accountId) return undefined
      const known = session.grantIdFor(client.clientId)
      const existing = known ? await own.Grant.find(known) : undefined
      if (existing) return existing
      const grant = new own.Grant({ clientId: client.clientId, accountId: session.accountId })
      grant.addOIDCScope(scope)
      grant.addResourceScope(publicUrl, scope)
      await grant.save()
      return grant
    },
    extraTokenClaims: (_context, token) =>
      'grantId' in token ? { sid: token.grantId, aid: 'accountId' in token ? token.accountId : undefined } : undefined,
    async findAccount(_context, id) {
      const claims = await readClaims(db, id)
      return claims?.email ? { accountId: id, claims: () => claims } : undefined
    },
    issueRefreshToken: () => true,
    rotateRefreshToken: true,
    expiresWithSession: () => false,
    ttl: {
      AuthorizationCode: 60,
      AccessToken: TOKEN_SECONDS,
      IdToken: TOKEN_SECONDS,
      Interaction: 3600,
      RefreshToken: 30 * DAY,
      Grant: 400 * DAY,
      Session: 30 * DAY,
    },
    renderError(context, { error }) {
      context.type = 'html'
      context.body = `<!doctype html><title>Signing in failed</title><p>Signing in failed (${error.replace(/[^\w ]/g, '')}).</p><p><a href="/">Back to Quillory PDF</a></p>`
    },
  })

  // Sign-ins outlast the library's own session, but not the wish to leave.
  provider.use(async (context, next) => {
    await next()
    if (context.oidc?.route !== 'end_session_confirm') return
    const authorizations = (context.oidc.session?.authorizations ?? {}) as Record<string, { grantId?: string }>
    for (const { grantId } of Object.values(authorizations)) {
      if (!grantId) continue
      await provider.Grant.adapter.destroy(grantId)
      await provider.Grant.adapter.revokeByGrantId(grantId)
    }
  })

  // The library takes web addresses alone, for a client that is also used in browsers.
  const { redirectUriAllowed } = provider.Client.prototype
  provider.Client.prototype.redirectUriAllowed = function allowed(address: string) {
    return phoneAddresses.has(address) || redirectUriAllowed.call(this, address)
  }
  // Behind a server that takes the encrypted connections, the address is still the public one.
  provider.proxy = true
  return provider
}
