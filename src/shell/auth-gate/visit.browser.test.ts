import { expect, test, vi } from 'vitest'
import { setLocalStorageItem } from '@/core/storage/local-storage'
import { getPersistor, getState } from '@/core/store/access'
import { GUEST_USER, getCurrentUser, selectAuthToken } from '@/core/user/current-user'
import { keepFile } from '@/documents/opening/sample-document'
import { addDocument } from '@/documents/store/documents-slice'
import { serverAnswer } from '@/services/fake-server'
import { getAuthToken } from '@/services/http-client'
import { getMessage, getMessagesList } from '@/ui/toasts/toasts-slice'
import { openVisit } from './visit'

const { token, stored, heard, realDatabases } = vi.hoisted(() => {
  const customEnv = { apiUrl: 'https://api.test/v1', identityApiUrl: 'https://api.test/v1' }
  Object.assign(globalThis, { customEnv })
  const token = `head.${btoa('{"sub":"ben"}')}.signature`
  const address = new URL(window.location.href)
  address.searchParams.set('qltoken', token)
  address.searchParams.set('page', '2')
  window.history.replaceState(null, '', address)
  const heard: unknown[] = []
  new BroadcastChannel('storeActions').onmessage = ({ data }) => heard.push(data)
  return { token, stored: { ...localStorage }, heard, realDatabases: indexedDB }
})

const shown = () => ({
  user: getCurrentUser(getState()),
  token: selectAuthToken(getState()),
  messages: getMessagesList(getState()).map((id) => getMessage(getState(), id)?.children),
})

const answer = (response: Response) =>
  vi.spyOn(window, 'fetch').mockImplementation(async () => serverAnswer(response.clone()))

test('the token leaves the address before anything could report it; all else stays there', () => {
  const { searchParams } = new URL(window.location.href)
  expect([searchParams.get('qltoken'), searchParams.get('page')]).toEqual([null, '2'])
})

test('a refused token signs nobody in, and says nothing', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  answer(new Response('no', { status: 401 }))
  expect(await openVisit(token)).toBe(false)
  expect(shown()).toEqual({ user: GUEST_USER, token: null, messages: [] })
})

test('an accepted one shows its account, and nothing of that reaches the device or other tabs', async () => {
  answer(Response.json({ email: 'ben@test.example' }))
  const known = await realDatabases.databases()
  expect(await openVisit(token)).toBe(true)
  const user = { id: 'ben', email: 'ben@test.example' }
  expect(shown()).toEqual({ user, token, messages: ['Signed in using admin authentication'] })
  expect(await getAuthToken()).toBe(token)

  addDocument({ id: 'theirs' })
  setLocalStorageItem('theirs', 'yes')
  await keepFile('theirs', [{}])
  await getPersistor()?.flush()
  expect([{ ...localStorage }, await realDatabases.databases(), heard]).toEqual([stored, known, []])
})
