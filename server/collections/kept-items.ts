import { sql } from 'kysely'
import type { Queries } from '../database/database'
import { toJson } from '../database/json'
import { readRecords } from '../database/portions'
import type { UserItemsTable } from '../database/tables'
import { claimFiles, endFileUses } from '../files/file-rights'
import { invalid } from '../http/failures'

type ItemKind = UserItemsTable['kind']

/** In characters of JSON. Changes add up, and the smallest one reads and writes all of it while others wait. */
const LONGEST = 2 ** 25

interface Item<T> {
  readonly id: string
  readonly record: T
  readonly position?: number
  readonly files?: readonly string[]
}

/** What somebody keeps for all documents: the same for every kind. The oldest come first, unless they have places. */
export const keptItems = <T extends object = Record<string, unknown>>(db: Queries, userId: string, kind: ItemKind) => {
  const itemOf = (id: string) => `${kind}/${id}`
  const own = () => db.selectFrom('user_items').where('user_id', '=', userId).where('kind', '=', kind)
  return {
    async list(): Promise<{ id: string; record: T }[]> {
      const rows = await own().select(['id', 'record']).orderBy('position').orderBy('created').orderBy('id').execute()
      return rows as { id: string; record: T }[]
    },
    /** All of them, or these, for an answer */
    portions: (ids: readonly string[] = []) =>
      readRecords(db, {
        table: 'user_items',
        which: sql`user_id = ${userId} and kind = ${kind} and (${ids.length === 0} or id = any(${ids}))`,
        order: ['position', 'created', 'id'],
      }),
    /** Of which the device may have some already */
    async revisions(): Promise<{ id: string; revision: string | null }[]> {
      return own()
        .select(['id', sql<string | null>`record->>'revision'`.as('revision')])
        .orderBy('position')
        .orderBy('created')
        .orderBy('id')
        .execute()
    },
    async find(id: string): Promise<T | undefined> {
      return (await own().select('record').where('id', '=', id).executeTakeFirst())?.record as T | undefined
    },
    /** Gives it as it is stored. */
    async put({ id, record, position = 0, files = [] }: Item<T>): Promise<T> {
      const written = toJson(record)
      if (written.length > LONGEST) throw invalid('This is too large to be kept.')
      const stored = await db
        .insertInto('user_items')
        .values({ user_id: userId, kind, id, position, record: written })
        .onConflict((conflict) => conflict.columns(['user_id', 'kind', 'id']).doUpdateSet({ record: written }))
        .returning('record')
        .executeTakeFirstOrThrow()
      await claimFiles(db, userId, [{ userId, item: itemOf(id), files }])
      await endFileUses(db)
        .where('user_id', '=', userId)
        .where('item', '=', itemOf(id))
        .where('file_id', '!=', sql<string>`all(${files})`)
        .execute()
      return stored.record as T
    },
    async remove(ids: readonly string[]): Promise<void> {
      if (ids.length === 0) return
      await db
        .deleteFrom('user_items')
        .where('user_id', '=', userId)
        .where('kind', '=', kind)
        .where('id', 'in', ids)
        .execute()
      await endFileUses(db).where('user_id', '=', userId).where('item', 'in', ids.map(itemOf)).execute()
    },
  }
}
