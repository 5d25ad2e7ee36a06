/*
 * Serves the routes that connect a user's account at an outside drive, list, disconnect and remove
 * such accounts, and write an exported document back over its file in the drive. An export is
 * first received into a local file and then waits its turn for its document; after that the source
 * is read, a token fetched, the version checked and the content sent. What the drive answers goes
 * into the document's `source` column, against which the next export is compared. Refusals of the
 * drive travel upwards as DriveFailure and become HTTP answers in the outermost call.
 */
import { openAsBlob } from 'node:fs'
import type { Readable } from 'node:stream'
import { type RawBuilder, sql } from 'kysely'
import { type DriveId, isDriveId } from '@/core/platform/drive-addresses'
import type { Database, Queries } from '../database/database'
import { toJson } from '../database/json'
import { changeContents, ownEvent } from '../documents/changes'
import { createFairQueue } from '../files/fair-queue'
import { type AccountCall, type DocumentCall, forDocument, forNamed, type Routes } from '../http/call'
import { invalid, notFound } from '../http/failures'
import { MAX_FILE, receiveUpload } from '../http/uploads'
import { driveAccounts, driveOfSource } from './drive-accounts'
import { answerRefusals, type Drive, DriveFailure, type DriveVersion, openDrive } from './vendors'

const AUTHORIZATION = '/identity/external-authorization'

/**
 * An unknown name and a drive that isn't set up end in the same 404. The accounts are opened with
 * the caller's own id.
 */
function driveOf({ settings, params, db, caller }: AccountCall) {
  const { integration } = params
  const drive = isDriveId(integration) ? openDrive(settings, integration) : undefined
  if (!drive) throw notFound()
  const id = integration as DriveId
  return { id, drive, accounts: driveAccounts(db, settings, caller.id, id) }
}

/** What a document remembers of its file in a drive */
interface Source {
  readonly name: string
  readonly id: string
  readonly driveId?: string
  readonly sourceUserId?: string
  readonly syncEnabled?: boolean
  readonly lastSyncDate?: string
  /** Of the file that was written last */
  readonly revision?: string
  /** Nobody is asked for the document until its user has signed in to the drive again. */
  readonly isSignedOut?: boolean
}

/** The version that may be replaced. It is refused if somebody has changed it in the drive since it was last the same. */
async function requireUnchanged(drive: Drive, token: string, source: Source): Promise<DriveVersion> {
  const version = await drive.readVersion(token, source)
  // Without a stored revision the times decide: a file modified at 10:00 passes against a
  // lastSyncDate of 10:05 and fails against one of 09:55. A missing or unreadable date becomes
  // NaN, which compares as false, so the file counts as changed.
  const isSame = source.revision
    ? source.revision === version.revision
    : Date.parse(version.modified) <= Date.parse(source.lastSyncDate ?? '')
  if (!isSame) throw new DriveFailure('ExternalFileUpdated')
  return version
}

/**
 * The merge with `||` replaces the one key and leaves the rest of the source as it is. `which`
 * picks the rows: one document by its id, or an owner's documents that share a drive account.
 */
const setSignedOut = (db: Queries, which: RawBuilder<unknown>, isSignedOut: boolean) =>
  sql`update documents set source = source || ${toJson({ isSignedOut })}::jsonb where source is not null and ${which}`.execute(
    db,
  )

/** Each keeps a connection to the database while the file is on its way. */
const inTurn = createFairQueue({ most: 4, share: 1 })

/** Two devices of one person may bring the same document: each must know what the other has written, on any process. */
const writeAlone = (db: Database, documentId: string, write: () => Promise<void>) =>
  inTurn(documentId, () =>
    db.transaction().execute(async (transaction) => {
      // The lock lives in the database, so it also holds between processes, and it ends with the
      // transaction whether `write` succeeds or throws. `write` gets no handle on this
      // transaction, which serves the lock alone.
      await sql`select pg_advisory_xact_lock(hashtextextended(${`drive ${documentId}`}, 0))`.execute(transaction)
      await write()
    }),
  )

const readSource = async (db: Queries, documentId: string) => {
  const row = await db.selectFrom('documents').select('source').where('id', '=', documentId).executeTakeFirst()
  return (row?.source ?? null) as Source | null
}

/** When the contents were taken, by our clock: what was drawn since isn't in the drive yet. */
function takenAt({ query }: DocumentCall, began: number): Date {
  // With age=60000, an export that began at 12:01:00 counts as taken at 12:00:00. A missing,
  // unreadable or negative age counts as 0, so the result is never later than `began`.
  return new Date(began - Math.max(Number(query.get('age')) || 0, 0))
}

async function writeToDrive(call: DocumentCall, path: string, taken: Date): Promise<void> {
  const { db, settings, query } = call
  const { documentId, userId } = call.access
  // This has to be read inside the lock. Read before the wait, it would lack the revision that the
  // device before has just stored, and that device's own write would look like somebody else's
  // change.
  const known = await readSource(db, documentId)
  const driveId = driveOfSource(known?.name)
  const drive = driveId && openDrive(settings, driveId)
  const isManual = query.get('manual') === 'true'
  if (!known || !driveId || !drive || !(known.syncEnabled || isManual)) throw new DriveFailure('ExternalSyncNotEnabled')
  // Overwriting skips both guards, the one against a newer export and the one against a change in
  // the drive. An export that is older than the stored date ends quietly, as a success.
  const isOverwrite = query.get('overwrite') === 'true'
  // Another device was quicker, and has brought something newer.
  if (!isOverwrite && known.revision && Date.parse(known.lastSyncDate ?? '') > taken.getTime()) return

  const token = await driveAccounts(db, settings, userId, driveId).tokenFor(drive, known.sourceUserId ?? '')
  const over = isOverwrite ? undefined : await requireUnchanged(drive, token, known)
  // The blob reads from the file on disk while it is sent, so the file must stay until this has
  // ended. exportToDrive discards it only afterwards.
  const { revision } = await drive.write(token, known, await openAsBlob(path), over)
  await changeContents(db, call.access, async (transaction) => {
    const source = await readSource(transaction, documentId)
    // Its settings may have been changed meanwhile, or the link cut.
    if (!source) return { result: undefined, events: [] }
    // The date is that of the taking, not of the finish: requestSyncs compares it with `modified`,
    // and a change made during a long upload would otherwise be missed.
    const synced = toJson({ ...source, revision, lastSyncDate: taken.toISOString(), isSignedOut: undefined })
    await transaction.updateTable('documents').set({ source: synced }).where('id', '=', documentId).execute()
    return { result: undefined, events: [ownEvent(documentId, userId, 'ExternalSyncCompleted')] }
  })
}

async function exportToDrive(call: DocumentCall, file: Readable, began: number): Promise<{ lastSyncDate?: string }> {
  const { db, files, access } = call
  // The file is received before the turn is taken, so a slow upload doesn't hold up other exports.
  const { path } = await files.receive(file, MAX_FILE)
  try {
    await writeAlone(db, access.documentId, () => writeToDrive(call, path, takenAt(call, began)))
  } catch (failure) {
    // While the mark stands, requestSyncs passes over the document. The failure is still thrown
    // on, so that the page hears of it.
    if (failure instanceof DriveFailure && failure.refusal === 'NoValidAccessToken')
      await setSignedOut(db, sql`id = ${access.documentId}`, true)
    throw failure
  } finally {
    await files.discard(path)
  }
  // Read again, since writeToDrive may have returned without writing; the date is then that of the
  // newer export.
  const { lastSyncDate } = (await readSource(db, access.documentId)) ?? {}
  return { ...(lastSyncDate && { lastSyncDate }) }
}

export const driveRoutes: Routes = {
  [`POST ${AUTHORIZATION}/code/:integration`]: forNamed(async (call) => {
    const { id, drive, accounts } = driveOf(call)
    const form = new URLSearchParams(await call.request.text())
    const redirectUri = `${call.settings.publicUrl}/integrations/${id}/auth`
    // The same address goes on to `connect`, because an OAuth code is exchanged under the address
    // it was issued for.
    if (form.get('redirecturi') !== redirectUri) throw invalid('This is no return address of ours.')
    const account = await answerRefusals(accounts.connect(drive, form.get('code') ?? '', redirectUri))
    const { providerUserId } = account
    // Reached only once the account is connected. It frees all of the caller's documents that go
    // through this drive account, not just one.
    await setSignedOut(
      call.db,
      sql`owner_id = ${call.caller.id} and source->>'sourceUserId' = ${providerUserId}`,
      false,
    )
    return account
  }),
  [`GET ${AUTHORIZATION}/tokens/:integration`]: forNamed(async (call) => {
    const { drive, accounts } = driveOf(call)
    const found = await accounts.list(drive)
    if (found.length === 0) throw notFound()
    // The list carries access tokens, so no cache may keep it.
    return Response.json(found, { headers: { 'Cache-Control': 'no-store' } })
  }),
  [`DELETE ${AUTHORIZATION}/tokens/:integration/:accountId/disconnect`]: forNamed(async (call) => {
    if (!(await driveOf(call).accounts.disconnect(call.params.accountId ?? ''))) throw notFound()
  }),
  [`DELETE ${AUTHORIZATION}/tokens/:integration/:accountId/remove`]: forNamed(async (call) => {
    if (!(await driveOf(call).accounts.remove(call.params.accountId ?? ''))) throw notFound()
  }),
  'POST /api/v1/documents/:documentId/export': forDocument('Owner', (call) => {
    // Noted before the upload is received; otherwise the time spent on the way would make the
    // contents look newer than they are.
    const began = Date.now()
    return answerRefusals(receiveUpload(call, (file) => exportToDrive(call, file, began)))
  }),
}
