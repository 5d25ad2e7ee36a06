import { sql } from 'kysely'
import pg from 'pg'
import { SERVER_START } from '@/core/platform/server-word'
import { forEverybody, type Routes } from '../http/call'
import type { Database } from './database'

/** Held by every process at work */
const AT_WORK = 7_144_202

/**
 * A database that was set back to a backup looks like any other. But nothing changes it between its last change and the next
 * start: whoever has heard of something from that time knows that it is lost.
 */
const noteStart = (db: Database) =>
  sql`insert into starts (at, last_change) select ${new Date()}, greatest(
    (select max(modified) from documents), (select max(created) from events), (select max(at) from starts), 'epoch'
  )`.execute(db)

/** Only the first process begins anew: while others are at work, nothing is set back. */
export async function beginWork(db: Database, databaseUrl: string) {
  const client = new pg.Client({ connectionString: databaseUrl, keepAlive: true })
  client.on('error', () => undefined)
  await client.connect()
  const { rows } = await client.query(`select pg_try_advisory_lock(${AT_WORK}) as "isFirst"`)
  if (rows[0].isFirst) await noteStart(db)
  await client.query(`select pg_advisory_lock_shared(${AT_WORK})`)
  if (rows[0].isFirst) await client.query(`select pg_advisory_unlock(${AT_WORK})`)
  const { at } = await db.selectFrom('starts').select('at').orderBy('at', 'desc').limit(1).executeTakeFirstOrThrow()
  return { header: [SERVER_START, String(at.getTime())] as const, end: () => client.end() }
}

export const startRoutes: Routes = {
  'GET /api/v1/starts': forEverybody(async ({ db, query }) => {
    const after = new Date(Number(query.get('after')) || 0)
    const rows = await db.selectFrom('starts').selectAll().where('at', '>', after).orderBy('at').execute()
    return { starts: rows.map(({ at, last_change }) => ({ at: at.getTime(), lastChange: last_change.getTime() })) }
  }),
}
