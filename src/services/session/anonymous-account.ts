import { hasStatus } from '@/core/errors'
import { getPdfConfig } from '@/core/platform/environment'
import { localStorageKey } from '@/core/storage/local-storage'
import { hasFields, isText } from '@/core/values/checks'
import { clearConsumedLinks } from '../account'
import { userRequestAnonymousAccessPath } from '../endpoints'
import { httpPostWith, jsonHeaders } from '../http-client'
import { decodeJwtPayload, OIDC_SCOPE, type StoredSession } from './stored-session'

/** Opens the account of somebody who came by a share link. There is no other way to its documents. */
export interface AnonymousUserCredentials {
  readonly userId: string
  readonly secret: string
}

const stored = localStorageKey('anonymousUserCredentials')
const isCredentials = hasFields({ userId: isText, secret: isText })

export function readAnonymousCredentials(): AnonymousUserCredentials | null {
  try {
    const credentials: unknown = JSON.parse(stored.get('null'))
    return isCredentials(credentials) ? (credentials as unknown as AnonymousUserCredentials) : null
  } catch {
    return null
  }
}

export const setAnonymousCredentials = (userId: string, secret: string): void =>
  void stored.set(JSON.stringify({ userId, secret }))
const clearAnonymousCredentials = (): void => stored.remove()

export interface Tokens {
  readonly accessToken: string
  readonly refreshToken?: string | undefined
  readonly userId: string
}

/** A session from tokens that came another way than by signing in */
export function sessionFromTokens({ accessToken, refreshToken, userId }: Tokens, fields: object = {}): StoredSession {
  const claims = decodeJwtPayload(accessToken) ?? {}
  return {
    access_token: accessToken,
    ...(refreshToken && { refresh_token: refreshToken }),
    token_type: 'Bearer',
    scope: OIDC_SCOPE,
    expires_at: Number(claims.exp) || 0,
    profile: { ...claims, sub: userId, id: userId, ...fields },
  }
}

const requestAnonymousToken = httpPostWith({ headers: jsonHeaders })<
  { accessToken: string; refreshToken?: string },
  AnonymousUserCredentials & { clientId: string }
>(userRequestAnonymousAccessPath)

/** The server knows no such account, or no longer. Anything else may pass. */
export const isRefusal = (failure: unknown): boolean => hasStatus(failure, 400, 401, 403, 404)

export function forgetAnonymousAccount(): void {
  clearConsumedLinks()
  clearAnonymousCredentials()
}

export async function requestAnonymousSession(credentials: AnonymousUserCredentials): Promise<StoredSession> {
  const { userId, secret } = credentials
  const { clientId } = getPdfConfig()
  const askedAt = Math.floor(Date.now() / 1000)
  try {
    const session = sessionFromTokens({ ...(await requestAnonymousToken(null, { userId, secret, clientId })), userId })
    // The clocks of the server and of this device may differ by hours.
    const { exp, iat } = session.profile
    return { ...session, expires_at: askedAt + Number(exp) - Number(iat) || session.expires_at }
  } catch (failure) {
    if (isRefusal(failure)) forgetAnonymousAccount()
    throw failure
  }
}
