import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getState } from '@/core/store/access'
import { getCurrentUser, isSignedIn, setCurrentUser } from '@/core/user/current-user'
import { addDocument, getDocumentEntries } from '@/documents/store/documents-slice'

vi.hoisted(() =>
  Object.assign(globalThis, {
    customEnv: {
      apiUrl: 'https://api.test/v1',
      identityApiUrl: 'https://api.test/v1',
      authorityFqdn: 'https://id.test',
      clientId: 'pdf',
    },
  }),
)
// It would lead the test away from its page.
vi.mock('./sign-in-again', () => ({ signInAgain: async () => undefined }))
const { answerRequests } = await import('@/services/fake-server')
const { removeSession, writeSession } = await import('@/services/session/stored-session')
const { sessionLost } = await import('@/services/session/web-session')
const { noteLeftSession, openAuthGate } = await import('./auth-gate')

const signIn = (sub: string, access_token = 'token') =>
  writeSession({
    access_token,
    token_type: 'Bearer',
    expires_at: Date.now(),
    profile: { sub, email: `${sub}@test.example` },
  })

beforeEach(() => {
  answerRequests(() => ({ settings: {} }))
  setCurrentUser({ id: 'ada', email: 'ada@test.example' })
  addDocument({ id: 'cloud', isCloud: true })
  addDocument({ id: 'local' })
})
afterEach(() => {
  removeSession()
  localStorage.removeItem('signedOut')
  vi.restoreAllMocks()
})

const ALL = ['cloud', 'local']

test.each([
  ['is still signed in', () => signIn('ada'), ['ada', true, ALL]],
  ['has a sign-in that ended', () => signIn('ada', ''), ['ada', false, ALL]],
  ['left no session, and didn’t sign out', () => undefined, ['ada', false, ALL]],
  ['signed out before all was deleted', () => localStorage.setItem('signedOut', 'true'), ['guest', false, ['local']]],
  [
    'signed out before the browser crashed, which forgot that,',
    () => {
      signIn('ada', 'a token that was left')
      noteLeftSession()
    },
    ['guest', false, ['local']],
  ],
  ['made room for somebody else', () => signIn('ben'), ['ben', true, ['local']]],
])('at the start, whoever %s finds what is theirs', async (_, prepare, expected) => {
  prepare()
  await openAuthGate()
  const state = getState()
  expect([getCurrentUser(state).id, isSignedIn(state), Object.keys(getDocumentEntries(state)).sort()]).toEqual(expected)
})

test('a session that the browser lost in a crash is asked for once', async () => {
  const lost = vi.fn()
  const stop = sessionLost.add(lost)
  await openAuthGate()
  await openAuthGate()
  stop()
  expect(lost).toHaveBeenCalledOnce()
})
