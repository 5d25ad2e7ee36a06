import { html, raw } from 'hono/html'
import type { JWK } from 'jose'
import { type ClientMetadata, type ErrorOut, type KoaContextWithOIDC, Provider } from 'oidc-provider'
import { mapValues } from '@/core/values/records'
import type { Database } from '../database/database'
import type { Settings } from '../settings'
import { createOidcStore } from './oidc-store'
import { pageFrame, pageHeaders } from './page-frame'
import { createSeal } from './secrets'
import { SCOPES, TOKEN_SECONDS } from './tokens'

const DAY = 24 * 3600
/** The phone shell comes back to an address of its own kind. */
const PHONE_ADDRESS = 'com-quillory://pdf'
const CALLBACKS = ['/signin/callback', '/signin/callback/silent']

/** The column of a user behind each claim */
const PROFILE_CLAIMS = {
  email: 'email',
  email_verified: 'email_confirmed',
  given_name: 'given_name',
  family_name: 'family_name',
  picture: 'avatar',
  Company: 'company',
  Industry: 'industry',
  secondaryEmail: 'secondary_email',
  secondaryEmailConfirmed: 'secondary_email_confirmed',
  analyticsid: 'id',
} as const

/** What the ID token and the user information say about a person */
export async function readClaims(db: Database, userId: string) {
  const user = await db.selectFrom('users').selectAll().where('id', '=', userId).executeTakeFirst()
  return user && { sub: user.id, ...mapValues(PROFILE_CLAIMS, (column) => user[column] ?? undefined) }
}

const HOME = html`<p class="end"><a href="/">Back to Quillory PDF</a></p>`

const SCOPE = SCOPES.join(' ')

function describeClient({ publicUrl, pageOrigins, clientId }: Settings): ClientMetadata {
  // The phone shell serves its page under an address that leads nowhere else.
  const pages = [publicUrl, ...pageOrigins.filter((origin) => /^https?:/.test(origin))]
  return {
    client_id: clientId,
    // A program in a browser can keep no secret: it proves itself by PKCE.
    token_endpoint_auth_method: 'none',
    application_type: 'web',
    grant_types: ['authorization_code', 'refresh_token'],
    response_types: ['code'],
    redirect_uris: pages.flatMap((page) => CALLBACKS.map((path) => `${page}${path}`)),
    post_logout_redirect_uris: pages.map((page) => `${page}/`),
    id_token_signed_response_alg: 'ES256',
  }
}

/** The pages that the library leaves to us */
function createPages({ publicUrl, pageOrigins }: Settings) {
  const show = async (context: KoaContextWithOIDC, title: string, content: typeof HOME) => {
    context.set(pageHeaders(pageOrigins))
    context.type = 'html'
    context.body = String(await pageFrame(title, content))
  }
  return {
    /**
     * Whoever chose to sign out isn't asked once more. Only the application knows the token that says so: a link
     * elsewhere could name this address, too.
     */
    async signOut(context: KoaContextWithOIDC, form: string) {
      const { entities, session } = context.oidc
      const hint = entities.IdTokenHint as { readonly payload: { readonly sub: string } } | undefined
      const button = '<input type="hidden" name="logout" value="yes"/><button>Sign out</button></form>'
      const complete = form.replace('</form>', button)
      if (hint && hint.payload.sub === session?.accountId)
        context.body = `<!doctype html><title>Signing out</title>${complete}<script>document.forms[0].submit()</script>`
      else await show(context, 'Sign out', html`<h1>Sign out?</h1>${raw(complete)}${HOME}`)
    },
    signedOut: (context: KoaContextWithOIDC) => context.redirect(`${publicUrl}/`),
    error: (context: KoaContextWithOIDC, { error }: ErrorOut) =>
      show(context, 'That didn’t work', html`<h1>That didn’t work</h1><p>Please try again (${error}).</p>${HOME}`),
  }
}

/** The application is part of this service: there is nothing to agree to. */
async function grantEverything({ oidc }: KoaContextWithOIDC, audience: string) {
  const { client, session, provider } = oidc
  if (!client || !session?.accountId) return undefined
  const known = session.grantIdFor(client.clientId)
  const existing = known ? await provider.Grant.find(known) : undefined
  if (existing) return existing
  const grant = new provider.Grant({ clientId: client.clientId, accountId: session.accountId })
  grant.addOIDCScope(SCOPE)
  grant.addResourceScope(audience, SCOPE)
  await grant.save()
  return grant
}

/** Sign-ins outlast the library's own session, but not the wish to leave. */
function endGrantsAtSignOut(provider: Provider): void {
  provider.use(async (context, next) => {
    await next()
    // Without the proof from our own page, the library refuses, and the person stays.
    if (context.oidc?.route !== 'end_session_confirm' || context.status !== 303) return
    const authorizations = (context.oidc.session?.authorizations ?? {}) as Record<string, { grantId?: string }>
    for (const { grantId } of Object.values(authorizations)) {
      if (!grantId) continue
      await provider.Grant.adapter.destroy(grantId)
      await provider.Grant.adapter.revokeByGrantId(grantId)
    }
  })
}

/** The library takes web addresses alone, for a client that is also used in browsers. */
function admitPhoneShell({ Client }: Provider): void {
  const phoneAddresses = new Set([...CALLBACKS, '/'].map((path) => `${PHONE_ADDRESS}${path}`))
  for (const name of ['redirectUriAllowed', 'postLogoutRedirectUriAllowed'] as const) {
    const isAllowed = Client.prototype[name]
    Client.prototype[name] = function allowed(address: string) {
      return phoneAddresses.has(address) || isAllowed.call(this, address)
    }
  }
}

/** The library takes a request's address from its headers. Behind a proxy these name a connection that no browser sees. */
function keepPublicAddress({ app, issuer }: Provider): void {
  const { protocol, host } = new URL(issuer)
  Object.defineProperties(app.request, { protocol: { value: protocol.slice(0, -1) }, host: { value: host } })
}

/** Signs people in by OpenID Connect. */
export function createProvider(db: Database, settings: Settings, signingKey: JWK): Provider {
  const { publicUrl, pageOrigins, key } = settings
  const pages = createPages(settings)
  const provider = new Provider(publicUrl, {
    adapter: createOidcStore(db, createSeal(key('sign-in'))),
    jwks: { keys: [signingKey] },
    cookies: {
      keys: [key('cookies').toString('base64url')],
      names: { session: 'session', interaction: 'interaction', resume: 'interaction_resume' },
      long: { httpOnly: true, sameSite: 'lax', path: '/', secure: publicUrl.startsWith('https:') },
      short: { httpOnly: true, sameSite: 'lax', secure: publicUrl.startsWith('https:') },
    },
    clients: [describeClient(settings)],
    // Browsers name the page that asks, also if it is our own.
    clientBasedCORS: (_context, origin) => [new URL(publicUrl).origin, ...pageOrigins].includes(origin),
    responseTypes: ['code'],
    scopes: [...SCOPES],
    claims: { openid: ['sub', 'sid'], profile: Object.keys(PROFILE_CLAIMS) },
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
        logoutSource: pages.signOut,
        postLogoutSuccessSource: pages.signedOut,
      },
      resourceIndicators: {
        enabled: true,
        defaultResource: () => publicUrl,
        useGrantedResource: () => true,
        getResourceServerInfo: () => ({
          scope: SCOPE,
          audience: publicUrl,
          accessTokenFormat: 'jwt',
          accessTokenTTL: TOKEN_SECONDS,
          jwt: { sign: { alg: 'ES256' } },
        }),
      },
    },
    loadExistingGrant: (context) => grantEverything(context, publicUrl),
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
    renderError: pages.error,
  })
  endGrantsAtSignOut(provider)
  admitPhoneShell(provider)
  keepPublicAddress(provider)
  return provider
}
