import { afterAll, beforeAll, expect, it } from 'vitest'
import { newId } from '@/core/values/ids'
import { ONE_PAGE } from '../testing/documents'
import { type Caller, startTestServer } from '../testing/test-server'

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

it('invites members, who have no say over those above them', async () => {
  const id = newId()
  await server.db.insertInto('organizations').values({ id, name: 'Acme' }).execute()
  const [owner] = await server.db.selectFrom('users').select('id').where('email', '=', 'ann@test.example').execute()
  await server.db
    .insertInto('members')
    .values({ organization_id: id, user_id: owner?.id ?? '', role: 2 })
    .execute()
  expect((await ben('GET', `${ROOT}/${id}/members?query=`)).status).toBe(403)

  const invites = [{ email: 'ben@test.example', role: 'Administrator', assignLicense: true }]
  await ann('POST', `${ROOT}/${id}/members/invite`, { invites })
  expect((await ann('GET', `${ROOT}/${id}/members/invites?query=ben`)).body.result).toHaveLength(1)
  const [mail] = await server.db.selectFrom('mails').select('text').orderBy('id', 'desc').execute()
  const [link = ''] = /\/organizations\/join\/\S+/.exec(mail?.text ?? '') ?? []
  expect([(await server.guest('GET', link)).status, (await server.guest('GET', link)).status]).toEqual([200, 404])

  expect((await ben('GET', `${ROOT}/list/my`)).body).toEqual({ result: [{ id, name: 'Acme' }] })
  expect((await ben('PATCH', `${ROOT}/${id}/members/${owner?.id}/role`, { role: 0 })).status).toBe(403)
  const { result } = (await ann('GET', `${ROOT}/${id}/members?query=BEN`)).body
  await ann('DELETE', `${ROOT}/${id}/members/${result[0].id}/license`)
  expect((await ben('GET', `${ROOT}/${id}/members`)).status).toBe(403)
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
