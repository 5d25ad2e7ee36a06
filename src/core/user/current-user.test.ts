import { expect, it } from 'vitest'
import { sliceRegistry } from '../store/slices'
import { appResetAction, store } from '../store/store'
import {
  getCurrentUser,
  getCurrentUserId,
  getUserLocalSettings,
  getUserSettings,
  isSignedIn,
  setAuthTokenState,
  setCurrentUser,
  setLocalSettings,
  setSettings,
} from './current-user'

it('knows the guest when nobody is signed in, and forgets the settings when somebody signs out', () => {
  expect(getCurrentUser(store.getState())).toEqual({ id: 'guest' })
  setCurrentUser({ id: 'me' })
  setSettings({ pageFit: 'width' })
  setLocalSettings({ a: 1 })
  store.dispatch(appResetAction())
  const state = store.getState()
  expect([getCurrentUserId(state), getUserSettings(state), getUserLocalSettings(state)]).toEqual(['me', null, { a: 1 }])
})

it('drops what earlier versions kept with the settings', () => {
  const load = sliceRegistry.get('userSettings')?.persist?.load
  expect(load?.({ pageFit: 'width', dashboardListLayout: 1, tagGroupHierarchy: 2 })).toEqual({ pageFit: 'width' })
  expect(load?.(null)).toBeNull()
})

it.each([
  [null, false],
  ['', false],
  ['token', true],
])('is signed in with the token %o: %o', (token, expected) => {
  expect(isSignedIn(setAuthTokenState(store.getState(), token))).toBe(expected)
})
