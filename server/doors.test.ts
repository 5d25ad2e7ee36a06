import { afterAll, beforeAll, expect, it } from 'vitest'
import { requireAccess } from './access/access'
import type { DocumentCall } from './http/call'
import { answerInParts } from './http/long-answers'
import { share, upload } from './testing/documents'
import { type Caller, startTestServer } from './testing/test-server'

type Answer = 'in' | 401 | 403 | 404
interface Door {
  readonly nobody: Answer
  /** Has an account, and nothing to do with the document */
  readonly stranger: Answer
  readonly reader: Answer
  /** Was a reader once */
  readonly removed: Answer
  readonly routes: string
}

/** Whoever isn't let in gets one of three refusals; "in" is every other answer. A new route needs its place here. */
const DOORS: readonly Door[] = [
  {
    nobody: 'in',
    stranger: 'in',
    reader: 'in',
    removed: 'in',
    routes: `
      GET /outbox
      GET /identity/confirm/:token
      GET /identity/inter.woff2
      GET /identity/password
      GET /identity/password/:token
      POST /identity/confirm/:token
      POST /identity/password
      POST /identity/password/:token
      POST /api/v1/client-group-hub/negotiate
      POST /api/v1/documents/convert/public
      GET /api/v1/starts
      GET /api/v1/users/:userId/deleted
      POST /api/v1/feedback
      POST /identity/api/v1/token/anonymous`,
  },
  {
    // Their address holds the right, and this one is made up.
    nobody: 404,
    stranger: 404,
    reader: 404,
    removed: 404,
    routes: `
      GET /api/v1/documents/invitationdetails/:token
      GET /files/people/:secret
      GET /organizations/join/:token
      POST /api/v1/documents/links/:token/anonymous
      POST /organizations/join/:token`,
  },
  { nobody: 403, stranger: 403, reader: 403, removed: 403, routes: 'GET /files/:fileId' },
  {
    nobody: 401,
    stranger: 401,
    reader: 401,
    removed: 401,
    routes: `
      POST /api/v1/client-group-hub/connection/negotiate
      POST /api/v1/notification-hub/connection/negotiate`,
  },
  {
    nobody: 401,
    stranger: 'in',
    reader: 'in',
    removed: 'in',
    routes: `
      GET /accounts/api/v1/organizations/list/my
      GET /api/v1/documents
      GET /api/v1/documents/deleted
      GET /api/v1/documents/links/:token
      GET /api/v1/documents/templates
      GET /api/v1/markupLibrary/elements
      GET /api/v1/markupLibrary/ids
      GET /api/v1/users/me/settings
      GET /api/v1/users/me/signatures
      GET /api/v1/users/me/stamps
      GET /api/v1/users/me/statistics
      GET /api/v1/users/me/toolbars
      GET /api/v1/users/me/toolbars/:toolbarId
      GET /identity/api/v2/profile
      GET /identity/external-authorization/tokens/:integration
      GET /identity/userinfo
      POST /api/v1/documents/access/:documentId
      POST /api/v1/documents/access/approve/:token
      POST /api/v1/documents/access/reject/:token
      POST /api/v1/documents/consumeinvitation/:token
      POST /api/v1/documents/convert
      POST /api/v1/documents/deleted/empty
      POST /api/v1/documents/templates
      POST /api/v1/markupLibrary/elements
      POST /api/v1/notification-hub/negotiate
      POST /api/v1/resources/:resourceId
      POST /api/v1/users/me/claim-anonymous
      POST /api/v1/users/me/settings
      POST /api/v1/users/me/signatures
      POST /api/v1/users/me/stamps
      POST /api/v1/users/me/toolbars
      POST /api/v2/documents
      POST /identity/api/v2/profile
      POST /identity/api/v2/profile/resend-secondary-email-confirmation
      POST /identity/external-authorization/code/:integration
      PUT /api/v1/documents/templates/:id
      PUT /api/v1/users/me/avatar
      PUT /api/v1/users/me/toolbars/:toolbarId
      PUT /api/v1/users/me/toolbars/:toolbarId/tools
      DELETE /api/v1/documents/templates/:id
      DELETE /api/v1/markupLibrary/elements
      DELETE /api/v1/users/me/signatures/:signatureId
      DELETE /api/v1/users/me/stamps/:stampId
      DELETE /api/v1/users/me/toolbars/:toolbarId
      DELETE /identity/external-authorization/tokens/:integration/:accountId/disconnect
      DELETE /identity/external-authorization/tokens/:integration/:accountId/remove`,
  },
  {
    // Of an organisation that none of them belongs to
    nobody: 401,
    stranger: 403,
    reader: 403,
    removed: 403,
    routes: `
      GET /accounts/api/v1/organizations/:organizationId/members
      GET /accounts/api/v1/organizations/:organizationId/members/invites
      POST /accounts/api/v1/organizations/:organizationId/members/invite
      POST /accounts/api/v1/organizations/:organizationId/members/invites
      PATCH /accounts/api/v1/organizations/:organizationId/members/:memberId/license
      PATCH /accounts/api/v1/organizations/:organizationId/members/:memberId/role
      DELETE /accounts/api/v1/organizations/:organizationId/members/:memberId/license
      DELETE /accounts/api/v1/organizations/:organizationId/members/invite/:inviteId`,
  },
  {
    // Of a document that the reader may only read
    nobody: 401,
    stranger: 403,
    reader: 403,
    removed: 403,
    routes: `
      POST /api/v1/documents/:documentId/data/:pageId/annotations
      POST /api/v1/documents/:documentId/data/bookmarks
      POST /api/v1/documents/:documentId/export
      POST /api/v1/documents/:documentId/invites
      POST /api/v1/documents/:documentId/layers
      POST /api/v1/documents/:documentId/links/:role
      POST /api/v1/documents/:documentId/pages
      POST /api/v1/documents/:documentId/restore
      POST /api/v1/documents/:documentId/users/:userId
      POST /api/v2/documents/:documentId/data/bulk-annotations
      PATCH /api/v1/documents/:documentId
      PUT /api/v1/documents/:documentId/data/:pageId/calibration
      PUT /api/v1/documents/:documentId/data/calibrations
      PUT /api/v1/documents/:documentId/layers/:layerId
      DELETE /api/v1/documents/:documentId/layers/:layerId
      DELETE /api/v1/documents/:documentId/links/:role
      DELETE /api/v1/documents/:documentId/permanent
      DELETE /api/v1/documents/:documentId/users/:userId`,
  },
  { nobody: 401, stranger: 404, reader: 'in', removed: 404, routes: 'GET /api/v1/resources/:resourceId' },
  {
    nobody: 401,
    stranger: 403,
    reader: 'in',
    removed: 403,
    routes: `
      GET /api/v1/documents/:documentId
      GET /api/v1/documents/:documentId/data/:pageId/annotations
      GET /api/v1/documents/:documentId/data/:pageId/annotations/:clientHash
      GET /api/v1/documents/:documentId/data/:pageId/calibration
      GET /api/v1/documents/:documentId/data/bookmarks
      GET /api/v1/documents/:documentId/data/calibrations
      GET /api/v1/documents/:documentId/layers
      GET /api/v1/documents/:documentId/thumbnails
      GET /api/v1/documents/:documentId/uri
      HEAD /api/v1/documents/:documentId
      POST /api/v1/documents/:documentId/data/:pageId/annotations/fetch-batch
      POST /api/v1/documents/:documentId/data/annotations/fetch-batch
      POST /api/v1/documents/:documentId/tags
      PATCH /api/v1/documents/:documentId/migrate
      PUT /api/v1/documents/recent/:documentId
      DELETE /api/v1/documents/:documentId`,
  },
  // The last one: afterwards they are gone.
  { nobody: 401, stranger: 'in', reader: 'in', removed: 'in', routes: 'DELETE /api/v1/users/me' },
]

const keysOf = ({ routes }: Door) => routes.trim().split(/\s*\n\s*/)

let server: Awaited<ReturnType<typeof startTestServer>>
let owner: Caller
let people: Record<'nobody' | 'stranger' | 'reader' | 'removed', Caller>
let place: Awaited<ReturnType<typeof upload>>
let removedId: string
beforeAll(async () => {
  server = await startTestServer()
  const [ann, stranger, reader, removed] = await Promise.all(
    ['ann', 'stranger', 'reader', 'removed'].map(server.register),
  )
  if (!ann || !stranger || !reader || !removed) throw new Error('Somebody has no account.')
  owner = ann
  people = { nobody: server.guest, stranger, reader, removed }
  place = await upload(owner)
  const link = `/api/v1/documents/links/${await share(owner, place.id, 'Reader')}`
  await Promise.all([reader('GET', link), removed('GET', link)])
  removedId = (await removed('GET', '/identity/userinfo')).body.sub
  await owner('DELETE', `/api/v1/documents/${place.id}/users/${removedId}`)
})
afterAll(() => server.stop())

it('has a door for every route', () => {
  expect(DOORS.flatMap(keysOf).sort()).toEqual(Object.keys(server.routes).sort())
})

it('tells apart who asks in the same moment', async () => {
  const gone = await server.register('gone')
  await gone.tokens.signOut()
  const address = `/api/v1/documents/${place.id}`
  const asked = [gone, people.stranger, people.reader, people.removed, owner, server.guest]
  const answers = await Promise.all(
    Array.from({ length: 20 }, () => [
      ...asked.map((person) => person('GET', address)),
      owner('GET', `${address}0`),
    ]).flat(),
  )
  const expected = Array.from({ length: 20 }, () => [401, 403, 200, 403, 200, 401, 404]).flat()
  expect(answers.map(({ status }) => status)).toEqual(expected)
})

it('answers nobody who was removed while their question was coming in, or a long answer going out', async () => {
  const late = await server.register('late')
  await late('GET', `/api/v1/documents/links/${await share(owner, place.id, 'Reader')}`)
  const lateId = (await late('GET', '/identity/userinfo')).body.sub
  const data = `${server.url}/api/v1/documents/${place.id}/data`
  const questions = [
    { address: `${data}/annotations/fetch-batch`, rest: '"pageIds":null}' },
    { address: `${data}/${place.page}/annotations/fetch-batch`, rest: '"batchIds":["a"]}' },
  ].map(({ address, rest }) => {
    const { readable, writable } = new TextEncoderStream()
    const writer = writable.getWriter()
    const answer = fetch(address, {
      method: 'POST',
      headers: { Authorization: `Bearer ${late.token}` },
      body: readable,
      duplex: 'half',
    } as RequestInit)
    void writer.write('{')
    return async () => {
      await writer.write(rest)
      await writer.close()
      return (await answer).status
    }
  })
  const access = await requireAccess(server.db, place.id, lateId, 'Reader')
  const parts = async function* () {
    for (let part = 0; part < 20; part++) yield 'x'.repeat(2 ** 20)
  }
  const long = await answerInParts({ db: server.db, caller: { id: lateId }, access } as DocumentCall, parts())
  // By then, both questions have come as far as their first letter.
  await late('GET', `/api/v1/documents/${place.id}`)
  await owner('DELETE', `/api/v1/documents/${place.id}/users/${lateId}`)
  expect(await Promise.all(questions.map((end) => end()))).toEqual([403, 403])
  await expect(long.text()).rejects.toThrow()
})

it('lets nobody in who has no right', async () => {
  const values: Record<string, string> = {
    documentId: place.id,
    resourceId: place.id,
    pageId: place.page,
    userId: removedId,
    role: 'Reader',
    integration: 'dropbox',
  }
  // What is refused for its form says nothing about who may send it.
  const body = { role: 0, invites: [] }
  const seen: Record<string, unknown> = {}
  const expected: Record<string, unknown> = {}
  for (const { routes, ...answers } of DOORS) {
    for (const key of keysOf({ routes, ...answers })) {
      const [method = '', path = ''] = key.split(' ')
      const address = path.replace(/:(\w+)/g, (_all, name) => values[name] ?? 'unknown')
      const asked = Object.entries(people).map(async ([name, person]) => {
        const { status } = await person(method, address, ['GET', 'HEAD'].includes(method) ? undefined : body)
        const isRefused = [401, 403].includes(status) || status === answers[name as keyof typeof answers]
        return [name, isRefused ? status : 'in']
      })
      seen[key] = Object.fromEntries(await Promise.all(asked))
      expected[key] = answers
    }
  }
  expect(seen).toEqual(expected)
  expect((await owner('GET', `/api/v1/documents/${place.id}`)).body.document.users).toHaveLength(1)
})
