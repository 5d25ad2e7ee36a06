import { createHash } from 'node:crypto'
import { type Selectable, sql } from 'kysely'
import type { Adapter, AdapterPayload } from 'oidc-provider'
import type { Database } from '../database/database'
import type { Tables } from '../database/tables'
import { askTogether } from '../database/together'
import { tellProcesses } from '../hub/notices'
import type { createSeal } from './secrets'

type Seal = ReturnType<typeof createSeal>

/** The library's ids are its tokens: whoever reads the database must not be able to use them. */
const hashed = (id: string) => createHash('sha256').update(id).digest('base64url')

/** Tabs that renew at once all use the same token: it is good for a little while after its first use. */
const REUSE_SECONDS = 60

/** Keeps what the sign-in library remembers. */
export const createOidcStore = (db: Database, { seal, open }: Seal) =>
  class OidcStore implements Adapter {
    constructor(readonly model: string) {}

    async upsert(id: string, payload: AdapterPayload, expiresIn?: number): Promise<void> {
      const { grantId = null, uid = null, accountId = null, consumed } = payload
      const { jti, ...stored } = payload
      const values = {
        payload: JSON.stringify({ ...stored, ...(jti && { sealedId: seal(jti) }) }),
        grant_id: grantId,
        uid: uid && hashed(uid),
        account_id: accountId,
        consumed: typeof consumed === 'number' ? new Date(consumed * 1000) : null,
        expires: expiresIn ? new Date(Date.now() + expiresIn * 1000) : null,
      }
      await db
        .insertInto('oidc')
        .values({ model: this.model, id: hashed(id), ...values })
        .onConflict((conflict) => conflict.columns(['model', 'id']).doUpdateSet(values))
        .execute()
    }

    async #find(column: 'id' | 'uid', value: string): Promise<AdapterPayload | undefined> {
      const row = await db
        .selectFrom('oidc')
        .select(['payload', 'grant_id', 'consumed', 'expires'])
        .where('model', '=', this.model)
        .where(column, '=', hashed(value))
        .executeTakeFirst()
      if (!row || (row.expires && row.expires.getTime() < Date.now())) return undefined
      const usedFor = row.consumed ? (Date.now() - row.consumed.getTime()) / 1000 : 0
      const isUsed =
        this.model === 'RefreshToken'
          ? usedFor > REUSE_SECONDS && (await this.#hasSuccessor(row))
          : row.consumed !== null
      const { consumed: _consumed, sealedId, ...payload } = row.payload as AdapterPayload & { sealedId?: string }
      return {
        ...payload,
        ...(sealedId && { jti: open(sealedId) }),
        ...(isUsed && row.consumed && { consumed: Math.floor(row.consumed.getTime() / 1000) }),
      }
    }

    /** Where the disk was full, or the server ended, nobody got another token: who comes back with theirs is no thief. */
    async #hasSuccessor({ grant_id, expires }: Pick<Selectable<Tables['oidc']>, 'grant_id' | 'expires'>) {
      const successor = await db
        .selectFrom('oidc')
        .select('id')
        .where('model', '=', this.model)
        .where('grant_id', '=', grant_id)
        .where('expires', '>', expires)
        .limit(1)
        .executeTakeFirst()
      return successor !== undefined
    }

    find(id: string) {
      return this.#find('id', id)
    }
    findByUid(uid: string) {
      return this.#find('uid', uid)
    }
    findByUserCode() {
      return Promise.resolve(undefined)
    }

    async consume(id: string): Promise<void> {
      await db
        .updateTable('oidc')
        .set({ consumed: sql<Date>`coalesce(consumed, now())` })
        .where('model', '=', this.model)
        .where('id', '=', hashed(id))
        .execute()
    }

    async destroy(id: string): Promise<void> {
      await db.deleteFrom('oidc').where('model', '=', this.model).where('id', '=', hashed(id)).execute()
    }

    async revokeByGrantId(grantId: string): Promise<void> {
      // Somebody else may be signing in, where the last person was signed in until now.
      await db.deleteFrom('oidc').where('grant_id', '=', grantId).where('model', '!=', 'Interaction').execute()
      await tellProcesses(db, { kind: 'signedOut', sessionId: grantId })
    }
  }

interface SignIn {
  readonly userId: string
  /** None for people who came by a link */
  readonly grantId: string | null
}

/** Whether a sign-in still holds: its grant goes when the person signs out. */
export const isAlive = askTogether(async (db, signIns: readonly SignIn[]) => {
  const userIds = signIns.map(({ userId }) => userId)
  const grants = signIns.map(({ grantId }) => grantId && hashed(grantId))
  const { rows } = await sql<{ place: number }>`
    select place from unnest(${userIds}::text[], ${grants}::text[]) with ordinality as asked (person, grant_hash, place)
    where exists (select from users where id = person) and (grant_hash is null or exists (
      select from oidc where model = 'Grant' and id = grant_hash and (expires is null or expires > ${new Date()})
    ))`.execute(db)
  const alive = new Set(rows.map(({ place }) => place - 1))
  return signIns.map((_, index) => alive.has(index))
})
