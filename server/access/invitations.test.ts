import { once } from 'node:events'
import { request } from 'node:http'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { upload } from '../testing/documents'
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

it('is asked for, and sent, by addresses that are somebody’s', async () => {
  const { id } = await upload(ann)
  const ask = async () => (await ben('POST', `/api/v1/documents/access/${id}`)).status
  const confirm = (email_confirmed: boolean) =>
    server.db.updateTable('users').set({ email_confirmed }).where('id', '=', benId).execute()
  expect(await ask()).toBe(400)
  await confirm(true)
  expect(await ask()).toBe(204)
  await confirm(false)
  const two = { invitee: '"ann@test.example"<eve@test.example>', inviteeRole: 'Reader' }
  expect((await ann('POST', `/api/v1/documents/${id}/invites`, two)).status).toBe(400)
})

it('leads whoever has used it to the document again, also from a device where they have to sign in first', async () => {
  const { id } = await upload(ann)
  const token = await invite(ann, id, 'ben@test.example', 'Reader')
  await accept(token)
  const details = await fetch(`${server.url}/api/v1/documents/invitationdetails/${token}`)
  expect([details.status, (await accept(token)).body.documentId]).toEqual([200, id])
  expect((await ann('POST', `/api/v1/documents/consumeinvitation/${token}`)).status).toBe(404)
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
