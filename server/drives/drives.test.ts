import { sql } from 'kysely'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { upload } from '../testing/documents'
import { startStandInDrive } from '../testing/stand-in-drive'
import { type Caller, startTestServer } from '../testing/test-server'
import { requestSyncs } from './sync-settings'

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
  expect(JSON.stringify(stored.rows)).not.toMatch(/token 1|refresh"/)

  const list = () => ann('GET', `${BASE}/tokens/dropbox`)
  expect((await list()).body).toMatchObject([{ token: 'token 2', status: 'Active' }])
  drive.state.isRevoked = true
  expect((await list()).body).toMatchObject([{ token: null, status: 'SessionExpired' }])
  drive.state.isRevoked = false
  await connect()
  expect((await ann('DELETE', `${BASE}/tokens/dropbox/dbid:ann/disconnect`)).status).toBe(204)
  expect((await list()).body).toMatchObject([{ token: null, status: 'Disconnected', email: 'Ann@Drive.example' }])
  expect((await ann('DELETE', `${BASE}/tokens/dropbox/dbid:ann/remove`)).status).toBe(204)
  expect((await ann('DELETE', `${BASE}/tokens/dropbox/dbid:ann/remove`)).status).toBe(404)
})

it('writes a document back into its drive, unless somebody has changed it there', async () => {
  await connect()
  const place = await upload(ann, 'Plan')
  const source = { name: 'Dropbox', id: 'id:plan', sourceUserId: 'dbid:ann', lastSyncDate: new Date().toISOString() }
  const write = async (content: string, query = 'manual=true') => {
    const form = new FormData()
    form.append('file', new Blob([content]), 'plan.pdf')
    const { status, body } = await ann('POST', `/api/v1/documents/${place.id}/export?${query}`, form)
    return body?.errors?.[0].errorMessage ?? status
  }
  expect(await write('too early')).toBe('ExternalSyncNotEnabled')
  await server.db
    .updateTable('documents')
    .set({ source: JSON.stringify(source) })
    .where('id', '=', place.id)
    .execute()
  expect(await write('not wanted', 'manual=false')).toBe('ExternalSyncNotEnabled')
  expect([await write('mine'), drive.state.file.content]).toEqual([204, 'mine'])
  expect([await write('mine again'), drive.state.file.content]).toEqual([204, 'mine again'])

  drive.state.file = { rev: '99', modified: new Date().toISOString(), content: 'theirs' }
  expect([await write('lost?'), drive.state.file.content]).toEqual(['ExternalFileUpdated', 'theirs'])
  expect([await write('mine wins', 'manual=true&overwrite=true'), drive.state.file.content]).toEqual([204, 'mine wins'])
  drive.state.isReadOnly = true
  expect(await write('refused')).toBe('InsufficientPermission')
})

it('asks the owner for a document that was changed since it went to its drive', async () => {
  const place = await upload(ann, 'Notes')
  const source = { name: 'Dropbox', id: 'id:notes', sourceUserId: 'dbid:ann', lastSyncDate: new Date(0).toISOString() }
  await server.db
    .updateTable('documents')
    .set({ source: JSON.stringify(source) })
    .where('id', '=', place.id)
    .execute()
  const asked = async () => {
    await requestSyncs(server.db)
    const { rows } = await sql`select from events where channel = ${place.id}
      and payload->>'actionPerformed' = 'ExternalSyncRequesting'`.execute(server.db)
    return rows.length
  }
  expect(await asked()).toBe(0)
  const change = { externalSyncEnabled: true, externalSyncFrequency: 60 }
  expect((await ann('PATCH', `/api/v1/documents/${place.id}`, change)).status).toBe(204)
  expect([await asked(), await asked()]).toEqual([1, 1])
  expect((await ann('PATCH', `/api/v1/documents/${place.id}`, { externalSyncFrequency: 30 })).status).toBe(400)
})
