import { once } from 'node:events'
import { request } from 'node:http'
import { sql } from 'kysely'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { newId } from '@/core/values/ids'
import { sweep } from '../database/sweeping'
import type { PagePictures } from '../files/page-pictures'
import type { FileStore } from '../files/store'
import { hashSecret } from '../identity/secrets'
import { share, upload } from '../testing/documents'
import { type Caller, startTestServer } from '../testing/test-server'

let server: Awaited<ReturnType<typeof startTestServer>>
let ann: Caller
let ben: Caller
let benId: string
beforeAll(async () => {
  server = await startTestServer()
  ann = await server.register('ann')
  ben = await server.register('ben')
  benId = (await ben('GET', '/identity/userinfo')).body.sub
})
afterAll(() => server.stop())

async function invite(by: Caller, documentId: string, invitee: string, inviteeRole: string): Promise<string> {
  await by('POST', `/api/v1/documents/${documentId}/invites`, { invitee, inviteeRole })
  const [mail] = await server.db.selectFrom('mails').selectAll().orderBy('id', 'desc').execute()
  return /invites\/([\w-]+)\/accept/.exec(mail?.text ?? '')?.[1] ?? ''
}
const accept = (token: string) => ben('POST', `/api/v1/documents/consumeinvitation/${token}`)

describe('whoever came by an invitation as an admin', () => {
  const cases = [
    { decided: 'removed', by: 'the same invitation', status: 404, role: undefined },
    { decided: 'removed', by: 'one that they wrote themselves', status: 404, role: undefined },
    { decided: 'removed', by: 'an earlier one to another address', status: 404, role: undefined },
    { decided: 'Reader', by: 'the same invitation', status: 200, role: 'Reader' },
    { decided: 'Reader', by: 'one that they wrote themselves', status: 404, role: 'Reader' },
    { decided: 'Reader', by: 'an earlier one to another address', status: 200, role: 'Reader' },
  ]
  it.each(cases)('and is $decided now, gets no more by $by', async ({ decided, by, status, role }) => {
    const { id } = await upload(ann)
    const first = await invite(ann, id, 'ben@test.example', 'Admin')
    await accept(first)
    const tokens: Record<string, string> = {
      'the same invitation': first,
      'one that they wrote themselves': await invite(ben, id, 'ben@elsewhere.example', 'Admin'),
      'an earlier one to another address': await invite(ann, id, 'ben@elsewhere.example', 'Admin'),
    }
    const address = `/api/v1/documents/${id}/users/${benId}`
    await (decided === 'removed' ? ann('DELETE', address) : ann('POST', address, { role: decided }))
    const roleNow = async () => (await ben('GET', `/api/v1/documents/${id}`)).body.document?.role
    expect([(await accept(tokens[by] ?? '')).status, await roleNow()]).toEqual([status, role])
    await accept(await invite(ann, id, 'ben@elsewhere.example', 'Admin'))
    expect(await roleNow()).toBe('Admin')
  })
})

it('tells whoever came by it the e-mail addresses of others, which a link alone doesn’t', async () => {
  const { id } = await upload(ann)
  await ben('GET', `/api/v1/documents/links/${await share(ann, id, 'Reader')}`)
  const readAddresses = async () => {
    const { users } = (await ben('GET', `/api/v1/documents/${id}`)).body.document
    return users.map(({ email }: { email?: string }) => email).sort()
  }
  expect(await readAddresses()).toEqual(['ben@test.example', undefined])
  await accept(await invite(ann, id, 'ben@test.example', 'Collaborator'))
  expect(await readAddresses()).toEqual(['ann@test.example', 'ben@test.example'])
})

it('is asked for, and sent, by addresses that are somebody’s', async () => {
  const { id } = await upload(ann)
  const ask = async () => (await ben('POST', `/api/v1/documents/access/${id}`)).status
  expect(await ask()).toBe(400)
  // The mail of the first day may be long gone.
  const mail = await server.db.selectFrom('mails').selectAll().orderBy('id', 'desc').executeTakeFirstOrThrow()
  expect(mail.recipient).toBe('ben@test.example')
  await fetch(/http\S+\/identity\/confirm\/\S+/.exec(mail.text)?.[0] ?? '', { method: 'POST' })
  expect(await ask()).toBe(204)
  await server.db.updateTable('users').set({ email_confirmed: false }).where('id', '=', benId).execute()
  const two = { invitee: '"ann@test.example"<eve@test.example>', inviteeRole: 'Reader' }
  expect((await ann('POST', `/api/v1/documents/${id}/invites`, two)).status).toBe(400)
})

it('leads whoever has used it to the document again, also from a device where they have to sign in first', async () => {
  const { id } = await upload(ann)
  const token = await invite(ann, id, 'ben@test.example', 'Reader')
  // Whoever wrote it may have looked where it leads.
  await ann('POST', `/api/v1/documents/consumeinvitation/${token}`)
  await accept(token)
  const details = await fetch(`${server.url}/api/v1/documents/invitationdetails/${token}`)
  expect([details.status, (await accept(token)).body.documentId]).toEqual([200, id])
  expect((await ann('POST', `/api/v1/documents/consumeinvitation/${token}`)).status).toBe(404)
})

it('leads whoever has used it there for as long as they have the document, and gives them no more than they have', async () => {
  const { id } = await upload(ann)
  const cleo = await server.register('cleo')
  await cleo('POST', `/api/v1/documents/consumeinvitation/${await invite(ann, id, 'cleo@test.example', 'Admin')}`)
  // To another address, so nothing that is decided about Ben changes it.
  const used = await invite(cleo, id, 'ben@elsewhere.example', 'Admin')
  await accept(used)
  const unused = await invite(ann, id, 'ben@elsewhere.example', 'Admin')
  const cleoId = (await cleo('GET', '/identity/userinfo')).body.sub
  await ann('DELETE', `/api/v1/documents/${id}/users/${cleoId}`)
  await cleo('DELETE', '/api/v1/users/me')
  await ann('POST', `/api/v1/documents/${id}/users/${benId}`, { role: 'Reader' })
  const later = async () => {
    await sql`update tickets set expires = expires - interval '31 days'`.execute(server.db)
    const files = { async *list() {}, sweep: async () => {} }
    await sweep(server.db, files as Partial<FileStore> as FileStore, files as Partial<PagePictures> as PagePictures)
  }
  await later()
  // The mail may be anywhere by now.
  expect((await server.guest('GET', `/api/v1/documents/invitationdetails/${used}`)).status).toBe(403)
  const { thumbnail } = (await ben('GET', `/api/v1/documents/invitationdetails/${used}`)).body.result
  expect((await fetch(thumbnail)).status).toBe(200)
  const roleNow = async () => (await ben('GET', `/api/v1/documents/${id}`)).body.document?.role
  expect([(await accept(unused)).status, (await accept(used)).body.documentId, await roleNow()]).toEqual([
    404,
    id,
    'Reader',
  ])
  await ann('DELETE', `/api/v1/documents/${id}/users/${benId}`)
  expect((await accept(used)).status).toBe(404)
})

it.each([
  ['POST', 'links/Admin', { allowAnonymous: true }],
  ['POST', 'invites', { invitee: 'ben@elsewhere.example', inviteeRole: 'Admin' }],
  ['POST', 'pages', { commands: [] }],
])('lets nobody act as the admin who they were when they began to send: %s %s', async (method, path, body) => {
  const { id } = await upload(ann)
  await accept(await invite(ann, id, 'ben@test.example', 'Admin'))
  const text = JSON.stringify(body)
  const headers = { Authorization: `Bearer ${ben.token}`, 'Content-Length': text.length }
  const sending = request(`${server.url}/api/v1/documents/${id}/${path}`, { method, headers })
  sending.write(text.slice(0, 2))
  // By then, it was asked what they may.
  for (let i = 0; i < 5; i++) await ben('GET', `/api/v1/documents/${id}`)
  await ann('POST', `/api/v1/documents/${id}/users/${benId}`, { role: 'Reader' })
  const answer = once(sending, 'response')
  sending.end(text.slice(2))
  expect((await answer)[0].statusCode).toBe(403)
})

it('sends one mail for an invitation that is sent again', async () => {
  const { id } = await upload(ann)
  const body = { invitee: 'dora@test.example', inviteeRole: 'Reader', id: newId() }
  const send = () => ann('POST', `/api/v1/documents/${id}/invites`, body)
  expect([(await send()).status, (await send()).status]).toEqual([204, 204])
  const mails = await server.db.selectFrom('mails').select('id').where('recipient', '=', body.invitee).execute()
  expect(mails).toHaveLength(1)
})

it.each(['approve', 'reject'])('tells whoever asked for access, once: %s', async (answer) => {
  const { id } = await upload(ann)
  await server.db.updateTable('users').set({ email_confirmed: true }).where('id', '=', benId).execute()
  await ben('POST', `/api/v1/documents/access/${id}`, {})
  const lastMail = () =>
    server.db.selectFrom('mails').selectAll().orderBy('id', 'desc').limit(1).executeTakeFirstOrThrow()
  const [, token] = /approve\?token=([\w-]+)/.exec((await lastMail()).text) ?? []
  const act = (what: string) => ann('POST', `/api/v1/documents/access/${what}/${token}`)
  expect((await act(answer)).status).toBe(204)
  const told = await lastMail()
  expect(told.recipient).toBe('ben@test.example')
  expect(told.text.includes(`/documents/${id}`)).toBe(answer === 'approve')
  expect((await ben('GET', `/api/v1/documents/${id}`)).status).toBe(answer === 'approve' ? 200 : 403)
  expect([(await act(answer)).status, (await act(answer === 'approve' ? 'reject' : 'approve')).status]).toEqual([
    204, 404,
  ])
  expect((await lastMail()).id).toBe(told.id)
})

it('deletes the link that is meant, and not the one that somebody has made since', async () => {
  const { id } = await upload(ann)
  const links = `/api/v1/documents/${id}/links/Reader`
  const make = async () => (await ann('POST', links, { allowAnonymous: true })).body.link
  const remove = (link: string) => ann('DELETE', `${links}?link=${encodeURIComponent(link)}`)
  const first = await make()
  await remove(first)
  const second = await make()
  expect((await remove(first)).status).toBe(204)
  expect(await make()).toBe(second)
  await remove(second)
  expect(await make()).not.toBe(second)
})

it('lets a visitor in with each secret that a link has told, whichever window has it', async () => {
  const [one, other] = [await upload(ann), await upload(ann)]
  const come = async (by: Caller, documentId: string) => {
    const token = await share(ann, documentId, 'Reader', true)
    return (await by('POST', `/api/v1/documents/links/${token}/anonymous`, { clientId: 'x' })).body
  }
  const first = await come(server.guest, one.id)
  // Of an account that is older than this way to make secrets
  await server.db
    .updateTable('users')
    .set({ secret: hashSecret('older') })
    .where('id', '=', first.userId)
    .execute()
  const enter = (secret: string) => server.guest('POST', '/identity/api/v1/token/anonymous', { ...first, secret })
  const second = await come(server.callerWith((await enter(first.secret)).body.accessToken), other.id)
  const statuses = [await enter(first.secret), await enter(second.secret), await enter('older'), await enter('wrong')]
  expect(statuses.map(({ status }) => status)).toEqual([200, 200, 200, 404])
})
