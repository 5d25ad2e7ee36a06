import { type RawBuilder, sql } from 'kysely'
import type { Access } from '../access/access'
import type { Database } from '../database/database'
import { changeContents, documentEvent, ownEvent } from '../documents/changes'
import { SHORTEST_SYNC } from './sync-settings'

const LOOK_EVERY = 15_000

// One row that makes no sense would end the question for all: texts are compared as texts, and only digits are read.
const asText = (time: RawBuilder<unknown>) =>
  sql`to_char(${time} at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"') collate "C"`
const asSeconds = (text: RawBuilder<unknown>) =>
  sql`case when ${text} ~ '^[0-9]{2,9}$' then greatest((${text})::int, ${SHORTEST_SYNC}) end`
const SYNCED = sql`source->>'lastSyncDate'`
/** As the owner's settings name it: one vendor's two drives share it. */
const USUAL = sql`(select settings->>('common_' || replace(source->>'name', 'SharePoint', 'OneDrive') || 'SyncFrequency')
  from users where users.id = owner_id)`

/** Asks the pages of their owners for documents that were changed since they last went to their drives. */
export async function requestSyncs(db: Database): Promise<void> {
  const wait = sql`coalesce(${asSeconds(sql`source->>'syncFrequency'`)}, ${asSeconds(USUAL)}, ${SHORTEST_SYNC})`
  const { rows } = await sql<{ id: string; owner_id: string }>`
    update documents set source = source || jsonb_build_object('requested', ${asText(sql`now()`)})
    where deleted is null and source->>'syncEnabled' = 'true' and source->>'isSignedOut' is distinct from 'true'
      and ${asText(sql`modified`)} > coalesce(${SYNCED}, '')
      and ${asText(sql`(now() - make_interval(secs => ${wait}))`)}
        > coalesce(greatest(${SYNCED}, source->>'requested'), '')
    returning id, owner_id`.execute(db)
  for (const { id, owner_id } of rows)
    await changeContents(db, { documentId: id, userId: owner_id }, async () => ({
      result: undefined,
      events: [ownEvent(id, owner_id, 'ExternalSyncRequesting')],
    }))
}

export function requestSyncsRegularly(db: Database): () => void {
  const run = () =>
    void requestSyncs(db).catch((failure: Error) => console.error('Asking for syncs failed:', failure.message))
  const timer = setInterval(run, LOOK_EVERY)
  timer.unref()
  return () => clearInterval(timer)
}

/** Of all tabs that could export a document now, one does. */
export const confirmSync = (db: Database, access: Access, uniqueId: string): Promise<void> =>
  changeContents(db, access, async (transaction) => {
    const { documentId, userId } = access
    const document = await transaction
      .selectFrom('documents')
      .select('source')
      .where('id', '=', documentId)
      .executeTakeFirst()
    // Each time that the pages are asked, one answer counts.
    const id = `external-sync-${document?.source?.requested}`
    const won = await transaction
      .insertInto('commands')
      .values({ document_id: documentId, id, user_id: userId, answer: '{}' })
      .onConflict((conflict) => conflict.doNothing())
      .returning('id')
      .executeTakeFirst()
    return { result: undefined, events: won ? [documentEvent(documentId, 'ExternalSyncConfirmed', { uniqueId })] : [] }
  })
