import { User } from 'oidc-client-ts'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { share, upload } from '../../../server/testing/documents'
import { actAsPage } from '../../../server/testing/page'
import { startTestServer } from '../../../server/testing/test-server'

const server = await startTestServer()
const { stored, leave } = actAsPage(server)
const { setAuthHooks } = await import('../http-client')
const { fetchProfile } = await import('../account')
const { readSession, SESSION_KEY, writeSession } = await import('./stored-session')
const { identityClient } = await import('./identity-client')
const { completeSignInRedirect, getAccessToken, renewSession, sessionLost, startSignInRedirect, takeAuthRedirectData } =
  await import('./web-session')
const { readAnonymousCredentials, requestAnonymousSession, setAnonymousCredentials } = await import(
  './anonymous-account'
)

const realFetch = globalThis.fetch
const lost = vi.fn()
let ann: Awaited<ReturnType<typeof server.register>>
beforeAll(async () => {
  setAuthHooks({ getAuthToken: getAccessToken, refreshTokenAndGetUser: renewSession })
  sessionLost.add(lost)
  ann = await server.register('ann')
})
afterAll(() => {
  leave()
  return server.stop()
})

const now = () => Math.floor(Date.now() / 1000)

/** As if the person had signed in some time ago */
function keep(fields: object): void {
  const { access_token, refresh_token, id_token } = ann.tokens
  const profile = { sub: 'ann', email: 'ann@test.example' }
  writeSession({ access_token, refresh_token, id_token, token_type: 'Bearer', profile, ...fields })
}

beforeEach(async () => {
  ann = await server.signInAgain('ann')
  vi.spyOn(globalThis, 'fetch')
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
})
afterEach(() => {
  vi.restoreAllMocks()
  lost.mockClear()
  stored.clear()
})

const requestsTo = (path: string) =>
  vi.mocked(fetch).mock.calls.filter(([address]) => String(address).endsWith(path)).length
const twentyProfiles = () => Promise.all(Array.from({ length: 20 }, () => fetchProfile()))

test.each([
  ['has expired', { expires_at: now() - 5 }, 20],
  ['will expire within a minute', { expires_at: now() + 50 }, 20],
  ['is refused', { access_token: 'damaged', expires_at: now() + 900 }, 40],
])('twenty requests with a token that %s cause one renewal', async (_, fields, requests) => {
  keep(fields)
  for (const profile of await twentyProfiles()) expect(profile).toMatchObject({ email: 'ann@test.example' })
  expect([requestsTo('/identity/token'), requestsTo('/profile')]).toEqual([1, requests])
  expect(readSession()).toMatchObject({ profile: { given_name: 'ann' }, refresh_token: expect.any(String) })
  await fetchProfile()
  expect(requestsTo('/identity/token')).toBe(1)
})

test('a session that is over says so once, and keeps who it was', async () => {
  keep({ expires_at: now() + 900 })
  await ann.tokens.signOut()
  vi.mocked(fetch).mockClear()
  const answers = await Promise.allSettled([fetchProfile(), fetchProfile()])
  await expect(fetchProfile()).rejects.toMatchObject({ uniqueCode: 'NOT_SIGNED_IN' })
  for (const answer of answers) expect(answer).toMatchObject({ reason: { uniqueCode: 'NOT_SIGNED_IN' } })
  expect(lost).toHaveBeenCalledTimes(1)
  expect(readSession()).toMatchObject({ access_token: '', profile: { sub: 'ann' } })
  expect([requestsTo('/profile'), requestsTo('/identity/token')]).toEqual([2, 1])
})

test('whoever signs out while the session is being renewed stays out', async () => {
  keep({ expires_at: now() - 5 })
  vi.mocked(fetch).mockImplementation((address, init) => {
    if (String(address).endsWith('/identity/token')) {
      stored.set('signedOut', 'true')
      stored.delete(SESSION_KEY)
    }
    return realFetch(address, init)
  })
  await expect(getAccessToken()).rejects.toMatchObject({ uniqueCode: 'NOT_SIGNED_IN' })
  expect(readSession()).toBeNull()
})

test('nobody is signed out because the server is away', async () => {
  keep({ expires_at: now() + 30 })
  const before = stored.get(SESSION_KEY)
  vi.mocked(fetch).mockRejectedValue(new TypeError('Failed to fetch'))
  expect(await getAccessToken()).toBe(ann.token)
  keep({ expires_at: now() - 5 })
  await expect(getAccessToken()).rejects.toMatchObject({ code: 'NETWORK' })
  vi.mocked(fetch).mockResolvedValue(new Response('Bad gateway', { status: 502 }))
  await expect(getAccessToken()).rejects.toMatchObject({ code: 'NETWORK' })
  expect(JSON.parse(before ?? '')).toMatchObject({ refresh_token: readSession()?.refresh_token })
  expect(lost).not.toHaveBeenCalled()
})

test('of several tabs that went to sign in, each comes back to where it was', async () => {
  const start = vi.spyOn(identityClient, 'signinRedirect').mockResolvedValue()
  const places = ['/plan', '/lease'].map((pathname) => ({ redirect: { pathname, search: '' } }))
  for (const redirectData of places) await startSignInRedirect({ redirectData })
  const comeBack = vi.spyOn(identityClient, 'signinRedirectCallback')
  for (const [tab, place] of places.entries()) {
    comeBack.mockResolvedValue(new User({ ...ann.tokens, userState: start.mock.calls[tab]?.[0]?.state } as never))
    await completeSignInRedirect()
    expect(takeAuthRedirectData()).toEqual(place)
  }
})

test('an anonymous account is opened again by its secret, until the server refuses it', async () => {
  const { id } = await upload(ann)
  const token = await share(ann, id, 'Reader', true)
  const { body } = await server.guest('POST', `/api/v1/documents/links/${token}/anonymous`, { clientId: 'x' })
  setAnonymousCredentials(body.userId, body.secret)
  const clock = Date.now
  const ahead = vi.spyOn(Date, 'now').mockImplementation(() => clock() + 24 * 3_600_000)
  writeSession(await requestAnonymousSession(body))
  for (const _call of [1, 2]) await getAccessToken()
  expect(requestsTo('/token/anonymous')).toBe(1)
  ahead.mockRestore()

  writeSession({ ...(await requestAnonymousSession(body)), expires_at: now() - 5 })
  expect(await (await server.callerWith(await getAccessToken()))('GET', `/api/v1/documents/${id}`)).toMatchObject({
    status: 200,
  })

  writeSession({ ...(await requestAnonymousSession(body)), expires_at: now() - 5 })
  vi.mocked(fetch).mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await expect(getAccessToken()).rejects.toMatchObject({ code: 'NETWORK' })
  expect(readAnonymousCredentials()).toEqual({ userId: body.userId, secret: body.secret })

  await ann('POST', '/api/v1/users/me/claim-anonymous', { userId: body.userId, secret: body.secret })
  await expect(getAccessToken()).rejects.toMatchObject({ uniqueCode: 'NOT_SIGNED_IN' })
  expect(readAnonymousCredentials()).toBeNull()
  // Nobody who came by a link has an account to sign in to.
  expect(lost).not.toHaveBeenCalled()
})
