import { generateKeyPairSync } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { exportJWK, importJWK, type JWK, jwtVerify, SignJWT } from 'jose'
import type { Database } from '../database/database'
import type { Caller } from '../http/call'
import { ApiFailure } from '../http/failures'
import type { Settings } from '../settings'
import { isGrantAlive } from './oidc-store'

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
export const TOKEN_SECONDS = 3600

/** Signs all tokens; made at the first start. */
export async function readSigningKey({ dataFolder }: Pick<Settings, 'dataFolder'>): Promise<JWK> {
  const file = join(dataFolder, 'signing-key.json')
  if (!existsSync(file)) {
    const { privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
    const key = { ...(await exportJWK(privateKey)), alg: 'ES256', use: 'sig', kid: 'tokens' }
    writeFileSync(file, JSON.stringify(key), { mode: 0o600, flag: 'wx' })
  }
  return JSON.parse(readFileSync(file, 'utf8')) as JWK
}

const publicPart = ({ d: _private, ...key }: JWK): JWK => key

export async function createTokens(db: Database, { publicUrl }: Settings, signingKey: JWK) {
  const [privateKey, publicKey] = [await importJWK(signingKey), await importJWK(publicPart(signingKey))]
  const unauthorized = () => new ApiFailure(401)

  /** Whoever signs out takes the tokens of that sign-in along. */
  async function isAlive(userId: string, sessionId: string, isAnonymous: boolean): Promise<boolean> {
    const user = await db.selectFrom('users').select('id').where('id', '=', userId).executeTakeFirst()
    return user !== undefined && (isAnonymous || (await isGrantAlive(db, sessionId)))
  }

  return {
    signAnonymous: (userId: string) =>
      new SignJWT({ scope: `quillorypdf ${ANONYMOUS_SCOPE}`, sid: `anonymous-${userId}`, aid: userId })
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
      if (!sub || typeof sid !== 'string' || !(await isAlive(sub, sid, isAnonymous))) throw unauthorized()
      return { id: sub, isAnonymous, sessionId: sid, scopes }
    },
  }
}

export type Tokens = Awaited<ReturnType<typeof createTokens>>
