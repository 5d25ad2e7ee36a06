/*
 * Runs the routes for organisations, and a few for accounts and documents, against one test server
 * that all tests share. Each test about members founds an organisation of its own, so their rows
 * stay apart. Steps that would need a longer way through the routes, such as a second owner, are
 * written straight into the database. Links are read from the stored mails, which makes the order
 * of calls matter: lastLink has to follow the invitation it is meant for.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { newId } from '@/core/values/ids'
import { ONE_PAGE } from '../testing/documents'
import { type Caller, startTestServer, TEST_PASSWORD } from '../testing/test-server'

let server: Awaited<ReturnType<typeof startTestServer>>
let ann: Caller
let ben: Caller
beforeAll(async () => {
  server = await startTestServer()
  ann = await server.register('ann')
  ben = await server.register('ben')
})
afterAll(() => server.stop())

const ROOT = '/accounts/api/v1/organizations'

/**
 * Ann becomes the owner (2) by rows alone. Whether she is enabled isn't said, so the default of
 * the column has to let her in.
 */
async function found(name: string): Promise<{ id: string; ownerId: string }> {
  const id = newId()
  const ownerId = (await ann('GET', '/identity/userinfo')).body.sub
  await server.db.insertInto('organizations').values({ id, name }).execute()
  await server.db.insertInto('members').values({ organization_id: id, user_id: ownerId, role: 2 }).execute()
  return { id, ownerId }
}

/**
 * Returns the path without the host, as joinWith and guest expect it, or an empty text if the
 * newest mail has no link. Newest means the highest id, so it has to be read before the next mail
 * is sent.
 */
async function lastLink(): Promise<string> {
  const [mail] = await server.db.selectFrom('mails').select('text').orderBy('id', 'desc').execute()
  return /\/organizations\/join\/\S+/.exec(mail?.text ?? '')?.[0] ?? ''
}

/**
 * Because fetch follows the redirect, 200 is the status of the page after joining. That page also
 * answers 200 when an account is still to be made, so a test has to look at the list of
 * organisations, too.
 */
async function joinWith(link: string, password: string): Promise<number> {
  const body = new URLSearchParams({ password })
  return (await fetch(`${server.url}${link}`, { method: 'POST', body })).status
}

it('invites members, who have no say over those above them', async () => {
  const { id, ownerId } = await found('Acme')
  expect((await ben('GET', `${ROOT}/${id}/members?query=`)).status).toBe(403)

  const invites = [{ email: 'ben@test.example', role: 'Administrator', assignLicense: true }]
  await ann('POST', `${ROOT}/${id}/members/invite`, { invites })
  expect((await ann('GET', `${ROOT}/${id}/members/invites?query=ben`)).body.result).toHaveLength(1)
  const link = await lastLink()
  // Nobody knows yet whether the one who made this account reads the mails that go there.
  expect((await server.guest('GET', link)).status).toBe(200)
  expect((await ben('GET', `${ROOT}/list/my`)).body).toEqual({ result: [] })
  // The entries are awaited from left to right: the wrong password must leave the invitation open
  // for the right one.
  expect([await joinWith(link, 'a guess'), await joinWith(link, TEST_PASSWORD)]).toEqual([400, 200])
  // Whoever opens the mail again reads that they are in.
  expect((await server.guest('GET', link)).status).toBe(200)
  expect((await ann('GET', `${ROOT}/${id}/members/invites?query=ben`)).body.result).toEqual([])

  expect((await ben('GET', `${ROOT}/list/my`)).body).toEqual({ result: [{ id, name: 'Acme' }] })
  // Ben is an administrator (1) and passes the first check, but Ann is an owner (2), and 2 > 1.
  expect((await ben('PATCH', `${ROOT}/${id}/members/${ownerId}/role`, { role: 0 })).status).toBe(403)
  const { result } = (await ann('GET', `${ROOT}/${id}/members?query=BEN`)).body
  // Disabling him closes both ways: his own calls get 403, and the link that let him in is deleted
  // with its invitation, hence 404 instead of the welcome.
  await ann('DELETE', `${ROOT}/${id}/members/${result[0].id}/license`)
  expect((await ben('GET', `${ROOT}/${id}/members`)).status).toBe(403)
  expect((await server.guest('GET', link)).status).toBe(404)
})

it('lets an account of a confirmed address join by a button alone, not by the link', async () => {
  const { id } = await found('Delta')
  const fay = await server.register('fay')
  // Set by hand, as registering alone leaves the address unconfirmed.
  await server.db.updateTable('users').set({ email_confirmed: true }).where('email', '=', 'fay@test.example').execute()
  await ann('POST', `${ROOT}/${id}/members/invite`, { invites: [{ email: 'fay@test.example', role: 1 }] })
  const link = await lastLink()
  const organizations = async () => (await fay('GET', `${ROOT}/list/my`)).body.result
  expect([(await server.guest('GET', link)).status, await organizations()]).toEqual([200, []])
  // The empty password is enough because none is asked for once the address is confirmed.
  expect([await joinWith(link, ''), await organizations()]).toEqual([200, [{ id, name: 'Delta' }]])
})

it('lets nobody who was disabled in by an invitation', async () => {
  const { id } = await found('Beta')
  const cleo = await server.register('cleo')
  // Written in capitals while the account was registered in small letters, so each step below also
  // checks that case doesn't matter.
  const invite = () =>
    ann('POST', `${ROOT}/${id}/members/invite`, { invites: [{ email: 'CLEO@test.example', role: 1 }] })
  await invite()
  // The order inside the brackets counts: the first link is read before the second invitation is
  // sent, which then makes the first one invalid.
  const [first] = [await lastLink(), await invite()]
  const second = await lastLink()
  expect([await joinWith(first, TEST_PASSWORD), await joinWith(second, TEST_PASSWORD)]).toEqual([404, 200])
  // A list from elsewhere names her, too.
  const list = new FormData()
  // Mixes separators and quotes on purpose. The heading is dropped, Cleo is left out as a member,
  // and Dan alone remains to be invited.
  list.set('file', new Blob(['Name;Mail\n"Cleo";"cleo@test.example"\nDan,dan@test.example\n']), 'invites.csv')
  expect((await cleo('POST', `${ROOT}/${id}/members/invites`, list)).status).toBe(204)
  const { result } = (await ann('GET', `${ROOT}/${id}/members/invites`)).body
  expect(result).toMatchObject([{ email: 'dan@test.example' }])

  const cleoId = (await cleo('GET', '/identity/userinfo')).body.sub
  await ann('DELETE', `${ROOT}/${id}/members/${cleoId}/license`)
  // She is still in the list of members, though disabled, so no new invitation is written.
  // Disabling her had removed the earlier one.
  await invite()
  expect(await server.db.selectFrom('member_invites').where('email', 'ilike', 'cleo%').execute()).toEqual([])
  expect((await cleo('GET', `${ROOT}/list/my`)).body).toEqual({ result: [] })

  const wrong = new FormData()
  // The heading is passed over and the second line is fine, but the third has no address, so the
  // whole list is refused.
  wrong.set('file', new Blob(['Email\neve@test.example\nfay at test.example']), 'invites.csv')
  expect(await ann('POST', `${ROOT}/${id}/members/invites`, wrong)).toMatchObject({
    status: 400,
    body: { errors: [{ errorMessage: '"fay at test.example" is not an e-mail address.' }] },
  })
})

it('takes nobody back as the owner who they were', async () => {
  const { id, ownerId } = await found('Epsilon')
  const gil = await server.register('gil')
  const gilId = (await gil('GET', '/identity/userinfo')).body.sub
  await server.db.insertInto('members').values({ organization_id: id, user_id: gilId, role: 2 }).execute()
  // Gil invites a second address as an owner, which would be his way back after losing the role.
  await gil('POST', `${ROOT}/${id}/members/invite`, { invites: [{ email: 'gil@elsewhere.example', role: 2 }] })
  const link = await lastLink()
  const makeMember = (by: Caller, memberId: string) =>
    by('PATCH', `${ROOT}/${id}/members/${memberId}/role`, { role: 0 })
  // As a mere member he may invite nobody, so all that he wrote is deleted, whatever its role.
  expect((await makeMember(ann, gilId)).status).toBe(204)
  expect((await server.guest('GET', link)).status).toBe(404)

  await ann('PATCH', `${ROOT}/${id}/members/${gilId}/role`, { role: 2 })
  // Both are owners when they ask. Whichever change comes second finds its caller lowered to 0 and
  // is forbidden; as either may come first, the answers are sorted.
  const answers = await Promise.all([makeMember(ann, gilId), makeMember(gil, ownerId)])
  expect(answers.map(({ status }) => status).sort()).toEqual([204, 403])
})

it('never loses its last owner while it has members', async () => {
  const { id, ownerId } = await found('Gamma')
  const dora = await server.register('dora')
  const doraId = (await dora('GET', '/identity/userinfo')).body.sub
  await server.db.insertInto('members').values({ organization_id: id, user_id: doraId, role: 2 }).execute()
  await server.db.deleteFrom('members').where('organization_id', '=', id).where('user_id', '=', ownerId).execute()
  // Ann comes back as an administrator, which leaves Dora as the only owner beside another member.
  // Once Ann is an owner again, Dora may go.
  await server.db.insertInto('members').values({ organization_id: id, user_id: ownerId, role: 1 }).execute()
  expect(await dora('DELETE', '/api/v1/users/me')).toMatchObject({
    status: 400,
    body: { errors: [{ errorMessage: expect.stringContaining('only owner of Gamma') }] },
  })
  await dora('PATCH', `${ROOT}/${id}/members/${ownerId}/role`, { role: 2 })
  expect((await dora('DELETE', '/api/v1/users/me')).status).toBe(204)
})

it('keeps one of two owners who leave at the same moment', async () => {
  const { id } = await found('Zeta')
  // Ann is lowered so that only the two new owners count, while the organisation keeps a member
  // who needs one.
  await server.db.updateTable('members').set({ role: 0 }).where('organization_id', '=', id).execute()
  const owners = await Promise.all(['emma', 'fay'].map(server.register))
  for (const owner of owners) {
    const user_id = (await owner('GET', '/identity/userinfo')).body.sub
    await server.db.insertInto('members').values({ organization_id: id, user_id, role: 2 }).execute()
  }
  // If both were checked before either was gone, each would see the other as the remaining owner
  // and both would leave.
  const answers = await Promise.all(owners.map((owner) => owner('DELETE', '/api/v1/users/me')))
  expect(answers.map(({ status }) => status).sort()).toEqual([204, 400])
})

it('keeps templates, and converts only what it can', async () => {
  const form = (data: object, content = ONE_PAGE) => {
    const fields = new FormData()
    fields.set('data', JSON.stringify(data))
    fields.set('file', new Blob([content]), 'a.pdf')
    return fields
  }
  const template = { id: newId(), name: 'Squared', pageSize: '595x842' }
  expect((await ann('POST', '/api/v1/documents/templates', form(template))).status).toBe(204)
  // Sends the same id with content that can't be read as a PDF. The checks below show that the
  // template stored before is still whole.
  expect((await ann('POST', '/api/v1/documents/templates', form(template, 'no PDF'))).status).toBe(422)
  const { templates } = (await ann('GET', '/api/v1/documents/templates')).body
  expect(templates).toMatchObject([{ ...template, isReady: true }])
  expect(await (await fetch(templates[0].blob)).text()).toBe(ONE_PAGE)
  expect((await fetch(templates[0].thumbnailBlob)).headers.get('Content-Type')).toBe('image/png')
  expect(await ann('POST', '/api/v1/documents/convert', form({ from: 'pdf', to: 'dwg' }))).toMatchObject({
    status: 400,
    body: { errors: [{ errorCode: 'Unsupported' }] },
  })
})
