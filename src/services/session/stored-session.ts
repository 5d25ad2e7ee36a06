import { UnauthorizedError } from '@/core/errors'
import { isWebViewHost } from '@/core/platform/desktop-host'
import { getPdfConfig } from '@/core/platform/environment'
import { getLocalStorageItem, removeLocalStorageItem, setLocalStorageItem } from '@/core/storage/local-storage'
import type { UserRecord } from '@/core/user/current-user'
import { base64ToUtf8 } from '@/core/values/base64'
import { isPlainObject } from '@/core/values/records'

const { authorityFqdn, clientId } = getPdfConfig()

/** The identity server. Its setting may hold a whole address, for a server on this machine has no certificate. */
export const AUTHORITY = /^https?:/.test(authorityFqdn) ? authorityFqdn : `https://${authorityFqdn}`
/** Without a server there is nothing to sign in to, and nobody is asked to. The desktop application has its own. */
export const canSignIn = isWebViewHost() || (authorityFqdn !== '' && clientId !== '')

export const notSignedIn = () => new UnauthorizedError('NOT_SIGNED_IN', 'Nobody is signed in.')

export const OIDC_SCOPE = 'openid profile quillorypdf offline_access analytics markuplibrary:read markuplibrary:write'
const ANONYMOUS_SCOPE = 'user:anonymous'

/** What the identity server says about somebody */
export interface SessionProfile {
  readonly sub: string
  readonly scope?: unknown
  readonly [claim: string]: unknown
}

/** As the library of the sign-in protocol writes it, for both read the same record. */
export interface StoredSession {
  /** Empty when the session has ended and the person hasn't signed in again yet */
  readonly access_token: string
  readonly refresh_token?: string | undefined
  readonly id_token?: string | undefined
  readonly token_type: string
  readonly scope?: string | undefined
  /** In seconds */
  readonly expires_at?: number | undefined
  readonly profile: SessionProfile
}

export const SESSION_KEY = `oidc.user:${AUTHORITY}:${clientId}`

/** All tabs read the same one: whoever renews it does so for everybody. */
export function readSession(): StoredSession | null {
  try {
    const stored: unknown = JSON.parse(getLocalStorageItem(SESSION_KEY, 'null'))
    if (!isPlainObject(stored) || !isPlainObject(stored.profile) || typeof stored.profile.sub !== 'string') return null
    return stored as unknown as StoredSession
  } catch {
    return null
  }
}

export const writeSession = (session: StoredSession): void =>
  void setLocalStorageItem(SESSION_KEY, JSON.stringify(session))
export const removeSession = (): void => removeLocalStorageItem(SESSION_KEY)

/** A token must still hold when its request arrives. */
const TOKEN_EXPIRY_MARGIN_SECONDS = 60

export const isTokenExpiring = ({ expires_at = 0 }: Pick<StoredSession, 'expires_at'>): boolean =>
  Date.now() / 1000 - expires_at + TOKEN_EXPIRY_MARGIN_SECONDS > 0

/** Of somebody who came by a share link and has no account of their own */
export const isAnonymousSession = ({ profile }: Pick<StoredSession, 'profile'>): boolean =>
  String(profile.scope ?? '')
    .split(' ')
    .includes(ANONYMOUS_SCOPE)

/** What the profile calls the fields of a user */
const CLAIMS = {
  email: 'email',
  emailConfirmed: 'email_verified',
  secondaryEmail: 'secondaryEmail',
  secondaryEmailConfirmed: 'secondaryEmailConfirmed',
  avatar: 'picture',
  company: 'Company',
  industry: 'Industry',
  firstName: 'given_name',
  lastName: 'family_name',
} as const

export function profileToUser(profile: SessionProfile): UserRecord {
  const fields = Object.entries(CLAIMS).map(([field, claim]) => [field, profile[claim]])
  return {
    id: profile.sub,
    ...Object.fromEntries(fields.filter(([, value]) => value !== undefined && value !== null)),
    segmentId: profile.analyticsid ?? profile.sub,
  }
}

export const withUserFields = (profile: SessionProfile, user: UserRecord): SessionProfile => ({
  ...profile,
  ...Object.fromEntries(Object.entries(CLAIMS).map(([field, claim]) => [claim, user[field]])),
})

/** What a token says about itself; null when it can't be read. */
export function decodeJwtPayload(token: string | null | undefined): Record<string, unknown> | null {
  try {
    const [, payload = ''] = (token ?? '').split('.')
    return JSON.parse(base64ToUtf8(payload.replaceAll('-', '+').replaceAll('_', '/')))
  } catch {
    return null
  }
}
