import { openAsBlob } from 'node:fs'
import type { Readable } from 'node:stream'
import { type RawBuilder, sql } from 'kysely'
import { type DriveId, isDriveId } from '@/core/platform/drive-addresses'
import type { Queries } from '../database/database'
import { toJson } from '../database/json'
import { changeContents, ownEvent } from '../documents/changes'
import { type AccountCall, type DocumentCall, forDocument, forNamed, type Routes } from '../http/call'
import { invalid, notFound } from '../http/failures'
import { MAX_FILE, receiveUpload } from '../http/uploads'
import { driveAccounts, driveOfSource } from './drive-accounts'
import { answerRefusals, type Drive, DriveFailure, openDrive } from './vendors'

const AUTHORIZATION = '/identity/external-authorization'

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

/** Somebody has changed it in the drive since it was last the same here and there. */
async function refuseWhenChanged(drive: Drive, token: string, source: Source): Promise<void> {
  const { revision, modified } = await drive.readVersion(token, source)
  const isSame = source.revision
    ? source.revision === revision
    : Date.parse(modified) <= Date.parse(source.lastSyncDate ?? '')
  if (!isSame) throw new DriveFailure('ExternalFileUpdated')
}

const setSignedOut = (db: Queries, which: RawBuilder<unknown>, isSignedOut: boolean) =>
  sql`update documents set source = source || ${toJson({ isSignedOut })}::jsonb where source is not null and ${which}`.execute(
    db,
  )

async function writeToDrive(call: DocumentCall, file: Readable): Promise<void> {
  const { db, settings, query, files } = call
  const { documentId, userId } = call.access
  const { source } = await db
    .selectFrom('documents')
    .select('source')
    .where('id', '=', documentId)
    .executeTakeFirstOrThrow()
  const known = source as unknown as Source | null
  const driveId = driveOfSource(known?.name)
  const drive = driveId && openDrive(settings, driveId)
  const isManual = query.get('manual') === 'true'
  if (!known || !driveId || !drive || !(known.syncEnabled || isManual)) throw new DriveFailure('ExternalSyncNotEnabled')

  const { path } = await files.receive(file, MAX_FILE)
  try {
    const token = await driveAccounts(db, settings, userId, driveId).tokenFor(drive, known.sourceUserId ?? '')
    if (query.get('overwrite') !== 'true') await refuseWhenChanged(drive, token, known)
    const { revision } = await drive.write(token, known, await openAsBlob(path))
    await changeContents(db, call.access, async (transaction) => {
      const row = await transaction
        .selectFrom('documents')
        .select('source')
        .where('id', '=', documentId)
        .executeTakeFirst()
      // Its settings may have been changed meanwhile, or the link cut.
      if (!row?.source) return { result: undefined, events: [] }
      const lastSyncDate = new Date().toISOString()
      const synced = toJson({ ...row.source, revision, lastSyncDate, isSignedOut: undefined })
      await transaction.updateTable('documents').set({ source: synced }).where('id', '=', documentId).execute()
      return { result: undefined, events: [ownEvent(documentId, userId, 'ExternalSyncCompleted')] }
    })
  } catch (failure) {
    if (failure instanceof DriveFailure && failure.refusal === 'NoValidAccessToken')
      await setSignedOut(db, sql`id = ${documentId}`, true)
    throw failure
  } finally {
    await files.discard(path)
  }
}

export const driveRoutes: Routes = {
  [`POST ${AUTHORIZATION}/code/:integration`]: forNamed(async (call) => {
    const { id, drive, accounts } = driveOf(call)
    const form = new URLSearchParams(await call.request.text())
    const redirectUri = `${call.settings.publicUrl}/integrations/${id}/auth`
    if (form.get('redirecturi') !== redirectUri) throw invalid('This is no return address of ours.')
    const account = await answerRefusals(accounts.connect(drive, form.get('code') ?? '', redirectUri))
    const { providerUserId } = account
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
    return Response.json(found, { headers: { 'Cache-Control': 'no-store' } })
  }),
  [`DELETE ${AUTHORIZATION}/tokens/:integration/:accountId/disconnect`]: forNamed(async (call) => {
    if (!(await driveOf(call).accounts.disconnect(call.params.accountId ?? ''))) throw notFound()
  }),
  [`DELETE ${AUTHORIZATION}/tokens/:integration/:accountId/remove`]: forNamed(async (call) => {
    if (!(await driveOf(call).accounts.remove(call.params.accountId ?? ''))) throw notFound()
  }),
  'POST /api/v1/documents/:documentId/export': forDocument('Owner', (call) =>
    answerRefusals(receiveUpload(call, (file) => writeToDrive(call, file))),
  ),
}
