import { sql } from 'kysely'
import { deleteForGood } from '../documents/delete-for-good'
import type { FileStore } from '../files/store'
import type { Database } from './database'

const HOUR = 3_600_000

/** What is kept for a while only. Files stay for a day after nothing needs them: somebody may be about to name them. */
export async function sweep(db: Database, files: FileStore): Promise<void> {
  await sql`delete from events where created < now() - interval '1 day'`.execute(db)
  await sql`delete from commands where created < now() - interval '30 days'`.execute(db)
  await sql`delete from tickets where expires < now()`.execute(db)
  await sql`delete from oidc where expires < now()`.execute(db)
  await sql`delete from mails where created < now() - interval '30 days'`.execute(db)

  const { rows: trash } = await sql<{ id: string }>`
    select id from documents where deleted < now() - interval '30 days'`.execute(db)
  const ids = trash.map(({ id }) => id)
  await db.transaction().execute((transaction) => deleteForGood(transaction, ids))

  const { rows: unused } = await sql<{ hash: string }>`
    delete from files where created < now() - interval '1 day'
      and not exists (select from file_uses where file_id = files.id)
    returning hash`.execute(db)
  for (const { hash } of unused) {
    const other = await db.selectFrom('files').select('id').where('hash', '=', hash).limit(1).execute()
    if (other.length === 0) await files.remove(hash)
  }
}

/** Every hour, and soon after the start for servers that run for an hour at a time. */
export function sweepRegularly(db: Database, files: FileStore): () => void {
  const run = () => void sweep(db, files).catch((failure: Error) => console.error('Sweeping failed:', failure.message))
  const timers = [setTimeout(run, 60_000), setInterval(run, HOUR)]
  for (const timer of timers) timer.unref()
  return () => timers.forEach(clearInterval)
}
