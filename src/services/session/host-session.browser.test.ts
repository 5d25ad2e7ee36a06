import { afterAll, expect, test, vi } from 'vitest'

type Request = { type: string; data: { requestId: string } }

/** The window around the page, with somebody who signs in there */
const page = window as unknown as { chrome?: object; sendWebviewMessage?(message: object): void }
const chromeBefore = page.chrome
let token: string | null = null
const host = {
  postMessage(text: string) {
    const { type, data } = JSON.parse(text) as Request
    const answers: Record<string, object> = {
      'auth/getAuthToken': { authToken: token },
      'auth/getUserProfile': { userProfile: { id: 'ada', email: 'ada@test.example' } },
      'auth/authenticate': { success: false },
      'auth/logout': {},
    }
    asked.push(type)
    queueMicrotask(() => page.sendWebviewMessage?.({ type: 'response', data: { ...answers[type], ...data } }))
  },
}
const asked: string[] = []
page.chrome = { webview: host }
afterAll(() => {
  page.chrome = chromeBefore
})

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
  token = 's3cret'
  await openHostSession()
  expect([getCurrentUser(getState()).email, isSignedIn(getState())]).toEqual(['ada@test.example', true])
  asked.length = 0
  expect(await Promise.all([hostHooks.getAuthToken(), hostHooks.getAuthToken()])).toEqual(['s3cret', 's3cret'])
  expect(asked).toEqual(['auth/getAuthToken'])

  const clearUp = vi.fn(async () => undefined)
  await hostSession.signOut(clearUp)
  expect([clearUp.mock.calls.length, asked.at(-1)]).toEqual([1, 'auth/logout'])
})
