import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { share, upload } from '../../../server/testing/documents'
import { actAsPage } from '../../../server/testing/page'
import { startTestServer } from '../../../server/testing/test-server'

const server = await startTestServer()
const { stored, leave } = actAsPage(server)
const { setAuthHooks } = await import('@/services/http-client')
const { readAnonymousCredentials } = await import('@/services/session/anonymous-account')
const { readSession, removeSession } = await import('@/services/session/stored-session')
const { getAccessToken, renewSession } = await import('@/services/session/web-session')
const { addDocument, removeDocument } = await import('../store/documents-slice')
const { consumeShareLink } = await import('./document-access')

const ann = await server.register('ann')
const plan = await upload(ann, 'Plan')
const notes = await upload(ann, 'Notes')
const links = [await share(ann, plan.id, 'Reader', true), await share(ann, notes.id, 'Reader', true)] as const

beforeEach(() => {
  stored.clear()
  setAuthHooks({ getAuthToken: getAccessToken, refreshTokenAndGetUser: renewSession })
  return () => vi.restoreAllMocks()
})
afterAll(() => {
  leave()
  return server.stop()
})

const canRead = async (id: string) =>
  (await server.callerWith(await getAccessToken())('GET', `/api/v1/documents/${id}`)).status === 200

test('somebody without an account has one for all links, also after its session is gone', async () => {
  expect(await consumeShareLink({ token: links[0] })).toBe(plan.id)
  expect(await canRead(plan.id)).toBe(true)
  const account = readAnonymousCredentials()?.userId
  expect(readSession()?.profile.sub).toBe(account)

  removeSession()
  expect(await consumeShareLink({ token: links[1] })).toBe(notes.id)
  expect([await canRead(plan.id), await canRead(notes.id)]).toEqual([true, true])
  expect(readAnonymousCredentials()?.userId).toBe(account)
})

test('a link that was followed before asks nobody, as long as its document is here', async () => {
  await consumeShareLink({ token: links[0] })
  addDocument({ id: plan.id, isCloud: true })
  const requests = vi.spyOn(globalThis, 'fetch')
  expect(await consumeShareLink({ token: links[0] })).toBe(plan.id)
  expect(requests).not.toHaveBeenCalled()
  removeDocument(plan.id)
  expect(await consumeShareLink({ token: links[0] })).toBe(plan.id)
  expect(requests).toHaveBeenCalled()
})

test('a withdrawn link leaves no account behind', async () => {
  const token = await share(ann, notes.id, 'Collaborator', true)
  await ann('DELETE', `/api/v1/documents/${notes.id}/links/Collaborator`)
  await expect(consumeShareLink({ token })).rejects.toMatchObject({ status: 404 })
  expect([...stored.keys()]).toEqual([])
})
