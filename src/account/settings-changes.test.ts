import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { HttpError } from '@/core/errors'
import { getState } from '@/core/store/access'
import { appResetAction, setWholeState, store } from '@/core/store/store'
import {
  getUserSettings,
  setAuthTokenState,
  setCurrentUser,
  setSettings,
  type UserFields,
} from '@/core/user/current-user'
import { fetchUserSettings, saveUserSettings } from '@/services/account'
import { setAuthHooks } from '@/services/http-client'
import { getGridSize, getLayout, getUserSetting } from './settings'
import {
  onSettingsChanged,
  refreshUserSettings,
  sendUnsentSettings,
  setUserSettingAction,
  updateUserSettingsAction,
  whenSettingsLoaded,
} from './settings-changes'
import {
  ANALYTICS_SAVE_DELAY,
  getAnalyticsCounter,
  identifyAnalyticsUser,
  incrementAnalyticsCounter,
  sendToolUsage,
  setAnalyticsClients,
  trackEvent,
} from './usage-events'

vi.mock('@/services/account')
const fetched = vi.mocked(fetchUserSettings)
const saved = vi.mocked(saveUserSettings)
const setting = (key: Parameters<typeof getUserSetting>[0]) => getUserSetting(key)(getState())
const { dispatch } = store

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  dispatch(appResetAction())
  setCurrentUser({ id: 'ada', email: 'ada@example.com' })
  fetched.mockResolvedValue({ settings: {} })
  saved.mockResolvedValue(null)
})
afterEach(() => {
  vi.resetAllMocks()
  vi.useRealTimers()
})

test('reads what the server keeps as texts, and gives the rest its default', async () => {
  fetched.mockResolvedValue({
    settings: {
      snapToContent: 'false',
      documentSettings: '{"grid":"dots"}',
      tagFolderHierarchy: '{damaged',
      dashboardListLayout: 'old',
      gridSize: 'abc',
      dashboardLayoutSize: 'grid_sm',
    },
  })
  await refreshUserSettings()
  expect(setting('snapToContent')).toBe(false)
  expect(setting('documentSettings')).toMatchObject({ grid: 'dots', color: 'white' })
  expect(setting('tagFolderHierarchy')).toEqual({})
  expect(setting('pageFit')).toBe('page')
  expect(getGridSize(getState())).toBe(230)
  expect(getLayout(getState())).toEqual({ type: 'grid', size: 'sm', value: 'grid_sm' })
  expect(getUserSettings(getState())).not.toHaveProperty('dashboardListLayout')
})

test('whoever signs in is asked what they have chosen, not what the guest had', async () => {
  setCurrentUser(null)
  await refreshUserSettings()
  setCurrentUser({ id: 'ada', email: 'ada@example.com' })
  const seen: unknown[] = []
  whenSettingsLoaded(() => seen.push(setting('autoSync')))
  expect(seen).toEqual([])
  fetched.mockResolvedValue({ settings: { autoSync: 'false' } })
  await refreshUserSettings()
  expect(seen).toEqual([false])
})

test('a change made before the settings arrive survives them and replaces none of them', async () => {
  fetched.mockResolvedValue({ settings: { pageFit: 'width', pageLayout: 'double' } })
  dispatch(setUserSettingAction('pageFit', 'height'))
  expect([setting('pageFit'), getUserSettings(getState())]).toEqual(['height', null])
  await dispatch(updateUserSettingsAction({ gridSize: 300 }))
  expect(saved).toHaveBeenCalledTimes(1)
  // Another device may have changed the rest since.
  expect(saved.mock.lastCall?.[0]?.settings).toEqual({ pageFit: 'height', gridSize: 300 })
  expect(setting('pageLayout')).toBe('double')
})

test('changes of somebody who signs out before the settings arrive are not taken over by the next user', async () => {
  dispatch(setUserSettingAction('pageFit', 'height'))
  dispatch(appResetAction())
  await refreshUserSettings()
  expect(setting('pageFit')).toBe('page')
})

test('what changed without a connection holds here, and is sent when there is one again', async () => {
  fetched.mockRejectedValueOnce(new Error('offline'))
  dispatch(setUserSettingAction('pageFit', 'height'))
  await expect(dispatch(updateUserSettingsAction({ tagFolderHierarchy: { b: 1 } }))).rejects.toThrow('offline')
  expect(saved).not.toHaveBeenCalled()
  expect(setting('pageFit')).toBe('height')

  fetched.mockResolvedValue({ settings: { pageFit: 'width', themeMode: 'dark', tagFolderHierarchy: '{"a":1,"b":0}' } })
  await refreshUserSettings()
  expect([setting('pageFit'), setting('themeMode'), setting('tagFolderHierarchy')]).toEqual([
    'height',
    'dark',
    // Folders that another device has made stay.
    { a: 1, b: 1 },
  ])
  await sendUnsentSettings()
  expect(saved.mock.lastCall?.[0]?.settings).toEqual({ pageFit: 'height', tagFolderHierarchy: '{"a":1,"b":1}' })
  await sendUnsentSettings()
  expect(saved).toHaveBeenCalledTimes(1)
})

test('folders that two devices make at the same time are all there', async () => {
  fetched.mockResolvedValueOnce({ settings: { tagFolderHierarchy: '{"a":{},"gone":{}}' }, eTag: '"1"' })
  await refreshUserSettings()
  saved.mockRejectedValueOnce(new HttpError(412, 'Precondition Failed', null))
  fetched.mockResolvedValue({ settings: { tagFolderHierarchy: '{"a":{},"theirs":{}}' }, eTag: '"2"' })
  await dispatch(updateUserSettingsAction({ tagFolderHierarchy: { a: { inner: {} }, gone: {} } }))
  await sendUnsentSettings()
  expect(saved.mock.calls.map(([, , , extras]) => extras?.ifMatch)).toEqual(['"1"', '"2"'])
  expect(saved.mock.lastCall?.[0]?.settings).toEqual({ tagFolderHierarchy: '{"a":{"inner":{}},"theirs":{}}' })
  onSettingsChanged({ settings: { tagFolderHierarchy: '{"last":{}}', pageFit: 'width' }, eTag: '"3"' })
  expect([setting('tagFolderHierarchy'), setting('pageFit')]).toEqual([{ last: {} }, 'width'])
})

test('what the server refuses is taken back, and nothing else', async () => {
  setSettings({ pageFit: 'page', pageLayout: 'single' })
  saved.mockRejectedValueOnce(new HttpError(400, 'Bad Request', null))
  const failing = dispatch(updateUserSettingsAction({ pageFit: 'width', pageLayout: 'double' }))
  dispatch(setUserSettingAction('pageLayout', 'triple'))
  dispatch(setUserSettingAction('showUndoRedo', true))
  await expect(failing).rejects.toThrow('400')
  expect(getUserSettings(getState())).toEqual({ pageFit: 'page', pageLayout: 'triple', showUndoRedo: true })
  await sendUnsentSettings()
  expect(saved.mock.lastCall?.[0]?.settings).toEqual({ pageLayout: 'triple', showUndoRedo: true })
})

test('a new account begins with what the guest had chosen', async () => {
  setCurrentUser(null)
  await refreshUserSettings()
  dispatch(setUserSettingAction('toolbarPlacement', 'left'))
  setCurrentUser({ id: 'new', email: 'new@example.com' })
  await refreshUserSettings()
  await sendUnsentSettings()
  expect(saved.mock.lastCall?.[0]?.settings).toEqual({ toolbarPlacement: 'left' })
})

test("a guest's settings stay on this device", async () => {
  setCurrentUser(null)
  await dispatch(updateUserSettingsAction({ gridSize: 300 }))
  expect(setting('gridSize')).toBe(300)
  expect([fetched.mock.calls, saved.mock.calls]).toEqual([[], []])
})

test('an event that counts is sent once, at its threshold, and saved later', async () => {
  vi.useFakeTimers()
  const logEvent = vi.fn()
  const pixel = vi.fn()
  setAnalyticsClients({ product: { logEvent }, pixel })
  const counted = { QuilloryPDF: { UseNote: { onceOnly: true, threshold: 5, count: 3 } } }
  fetched.mockResolvedValue({ settings: { analyticsEvents: JSON.stringify(counted) } })

  expect(trackEvent('QuilloryPDF.UseNote', { early: true })).toBe(true)
  expect(logEvent).not.toHaveBeenCalled()
  await refreshUserSettings()
  trackEvent('QuilloryPDF.UseNote', { page: 2 })
  trackEvent('QuilloryPDF.UseNote')
  expect(logEvent.mock.calls).toEqual([['QuilloryPDF.UseNote', { page: 2 }]])
  expect(getAnalyticsCounter('QuilloryPDF.UseNote')?.count).toBe(5)

  trackEvent('activation.cloudaccount.created', { a: 1 })
  expect(pixel).toHaveBeenCalledExactlyOnceWith('track', 'CompleteRegistration', { a: 1 })
  expect(trackEvent('QuilloryPDF.PageView')).toBe(false)

  incrementAnalyticsCounter('QuilloryPDF.webHasCustomizedTool')
  incrementAnalyticsCounter('QuilloryPDF.webHasCustomizedTool')
  await vi.advanceTimersByTimeAsync(ANALYTICS_SAVE_DELAY - 1)
  expect(saved).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(saved).toHaveBeenCalledTimes(1)
  const sent = saved.mock.lastCall?.[0]?.settings as UserFields
  expect(JSON.parse(String(sent.analyticsEvents)).QuilloryPDF).toMatchObject({
    UseNote: { count: 5 },
    webHasCustomizedTool: { count: 1 },
  })
})

test('how much tools are used is told of a user; by mail only of one who signed in', async () => {
  const identify = vi.fn()
  const push = vi.fn()
  setAnalyticsClients({ product: { logEvent: vi.fn(), identify }, mail: { push } })
  const counted = { QuilloryPDF: { webEraserCount: { count: 3 }, webHasCustomizedTool: { count: 1 } } }
  fetched.mockResolvedValue({ settings: { analyticsEvents: JSON.stringify(counted) } })
  await refreshUserSettings()

  const ids = { id: 'mara', deviceId: 'laptop' }
  const counts = { webDefaultPenCount: 0, webEraserCount: 3 }
  sendToolUsage(ids)
  expect(identify).toHaveBeenCalledExactlyOnceWith({
    ...counts,
    webHasCustomizedTool: true,
    webHasAddedToolToToolbar: false,
  })
  expect(push).not.toHaveBeenCalled()

  setWholeState(setAuthTokenState(getState(), 'token'))
  sendToolUsage(ids)
  const texts = { webHasCustomizedTool: 'true', webHasAddedToolToToolbar: 'false' }
  expect(push).toHaveBeenCalledExactlyOnceWith(['user', { ...ids, ...counts, ...texts }])
  setWholeState(setAuthTokenState(getState(), null))
})

test('analytics know an account by a name of their own', async () => {
  vi.useFakeTimers()
  const setUser = vi.fn()
  setAnalyticsClients({ product: { logEvent: vi.fn(), setUser } })
  const tokens = [`x.${btoa('{"aid":"4711"}')}.y`, 'damaged']
  for (const token of tokens) {
    setAuthHooks({ getAuthToken: async () => token })
    identifyAnalyticsUser({ isLoggedIn: true })
    await vi.advanceTimersByTimeAsync(2000)
  }
  identifyAnalyticsUser({ isLoggedIn: false })
  await vi.advanceTimersByTimeAsync(2000)
  expect(setUser.mock.calls.map(([{ userId }]) => userId)).toEqual(['4711', 'Anonymous', null])
})
