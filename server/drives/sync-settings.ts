/*
 * Checks the settings by which a document goes back to its drive, and works out what a change
 * makes of them. The checks judge what a page sends and what a new document brings along.
 * changeSync turns a change into the fields to merge into the document's `source`; it stores
 * nothing itself, and asks the drive first when syncing is switched on.
 */
import { type Check, hasFields, isFlag, isText } from '@/core/values/checks'
import { omitByValue } from '@/core/values/records'
import type { DocumentCall } from '../http/call'
import { invalid } from '../http/failures'
import { maybe } from '../http/field-checks'
import { driveAccounts, driveOfSource } from './drive-accounts'
import { answerRefusals, openDrive } from './vendors'

/** In seconds */
export const SHORTEST_SYNC = 60

/** How a document goes back to its drive, as the page sends it */
export interface SyncChange {
  readonly externalSyncEnabled?: boolean
  /** In seconds */
  readonly externalSyncFrequency?: number | string
  readonly sourceUserId?: string
  readonly sourceUserEmail?: string
}

/**
 * Text is allowed as well as numbers: '120' passes, while 59, 60.5 and 2147483648 don't.
 */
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

/** What changes of the source. Whoever switches syncing on hears at once what would keep it from working. */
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
  // Fields that weren't sent are left out, so that merging keeps their old values; a `false` stays
  // and switches syncing off.
  const fields = omitByValue(
    { syncEnabled: externalSyncEnabled, syncFrequency, sourceUserId, sourceUserEmail },
    undefined,
  )
  // Switched on, it is tried again.
  const changes = { ...fields, ...(externalSyncEnabled && { isSignedOut: false }) }
  if (externalSyncEnabled) {
    // The drive is tried with the source as it will be, so an account that is named in the same
    // change is the one whose token is used.
    const changed = { ...source, ...changes } as Record<string, unknown>
    const accounts = driveAccounts(db, settings, access.userId, id)
    await answerRefusals(
      accounts
        .tokenFor(drive, String(changed.sourceUserId))
        .then((token) => drive.requireWritable(token, changed as unknown as Parameters<typeof drive.readVersion>[1])),
    )
  }
  return changes
}
