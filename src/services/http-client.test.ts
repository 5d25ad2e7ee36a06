import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { HttpError, isConnectionFailure, isPassingFailure } from '@/core/errors'
import { defineRoute, NULL_ROUTE } from '@/core/navigation/routes'
import { serverAnswer } from './fake-server'
import { authFetch, httpGet, httpHead, httpPost, setAuthHooks } from './http-client'

const documents = defineRoute('documents/:id', defineRoute('https://api.example/api/v1', undefined, true))
const json = (body: unknown, status = 200) =>
  serverAnswer(Response.json(body, { status, headers: { 'X-CorrelationId': 'theirs' } }))
const fetch = vi.fn<typeof globalThis.fetch>()
const onAccessDenied = vi.fn(async () => null)
const headersOf = (call: number) => new Headers(fetch.mock.calls[call]?.[1]?.headers)

let token = 'old'
beforeEach(() => {
  vi.stubGlobal('fetch', fetch)
  token = 'old'
  setAuthHooks({ getAuthToken: async () => token, refreshTokenAndGetUser: async () => null, onAccessDenied })
})
afterEach(() => {
  vi.unstubAllGlobals()
  fetch.mockReset()
  onAccessDenied.mockClear()
})

test('sends requests in the name of the user', async () => {
  fetch.mockResolvedValue(json({ name: 'Plan' }))
  expect(await httpPost(documents)({ id: 'a/b' }, {}, { copy: true })).toEqual({ name: 'Plan' })
  const [url, request] = fetch.mock.lastCall ?? []
  expect(url).toBe('https://api.example/api/v1/documents/a%2Fb?copy=true')
  expect(request).toMatchObject({ method: 'POST', body: '{}', cache: 'no-store' })
  expect(headersOf(0).get('Authorization')).toBe('Bearer old')
  expect(headersOf(0).get('X-CorrelationId')).toMatch(/^[\da-f-]{36}$/)
})

test.each([
  ['renewed', async () => 'a user', 0],
  ['not renewed', async () => null, 1],
  ['beyond renewal', async () => Promise.reject(new Error('x')), 0],
])('after a 401 with a session that is %s, asks once more', async (_, refresh, denials) => {
  setAuthHooks({
    refreshTokenAndGetUser: () => {
      token = 'new'
      return refresh()
    },
  })
  fetch.mockImplementation(async () => json('no', 401))
  const failure = await httpGet(documents)({ id: 1 }).catch((error: unknown) => error)
  expect(failure).toBeInstanceOf(HttpError)
  expect(failure).toMatchObject({ status: 401, data: { 'X-CorrelationId': 'theirs' } })
  expect(fetch).toHaveBeenCalledTimes(2)
  expect([headersOf(1).get('Authorization'), headersOf(1).get('X-CorrelationId')]).toEqual(['Bearer new', null])
  expect(onAccessDenied).toHaveBeenCalledTimes(denials)
})

test('an answer without content is one, though Chromium gives it a body', async () => {
  const empty = serverAnswer(new Response(null, { status: 204 }))
  fetch.mockResolvedValue(Object.defineProperty(empty, 'body', { value: new ReadableStream() }))
  await expect(httpPost(documents)({ id: 1 }, {})).resolves.toBeFalsy()
})

test('asking for the head only never fails on a status', async () => {
  fetch.mockResolvedValue(serverAnswer(new Response(null, { status: 404, headers: { ETag: 'x' } })))
  expect(await httpHead(documents)({ id: 1 })).toMatchObject({ status: 404, headers: { etag: 'x' } })
})

test('says so where there is no address to ask', async () => {
  await expect(httpGet(NULL_ROUTE)({ id: 1 })).rejects.toMatchObject({ uniqueCode: 'NO_ADDRESS' })
  expect(fetch).not.toHaveBeenCalled()
})

test('answers offline while no server is set', async () => {
  await expect(authFetch({ url: '/documents' })).rejects.toMatchObject({ code: 'NETWORK', networkErrorType: 'OFFLINE' })
  expect(fetch).not.toHaveBeenCalled()
})

test.each([
  ['the sign-in page of a network', new Response('<html>', { headers: { 'Content-Type': 'text/html' } })],
  ['a proxy whose server starts anew', new Response('no', { status: 404 })],
  ['a proxy that asks for a password', new Response('no', { status: 401 })],
])('%s counts as a lost connection', async (_, response) => {
  fetch.mockResolvedValue(response)
  const failure = await httpGet(documents)({ id: 1 }).catch((error: unknown) => error)
  expect(isPassingFailure(failure)).toBe(true)
  expect(isConnectionFailure(failure)).toBe(true)
  expect(onAccessDenied).not.toHaveBeenCalled()
})

test('what any proxy finds too large is refused: it would be so each time', async () => {
  fetch.mockResolvedValue(new Response('<html>', { status: 413 }))
  const failure = await httpPost(documents)({ id: 1 }, {}).catch((error: unknown) => error)
  expect(failure).toMatchObject({ status: 413 })
  expect(isPassingFailure(failure)).toBe(false)
})

test('an answer that never comes, or stops in the middle, is a lost connection in every browser', async () => {
  vi.useFakeTimers()
  const silent = (init?: RequestInit) =>
    new Promise<Response>((_, reject) =>
      init?.signal?.addEventListener('abort', () => reject(init.signal?.reason as Error)),
    )
  const halfSaid = (init?: RequestInit) =>
    serverAnswer(
      new Response(
        new ReadableStream({
          start(controller) {
            controller.enqueue(new TextEncoder().encode('{"name":'))
            init?.signal?.addEventListener('abort', () => controller.error(init.signal?.reason))
          },
        }),
      ),
    )
  const brokenOff = () =>
    serverAnswer(
      new Response(new ReadableStream({ pull: () => Promise.reject(new TypeError('Error in input stream')) })),
    )
  // In the user's language
  const cut = () => Promise.reject(new TypeError('Die Netzwerkverbindung wurde unterbrochen.'))
  for (const answer of [silent, halfSaid, brokenOff, cut]) {
    fetch.mockImplementation(async (_, init) => answer(init))
    const asked = httpGet(documents)({ id: 1 }).catch((error: unknown) => error)
    await vi.advanceTimersByTimeAsync(200_000)
    expect(isPassingFailure(await asked)).toBe(true)
  }
  vi.useRealTimers()
})
