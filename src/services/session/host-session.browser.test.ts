import { afterAll, expect, test, vi } from 'vitest'
import { standInWindow } from '@/core/platform/stand-in-hosts'

let token: string | null = null
let canSignIn = false
const { asked, leave } = standInWindow({
  'auth/getAuthToken': () => ({ authToken: token }),
  'auth/getUserProfile': { userProfile: { id: 'ada', email: 'ada@test.example' } },
  'auth/authenticate': () => ({ success: canSignIn }),
})
afterAll(leave)

test('the desktop application signs people in, and keeps their session', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => undefined)
  const { initWebViewBridge } = await import('@/core/platform/desktop-host')
  const { getState } = await import('@/core/store/access')
  const { getCurrentUser, isSignedIn } = await import('@/core/user/current-user')
  const { hostHooks, hostSession, openHostSession } = await import('./host-session')
  initWebViewBridge()

  await openHostSession()
  await expect(hostHooks.getAuthToken()).rejects.toMatchObject({ uniqueCode: 'NOT_SIGNED_IN' })
  // Whoever closes the window for signing in goes on as before.
  await hostSession.startSignIn({})
  // Nothing is saved here: a new page would take a guest's documents along.
  token = 's3cret'
  canSignIn = true
  await hostSession.startSignIn({})
  expect([getCurrentUser(getState()).email, isSignedIn(getState())]).toEqual(['ada@test.example', true])
  asked.length = 0
  expect(await Promise.all([hostHooks.getAuthToken(), hostHooks.getAuthToken()])).toEqual(['s3cret', 's3cret'])
  expect(asked).toEqual(['auth/getAuthToken'])

  const clearUp = vi.fn(async () => undefined)
  await hostSession.signOut(clearUp)
  expect([clearUp.mock.calls.length, asked.at(-1)]).toEqual([1, 'auth/logout'])
})
