import { sql } from 'kysely'
import { changeAlone } from '../database/change-alone'
import type { Database, Queries } from '../database/database'

/** In one order: two that lock the same people never wait for each other. */
export const lockAccounts = (db: Queries, userIds: readonly string[]) =>
  db
    .selectFrom('users')
    .select('id')
    .where('id', '=', sql<string>`any(${userIds})`)
    .orderBy('id')
    .forNoKeyUpdate()
    .execute()

/** A change of what belongs to an account, one at a time */
export const changeAccount = <T>(db: Database, userId: string, change: (db: Queries) => Promise<T>): Promise<T> =>
  changeAlone(db, `@${userId}`, async (transaction) => {
    await lockAccounts(transaction, [userId])
    return change(transaction)
  })
