import { afterAll, expect, test } from 'vitest'
import { actAsPage } from '../../server/testing/page'
import { startTestServer } from '../../server/testing/test-server'

const server = await startTestServer()
const { leave } = actAsPage(server)
const { setAuthHooks } = await import('@/services/http-client')
const { getState } = await import('@/core/store/access')
const { getCurrentUser, setCurrentUser } = await import('@/core/user/current-user')
const { getFavoriteToolbar } = await import('@/canvas/toolbox/favorite-toolbars')
const { setSignInSession } = await import('@/services/sign-in')
const { listenToAccount } = await import('./account-news')

let stop: (() => void) | undefined
afterAll(() => {
  stop?.()
  leave()
  return server.stop()
})

test('what is changed on another device shows here, too', async () => {
  const ann = await server.register('ann')
  setAuthHooks({ getAuthToken: async () => ann.token ?? '' })
  setCurrentUser({ id: 'ann', email: 'ann@test.example' })
  setSignInSession({ updateStoredProfile: async (user) => void setCurrentUser(user) })
  stop = listenToAccount()
  const toolbar = { id: 'mine', name: 'Mine', icon: 'ink', tools: [] }
  // Nothing is told of before the connection stands.
  await expect
    .poll(async () => {
      await ann('POST', '/identity/api/v2/profile', { company: 'Acme' })
      return getCurrentUser(getState()).company
    })
    .toBe('Acme')
  await ann('POST', '/api/v1/users/me/toolbars', toolbar)
  await expect.poll(() => getFavoriteToolbar(getState(), 'mine')?.name).toBe('Mine')
  await ann('DELETE', '/api/v1/users/me/toolbars/mine')
  await expect.poll(() => getFavoriteToolbar(getState(), 'mine')).toBeFalsy()
})
