import { createECDH } from 'node:crypto'
import { importJWK, type JWK, jwtVerify, SignJWT } from 'jose'
import type { Database } from '../database/database'
import type { Caller } from '../http/call'
import { ApiFailure } from '../http/failures'
import type { Settings } from '../settings'
import { isAlive } from './oidc-store'

export const SCOPES = [
  'openid',
  'profile',
  'offline_access',
  'quillorypdf',
  'analytics',
  'markuplibrary:read',
  'markuplibrary:write',
] as const
/** Nobody but the people who came by a link has it. */
const ANONYMOUS_SCOPE = 'user:anonymous'
/** Ends with the account alone */
export const anonymousSession = (userId: string): string => `anonymous-${userId}`

export const TOKEN_SECONDS = 3600

/** Signs all tokens. It follows from the server's key, so that several machines take each other's. */
export function makeSigningKey({ key }: Pick<Settings, 'key'>): JWK {
  const pair = createECDH('prime256v1')
  const secret = key('signing tokens')
  pair.setPrivateKey(secret)
  // A mark for the form, then x and y
  const point = pair.getPublicKey()
  const [x, y] = [point.subarray(1, 33), point.subarray(33)].map((part) => part.toString('base64url'))
  return { kty: 'EC', crv: 'P-256', x, y, d: secret.toString('base64url'), alg: 'ES256', use: 'sig', kid: 'tokens' }
}

const publicPart = ({ d: _private, ...key }: JWK): JWK => key

export async function createTokens(db: Database, { publicUrl }: Settings, signingKey: JWK) {
  const [privateKey, publicKey] = [await importJWK(signingKey), await importJWK(publicPart(signingKey))]
  const unauthorized = () => new ApiFailure(401)

  return {
    signAnonymous: (userId: string) =>
      new SignJWT({ scope: `quillorypdf ${ANONYMOUS_SCOPE}`, sid: anonymousSession(userId), aid: userId })
        .setProtectedHeader({ alg: 'ES256', kid: signingKey.kid ?? '', typ: 'at+jwt' })
        .setIssuer(publicUrl)
        .setAudience(publicUrl)
        .setSubject(userId)
        .setIssuedAt()
        .setExpirationTime(`${TOKEN_SECONDS}s`)
        .sign(privateKey),

    /** Who a token belongs to. Nobody for no token; 401 for one that no longer holds. */
    async read(header: string | null): Promise<Caller | null> {
      const [, token] = /^Bearer (\S+)$/i.exec(header ?? '') ?? []
      if (!token) return null
      let payload: Awaited<ReturnType<typeof jwtVerify>>['payload']
      try {
        ;({ payload } = await jwtVerify(token, publicKey, { issuer: publicUrl, audience: publicUrl }))
      } catch {
        throw unauthorized()
      }
      const { sub, sid, scope } = payload
      const scopes = new Set(String(scope ?? '').split(' '))
      const isAnonymous = scopes.has(ANONYMOUS_SCOPE)
      if (!sub || typeof sid !== 'string') throw unauthorized()
      // Whoever signs out takes the tokens of that sign-in along.
      if (!(await isAlive(db, { userId: sub, grantId: isAnonymous ? null : sid }))) throw unauthorized()
      return { id: sub, isAnonymous, sessionId: sid, scopes }
    },
  }
}

export type Tokens = Awaited<ReturnType<typeof createTokens>>
