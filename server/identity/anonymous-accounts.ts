import { createHmac } from 'node:crypto'
import { newId } from '@/core/values/ids'
import type { Queries } from '../database/database'
import type { Settings } from '../settings'
import { hashSecret } from './secrets'

type Keys = Pick<Settings, 'key'>

interface AnonymousAccount {
  readonly userId: string
  readonly secret: string
}

/** Each link that somebody opens tells it again. It stays the same: another window may be using it. */
export const secretOf = ({ key }: Keys, userId: string): string =>
  createHmac('sha256', key('anonymous accounts')).update(userId).digest('base64url')

/** For somebody who came by a link */
export async function createAnonymous(db: Queries, settings: Keys): Promise<AnonymousAccount> {
  const userId = newId()
  const secret = secretOf(settings, userId)
  await db
    .insertInto('users')
    .values({ id: userId, email: null, password: null, secret: hashSecret(secret) })
    .execute()
  return { userId, secret }
}

/** Older accounts were given another one, which is stored. */
export async function isAnonymousAccount(db: Queries, keys: Keys, { userId, secret }: AnonymousAccount) {
  const user = await db.selectFrom('users').select('secret').where('id', '=', userId).executeTakeFirst()
  if (!user?.secret) return false
  return [user.secret, hashSecret(secretOf(keys, userId))].some((known) => known.equals(hashSecret(secret)))
}
