import { sql } from 'kysely'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { newId } from '@/core/values/ids'
import { freePort } from '../database/postgres'
import { upload } from '../testing/documents'
import { startStandInDrive } from '../testing/stand-in-drive'
import { type Caller, createCaller, startTestServer } from '../testing/test-server'
import { requestSyncs } from './sync-requests'

let drive: Awaited<ReturnType<typeof startStandInDrive>>
let server: Awaited<ReturnType<typeof startTestServer>>
let ann: Caller
beforeAll(async () => {
  drive = await startStandInDrive()
  server = await startTestServer(drive.environment)
  ann = await server.register('ann')
})
afterAll(async () => {
  await server.stop()
  await drive.stop()
})

const BASE = '/identity/external-authorization'

/**
 * The return address has to equal the one that the route builds from its settings, or the answer
 * is 400 before the drive is asked.
 */
async function connect(code = 'given') {
  const body = new URLSearchParams({ code, redirecturi: `${server.url}/integrations/dropbox/auth` })
  const headers = { Authorization: `Bearer ${ann.token}` }
  const response = await fetch(`${server.url}${BASE}/code/dropbox`, { method: 'POST', headers, body })
  return { status: response.status, body: await response.json() }
}

it('connects an account, renews its token, and forgets it', async () => {
  expect((await ann('GET', `${BASE}/tokens/dropbox`)).status).toBe(404)
  expect((await ann('GET', `${BASE}/tokens/googledrive`)).status).toBe(404)
  expect((await connect('wrong')).status).toBe(400)
  const { body } = await connect()
  expect(body).toMatchObject({ token: 'token 1', status: 'Active', providerUserId: 'dbid:ann', name: 'Ann' })

  const stored = await sql`select record::text as text from user_items where kind = 'drive account'`.execute(server.db)
  // Neither the access token nor the refresh token may be readable in the stored record.
  expect(JSON.stringify(stored.rows)).not.toMatch(/token 1|refresh"/)

  const list = () => ann('GET', `${BASE}/tokens/dropbox`)
  // Listing hands out a renewed token, hence 'token 2' after the 'token 1' of the sign-in.
  expect((await list()).body).toMatchObject([{ token: 'token 2', status: 'Active' }])
  drive.state.isRevoked = true
  // A revoked account stays in the list without a token, so that the page can offer a new sign-in.
  expect((await list()).body).toMatchObject([{ token: null, status: 'SessionExpired' }])
  drive.state.isRevoked = false
  await connect()
  expect((await ann('DELETE', `${BASE}/tokens/dropbox/dbid:ann/disconnect`)).status).toBe(204)
  // Disconnecting drops the token but keeps the account with its address. Removing deletes it,
  // which is why the second removal finds nothing.
  expect((await list()).body).toMatchObject([{ token: null, status: 'Disconnected', email: 'Ann@Drive.example' }])
  expect((await ann('DELETE', `${BASE}/tokens/dropbox/dbid:ann/remove`)).status).toBe(204)
  expect((await ann('DELETE', `${BASE}/tokens/dropbox/dbid:ann/remove`)).status).toBe(404)
})

it('writes a document back into its drive, unless somebody has changed it there', async () => {
  await connect()
  const place = await upload(ann, 'Plan')
  // It has no revision, so the first export is judged by the times. Later ones are judged by the
  // revision that the first has stored.
  const source = { name: 'Dropbox', id: 'id:plan', sourceUserId: 'dbid:ann', lastSyncDate: new Date().toISOString() }
  const write = async (content: string, query = 'manual=true') => {
    const form = new FormData()
    form.append('file', new Blob([content]), 'plan.pdf')
    // Gives the error message where there is one, and the status otherwise, so one comparison
    // covers both outcomes.
    const { status, body } = await ann('POST', `/api/v1/documents/${place.id}/export?${query}`, form)
    return body?.errors?.[0].errorMessage ?? status
  }
  // A freshly uploaded document has no source yet.
  expect(await write('too early')).toBe('ExternalSyncNotEnabled')
  await server.db
    .updateTable('documents')
    .set({ source: JSON.stringify(source) })
    .where('id', '=', place.id)
    .execute()
  // The source is there now, but syncing isn't switched on and nobody asks for the export by hand.
  expect(await write('not wanted', 'manual=false')).toBe('ExternalSyncNotEnabled')
  expect([await write('mine'), drive.state.file.content]).toEqual([200, 'mine'])
  // This passes only if the write before stored the revision that the drive gave it; otherwise our
  // own change would look like a foreign one.
  expect([await write('mine again'), drive.state.file.content]).toEqual([200, 'mine again'])

  // A new `rev` is what the export notices, as a revision is stored by now.
  drive.state.file = { ...drive.state.file, rev: '99', modified: new Date().toISOString(), content: 'theirs' }
  expect([await write('lost?'), drive.state.file.content]).toEqual(['ExternalFileUpdated', 'theirs'])
  expect([await write('mine wins', 'manual=true&overwrite=true'), drive.state.file.content]).toEqual([200, 'mine wins'])
  drive.state.isReadOnly = true
  expect(await write('refused')).toBe('InsufficientPermission')
  // Switching syncing on tries the drive at once, so a file that may only be read is refused here
  // too. `undefined` means that there was no error.
  const enable = async () =>
    (await ann('PATCH', `/api/v1/documents/${place.id}`, { externalSyncEnabled: true })).body?.errors?.[0].errorMessage
  expect(await enable()).toBe('InsufficientPermission')
  drive.state.isReadOnly = false
  expect(await enable()).toBeUndefined()
})

it('keeps an account whose token can’t be renewed for now, and no removed one', async () => {
  await connect()
  const list = () => ann('GET', `${BASE}/tokens/dropbox`)
  drive.state.isShadowed = true
  // The old token holds for some seconds more.
  const { token } = (await list()).body[0]
  drive.state.isShadowed = false
  // A token is still handed out while the renewal fails, and the account is Active afterwards: a
  // passing failure must not end in SessionExpired.
  expect([token, (await list()).body[0].status]).toEqual([expect.stringMatching(/^token/), 'Active'])
  // The account is removed while its renewal is on the way. Storing the renewed token must not
  // bring it back, hence 404 both times.
  drive.state.meanwhile.renewing = () => ann('DELETE', `${BASE}/tokens/dropbox/dbid:ann/remove`)
  expect((await list()).status).toBe(404)
  expect((await list()).status).toBe(404)
  // The next test switches syncing on without connecting first, so it needs this account.
  await connect()
})

/**
 * So far back that any upload is newer and the usual waits are long over.
 */
const AT = '2020-01-01T00:00:00.000Z'

/** A document that was changed long after its last way to the drive */
async function uploadFrom(source: object) {
  const { id } = await upload(ann, 'Notes')
  // What the test passes comes last and replaces the defaults.
  const full = { name: 'Dropbox', id: 'id:notes', sourceUserId: 'dbid:ann', lastSyncDate: AT, ...source }
  await server.db
    .updateTable('documents')
    .set({ source: JSON.stringify(full) })
    .where('id', '=', id)
    .execute()
  return id
}

async function timesAsked(id: string) {
  // One round covers all documents in the database. The count is of all requests recorded for this
  // document so far, not just those of this round.
  await requestSyncs(server.db)
  const { rows } = await sql`select from events where channel = ${id}
    and payload->>'actionPerformed' = 'ExternalSyncRequesting'`.execute(server.db)
  return rows.length
}

it('asks the owner for a document that was changed since it went to its drive', async () => {
  const id = await uploadFrom({})
  expect(await timesAsked(id)).toBe(0)
  const change = { externalSyncEnabled: true, externalSyncFrequency: 60 }
  expect((await ann('PATCH', `/api/v1/documents/${id}`, change)).status).toBe(204)
  // The second round adds nothing, because the first has just noted its time in `requested` and 60
  // seconds haven't passed.
  expect([await timesAsked(id), await timesAsked(id)]).toEqual([1, 1])
  // One is below the shortest wait, one isn't whole and one isn't a number.
  for (const externalSyncFrequency of [30, 60.5, 'often'])
    expect((await ann('PATCH', `/api/v1/documents/${id}`, { externalSyncFrequency })).status).toBe(400)
})

it('writes over nothing that is saved there meanwhile, and brings the newest of several devices', async () => {
  await connect()
  const id = await uploadFrom({ id: 'id:plan', lastSyncDate: new Date().toISOString() })
  const write = async (content: string, query = '') => {
    const form = new FormData()
    form.append('file', new Blob([content]), 'plan.pdf')
    const { status, body } = await ann('POST', `/api/v1/documents/${id}/export?manual=true${query}`, form)
    return body?.errors?.[0].errorMessage ?? status
  }
  const { state } = drive
  // The file changes after the export has looked at its version. `modified` stays as it was, so
  // the comparison of times can't notice; the drive itself refuses, because the write names the
  // older revision.
  state.meanwhile.looking = () => {
    state.file = { ...state.file, rev: '500', content: 'theirs' }
  }
  expect([await write('lost?'), state.file.content]).toEqual(['ExternalFileUpdated', 'theirs'])
  // Overwriting stores the new revision, from which the following exports go on.
  await write('mine', '&overwrite=true')
  const began = Date.now()
  // The three take turns. One whose contents are older than what is stored by then also answers
  // 200, without writing.
  expect(await Promise.all([write('first'), write('second'), write('third')])).toEqual([200, 200, 200])
  // Which of the three comes last isn't fixed, so the result is read and not assumed.
  const newest = state.file.content
  // Its contents were taken before that.
  expect([await write('late', '&age=60000'), state.file.content]).toEqual([200, newest])
  const { source } = (await ann('GET', `/api/v1/documents/${id}`)).body.document
  // The late export was dated a minute back; had it been stored, the date would lie before
  // `began`.
  expect(Date.parse(source.lastSyncDate)).toBeGreaterThanOrEqual(began)
})

it('has two devices write one after the other, also through two processes', async () => {
  await connect()
  const id = await uploadFrom({ id: 'id:plan', lastSyncDate: new Date().toISOString() })
  const port = await freePort()
  // With a memory of its own
  vi.resetModules()
  // Imported after the reset, the server gets modules of its own and so a queue of its own. Only
  // the lock in the database can keep the two servers apart.
  const { startServer } = await import('../server')
  const second = await startServer({ ...server.settings, port }, server.databaseUrl)
  const write = async (content: string, url: string) => {
    const form = new FormData()
    form.append('file', new Blob([content]), 'plan.pdf')
    const path = `/api/v1/documents/${id}/export?manual=true`
    const { status, body } = await createCaller(url, ann.token)('POST', path, form)
    return body?.errors?.[0].errorMessage ?? status
  }
  let other: Promise<unknown> | undefined
  // Ends the loop below if the second export gets through without waiting, so that a missing lock
  // fails the test and doesn't hang it.
  let isDone = false
  // Runs while the first export looks at the version and holds the lock. It returns once the
  // second is seen waiting for that lock.
  drive.state.meanwhile.looking = async () => {
    other = write('second', `http://localhost:${port}`).finally(() => {
      isDone = true
    })
    const isWaiting = async () =>
      (await sql`select from pg_locks where locktype = 'advisory' and not granted`.execute(server.db)).rows.length > 0
    while (!isDone && !(await isWaiting()));
  }
  // The elements are evaluated in order, so `other` is set by the time it is awaited.
  expect([await write('first', server.url), await other]).toEqual([200, 200])
  // The second reads the source after the first has stored its revision, so it is neither refused
  // nor skipped as older.
  expect(drive.state.file.content).toBe('second')
  await second.stop()
})

it('asks nobody for a document whose drive wants a new sign-in, until somebody has signed in', async () => {
  const id = await uploadFrom({ syncEnabled: true })
  const form = new FormData()
  form.append('file', new Blob(['mine']), 'notes.pdf')
  drive.state.isRevoked = true
  // Syncing is on, so the export needs no `manual`. Its refusal marks the document as signed out,
  // which is why nobody is asked.
  const { body } = await ann('POST', `/api/v1/documents/${id}/export`, form)
  drive.state.isRevoked = false
  expect([body.errors[0].errorMessage, await timesAsked(id)]).toEqual(['NoValidAccessToken', 0])
  // Connecting clears the mark, as the document names the same `sourceUserId`.
  await connect()
  expect(await timesAsked(id)).toBe(1)
})

it('lets settings that make no sense harm their own document alone', async () => {
  const senseless = { syncFrequency: 'often', lastSyncDate: 'yesterday', requested: 'never', syncEnabled: true }
  await uploadFrom(senseless)
  // One update covers all rows, so a cast that fails on the senseless one would leave this one
  // unasked as well.
  expect(await timesAsked(await uploadFrom({ syncEnabled: true }))).toBe(1)
  const { document } = await upload(ann)
  const source = { name: 'Dropbox', syncFrequency: 'often' }
  // Through the API the same frequency is refused; the row above got its values straight into the
  // table.
  const { status } = await ann('POST', '/api/v2/documents', { ...document, id: newId(), source })
  expect(status).toBe(400)
})

it('waits as long as the owner wants for this drive, where the document says nothing itself', async () => {
  // Ten minutes are 600 seconds: too short for the owner's 3600, enough for the document's own
  // 120, which goes first, and enough for the owner's 300 later.
  const lastSyncDate = new Date(Date.now() - 10 * 60_000).toISOString()
  const source = { syncEnabled: true, lastSyncDate }
  const save = (seconds: number) =>
    ann('POST', '/api/v1/users/me/settings', { settings: { common_DropboxSyncFrequency: seconds } })
  await save(3600)
  const id = await uploadFrom(source)
  expect([await timesAsked(id), await timesAsked(await uploadFrom({ ...source, syncFrequency: 120 }))]).toEqual([0, 1])
  await save(300)
  expect(await timesAsked(id)).toBe(1)
})
