import { type RawBuilder, sql } from 'kysely'
import { type Check, hasFields, isFlag, isText } from '@/core/values/checks'
import { omitByValue } from '@/core/values/records'
import type { Database } from '../database/database'
import { ownEvent } from '../documents/changes'
import { recordDocumentEvents } from '../documents/events'
import type { DocumentCall } from '../http/call'
import { invalid } from '../http/failures'
import { maybe } from '../http/field-checks'
import { driveAccounts, driveOfSource } from './drive-accounts'
import { answerRefusals, openDrive } from './vendors'

const SHORTEST_SYNC = 60
const LOOK_EVERY = 15_000

/** How a document goes back to its drive, as the page sends it */
export interface SyncChange {
  readonly externalSyncEnabled?: boolean
  /** In seconds */
  readonly externalSyncFrequency?: number | string
  readonly sourceUserId?: string
  readonly sourceUserEmail?: string
}

const isFrequency: Check = (value) =>
  Number.isInteger(Number(value)) && Number(value) >= SHORTEST_SYNC && Number(value) < 2 ** 31

export const isSyncChange = hasFields({
  externalSyncEnabled: maybe(isFlag),
  externalSyncFrequency: maybe(isFrequency),
  sourceUserId: maybe(isText),
  sourceUserEmail: maybe(isText),
})

/** Where the file of a new document lies */
export const isSource = hasFields({
  name: isText,
  syncEnabled: maybe(isFlag),
  syncFrequency: maybe(isFrequency),
  lastSyncDate: maybe((value) => isText(value) && !Number.isNaN(Date.parse(String(value)))),
})

/** The source with the changes. Whoever switches syncing on hears at once what would keep it from working. */
export async function changeSync(call: DocumentCall, change: SyncChange): Promise<object> {
  const { db, settings, access } = call
  const { source } = await db
    .selectFrom('documents')
    .select('source')
    .where('id', '=', access.documentId)
    .executeTakeFirstOrThrow()
  const id = driveOfSource(source?.name)
  const drive = id && openDrive(settings, id)
  if (!source || !id || !drive) throw invalid('ExternalSyncNotEnabled', { errorCode: 'ExternalSyncNotEnabled' })
  const { externalSyncEnabled, externalSyncFrequency, sourceUserId, sourceUserEmail } = change
  const syncFrequency = externalSyncFrequency === undefined ? undefined : Number(externalSyncFrequency)
  const fields = omitByValue(
    { syncEnabled: externalSyncEnabled, syncFrequency, sourceUserId, sourceUserEmail },
    undefined,
  )
  // Switched on, it is tried again.
  const changed = { ...source, ...fields, ...(externalSyncEnabled && { isSignedOut: false }) }
  if (externalSyncEnabled) {
    const accounts = driveAccounts(db, settings, access.userId, id)
    await answerRefusals(
      accounts
        .tokenFor(drive, String(changed.sourceUserId))
        .then((token) => drive.requireWritable(token, changed as unknown as Parameters<typeof drive.readVersion>[1])),
    )
  }
  return changed
}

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
    await db
      .transaction()
      .execute((transaction) =>
        recordDocumentEvents(transaction, id, [ownEvent(id, owner_id, 'ExternalSyncRequesting')]),
      )
}

export function requestSyncsRegularly(db: Database): () => void {
  const run = () =>
    void requestSyncs(db).catch((failure: Error) => console.error('Asking for syncs failed:', failure.message))
  const timer = setInterval(run, LOOK_EVERY)
  timer.unref()
  return () => clearInterval(timer)
}
