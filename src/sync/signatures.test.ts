import { afterAll, expect, test, vi } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { rectToPath } from '@/core/geometry/path-commands'
import { makeRect } from '@/core/geometry/rectangles'
import { serverAnswer } from '@/services/fake-server'
import { actAsPage } from '../../server/testing/page'
import { startTestServer } from '../../server/testing/test-server'

const server = await startTestServer()
const { leave } = actAsPage(server)
const { setAuthHooks } = await import('@/services/http-client')
const { setCurrentUser } = await import('@/core/user/current-user')
const { getState } = await import('@/core/store/access')
const { toApiAnnotation } = await import('./server-annotations/annotation-records')
const { deleteSignatureAction, fetchSignaturesAction, getSignatures, saveSignatureAction } = await import(
  './signatures'
)

const ann = await server.register('ann')
afterAll(() => {
  leave()
  return server.stop()
})

const PATH = '/api/v1/users/me/signatures'
const outline = rectToPath(makeRect(0, 0, 100, 20))
const annotation = normalizeAnnotation({
  type: 'ink',
  geometry: outline,
  fill: '#0066D4',
  fillOpacity: 1,
  strokeWidth: 0,
})
const titlesHere = () =>
  Object.values(getSignatures(getState()))
    .map(({ title }) => title)
    .sort()
const titlesThere = async () =>
  (await ann('GET', PATH)).body.signatures.map(({ name }: { name: string }) => name).sort()

test('a guest keeps signatures, and has them on all devices after signing in', async () => {
  await saveSignatureAction({ title: 'as a guest', annotation })
  setAuthHooks({ getAuthToken: async () => ann.token ?? '' })
  setCurrentUser({ id: 'ann', email: 'ann@test.example' })
  expect(await titlesThere()).toEqual([])
  await fetchSignaturesAction()
  expect([titlesHere(), await titlesThere()]).toEqual([['as a guest'], ['as a guest']])
  const [kept] = Object.values(getSignatures(getState()))
  expect(kept?.annotation).toMatchObject({ type: 'ink', fill: '#0066D4', strokeWidth: 0, geometry: outline })
})

test('what was made without a connection is sent later; what went elsewhere goes here, too', async () => {
  const away = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'))
  await saveSignatureAction({ title: 'on the road', annotation })
  await expect(fetchSignaturesAction()).rejects.toThrow()
  away.mockRestore()
  const { signatures } = (await ann('GET', PATH)).body
  await ann('DELETE', `${PATH}/${signatures[0].id}`)
  await fetchSignaturesAction()
  expect([titlesHere(), await titlesThere()]).toEqual([['on the road'], ['on the road']])
  for (const id of Object.keys(getSignatures(getState()))) await deleteSignatureAction(id)
  expect([titlesHere(), await titlesThere()]).toEqual([[], []])
})

test('one that the server refuses stays here, and the others go', async () => {
  const { fetch } = globalThis
  const refusing = vi
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async (url, init) =>
      String(init?.body).includes('refused') ? serverAnswer(new Response(null, { status: 400 })) : fetch(url, init),
    )
  setCurrentUser(null)
  const refused = await saveSignatureAction({ title: 'refused', annotation })
  const { id } = await saveSignatureAction({ title: 'long'.repeat(100), annotation })
  setCurrentUser({ id: 'ann', email: 'ann@test.example' })
  await fetchSignaturesAction()
  refusing.mockRestore()
  const long = 'long'.repeat(100).slice(0, 255)
  expect([titlesHere(), await titlesThere()]).toEqual([[long, 'refused'], [long]])
  for (const each of [id, refused.id]) await deleteSignatureAction(each)
})

test('a signature of earlier versions loses the line around its letters, and is never lost itself', async () => {
  const { annotationId: _id, ...old } = toApiAnnotation({ ...annotation, strokeWidth: 1 })
  const sent = { id: 'old', name: 'old form', createdDate: new Date().toISOString(), annotations: [old] }
  await ann('POST', PATH, sent)
  const request = globalThis.fetch
  const refusing = vi
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async (url, init) =>
      init?.method === 'POST' ? new Response(null, { status: 500 }) : request(url, init),
    )
  await expect(fetchSignaturesAction()).rejects.toThrow()
  refusing.mockRestore()
  expect(await titlesThere()).toEqual(['old form'])
  const [repaired] = await fetchSignaturesAction()
  expect([repaired?.annotation.strokeWidth, await titlesThere()]).toEqual([0, ['old form']])
})
