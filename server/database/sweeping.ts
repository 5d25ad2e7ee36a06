import { sql } from 'kysely'
import { uniqueValues } from '@/core/values/lists'
import { isWayIn } from '../access/membership'
import { deleteForGood } from '../documents/delete-for-good'
import type { PagePictures } from '../files/page-pictures'
import type { FileStore } from '../files/store'
import type { Database } from './database'

const HOUR = 3_600_000

/** Bytes that no row names: their document is gone, they were refused or replaced, or a server ended on the way. */
async function findGone(db: Database, hashes: readonly string[]): Promise<ReadonlySet<string>> {
  const { rows } = await sql<{ hash: string }>`
    select distinct hash from unnest(${uniqueValues(hashes)}::text[]) hash
      where not exists (select from files where files.hash = hash.hash)`.execute(db)
  return new Set(rows.map(({ hash }) => hash))
}

/** No file has such an id: it stands for bytes that are about to get one, and goes like a file that nobody has named. */
const announcement = (hash: string) => ({ id: `bytes/${hash}`, hash, size: 0, type: '', sender_id: '' })

/** Whoever is just removing the same bytes is waited for: then they are written anew. */
export const announceBytes = (db: Database, hash: string) =>
  db
    .insertInto('files')
    .values(announcement(hash))
    .onConflict((conflict) => conflict.column('id').doUpdateSet({ created: new Date() }))
    .execute()

/** Somebody may send the same bytes while others are being removed. */
const removeBytes = (db: Database, files: FileStore, hash: string) =>
  db.transaction().execute(async (transaction) => {
    const own = announcement(hash)
    const locked = await transaction
      .insertInto('files')
      .values(own)
      .onConflict((conflict) => conflict.doNothing())
      .returning('id')
      .execute()
    if (locked.length === 0) return
    const others = await transaction
      .selectFrom('files')
      .select('id')
      .where('hash', '=', hash)
      .where('id', '!=', own.id)
      .limit(1)
      .execute()
    if (others.length === 0) await files.remove(hash)
    await transaction.deleteFrom('files').where('id', '=', own.id).execute()
  })

/** Some of it: others wait meanwhile. Somebody may restore one at this moment, so they are locked as they are found. */
const deleteOldTrash = (db: Database): Promise<boolean> =>
  db.transaction().execute(async (transaction) => {
    const { rows } = await sql<{ id: string }>`
      select id from documents where deleted < now() - interval '30 days'
      order by id limit 50 for no key update`.execute(transaction)
    await deleteForGood(
      transaction,
      rows.map(({ id }) => id),
    )
    return rows.length > 0
  })

/** What is kept for a while only. Files stay for a day after nothing needs them: somebody may be about to name them. */
export async function sweep(db: Database, files: FileStore, pictures: PagePictures): Promise<void> {
  // The last one stays: it tells the next start up to when everything is here.
  await sql`delete from events where created < now() - interval '1 day'
    and created < (select max(created) from events)`.execute(db)
  await sql`delete from commands where created < now() - interval '30 days'`.execute(db)
  await sql`delete from tickets where expires < now() and not ${isWayIn}`.execute(db)
  await sql`delete from member_invites where created < now() - interval '30 days'`.execute(db)
  await sql`delete from oidc where expires < now()`.execute(db)
  await sql`delete from mails where created < now() - interval '30 days'`.execute(db)
  await sql`delete from waiting_mails where created < now() - interval '1 day'`.execute(db)

  while (await deleteOldTrash(db));

  await sql`delete from file_uses where ended < now() - interval '1 day'`.execute(db)
  const removeGone = async (hashes: readonly string[]) => {
    for (const hash of await findGone(db, hashes)) await removeBytes(db, files, hash)
  }
  // They were ours, whatever their times say: a copy of all files has new ones.
  const { rows: unused } = await sql<{ hash: string }>`delete from files where created < now() - interval '1 day'
    and not exists (select from file_uses where file_id = files.id) returning hash`.execute(db)
  await removeGone(unused.map(({ hash }) => hash))
  // A database that is younger than the files may be the wrong one. Its oldest account may be deleted by now.
  const { rows } = await sql<{ began: Date | null }>`
    select least((select min(created) from users), (select min(at) from starts)) as began`.execute(db)
  const began = rows[0]?.began
  if (!began) return
  const span = [began.getTime(), Date.now() - 24 * HOUR] as const
  // Between its last change and the next start, another one may have been in its place: those files are not ours.
  const starts = await db.selectFrom('starts').selectAll().execute()
  const away = starts.map(({ last_change, at }) => [last_change.getTime(), at.getTime()] as const)
  for await (const hashes of files.list(span, away)) await removeGone(hashes)
  await pictures.sweep(span, (hashes) => findGone(db, hashes))
}

/** Every hour, and soon after the start for servers that run for an hour at a time. */
export function sweepRegularly(db: Database, files: FileStore, pictures: PagePictures): () => void {
  const run = () =>
    void sweep(db, files, pictures).catch((failure: Error) => console.error('Sweeping failed:', failure.message))
  const timers = [setTimeout(run, 60_000), setInterval(run, HOUR)]
  for (const timer of timers) timer.unref()
  return () => timers.forEach(clearInterval)
}
