import { afterEach, expect, test, vi } from 'vitest'
import { store } from '@/core/store/store'
import { setCurrentUser } from '@/core/user/current-user'
import { fetchProfile } from '@/services/account'
import { setSignInSession } from '@/services/sign-in'
import { fileUploadCreate } from '@/services/uploads'
import {
  editProfileAction,
  getUserFullName,
  getUserInitials,
  isAnonymousUser,
  signupAction,
  updateUserAvatarAction,
} from './profile'

vi.mock('@/services/account', () => ({ fetchProfile: vi.fn(), saveProfile: vi.fn() }))
vi.mock('@/services/uploads', () => ({ fileUploadCreate: vi.fn() }))
afterEach(() => setCurrentUser(null))

test.each([
  [{ fullName: 'Ada Byron Lovelace' }, 'AL'],
  [{ firstName: 'Ada' }, 'A'],
  [{ firstName: 'Ada', fullName: 'Ada Lovelace' }, 'AL'],
  [{}, ''],
])('the initials of %o are %s', (user, initials) => {
  expect(getUserInitials(user)).toBe(initials)
})

test('names users, and guests as such', () => {
  expect(getUserFullName({ lastName: 'Lovelace' })).toBe(' Lovelace')
  expect(getUserFullName({}, 'Somebody')).toBe('Somebody')
  expect([null, { id: 'guest', email: 'x' }, { id: '1' }, { id: '1', email: 'x' }].map(isAnonymousUser)).toEqual([
    true,
    true,
    true,
    false,
  ])
})

test('signing up names the device and the purpose', async () => {
  const startSignIn = vi.fn()
  const updateStoredProfile = vi.fn()
  setSignInSession({ startSignIn, updateStoredProfile })
  await store.dispatch(signupAction({ noRedirect: true, acrValues: { tenant: 'a', plan: 'b' } }))
  const [{ noRedirect, getAcrValues }] = startSignIn.mock.calls[0] ?? []
  expect(noRedirect).toBe(true)
  expect(await getAcrValues()).toMatch(/^deviceid:[\da-f]{32} register:register tenant:a plan:b$/)

  setCurrentUser({ id: '1', email: 'a@b.example' })
  for (const answer of ['no JSON', '"https://img.example/1?size=2"']) {
    vi.mocked(fileUploadCreate).mockImplementation(async (_request, options) => options?.onSuccess?.(answer))
    await store.dispatch(updateUserAvatarAction(new File([], 'me.png')))
  }
  expect(updateStoredProfile).toHaveBeenCalledExactlyOnceWith({
    id: '1',
    email: 'a@b.example',
    avatar: expect.stringMatching(/^https:\/\/img\.example\/1\?size=2&date=20/),
  })
})

test.each([
  ['the server’s answer', () => Promise.resolve({ firstName: 'Ada', email: 'old@b.example' })],
  ['what was saved, if there is none', () => Promise.reject(new Error('away'))],
])('a new address isn’t the user’s before it is confirmed: %s holds', async (_, answer) => {
  const updateStoredProfile = vi.fn()
  setSignInSession({ updateStoredProfile })
  vi.mocked(fetchProfile).mockImplementation(answer)
  setCurrentUser({ id: '1', email: 'old@b.example' })
  await store.dispatch(editProfileAction({ firstName: 'Ada', email: 'boss@staff.example' }))
  expect(updateStoredProfile).toHaveBeenCalledExactlyOnceWith({ id: '1', firstName: 'Ada', email: 'old@b.example' })
})
