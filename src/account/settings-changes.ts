import { serialQueue, singleFlight } from '@/core/async/calls'
import { useStableCallback } from '@/core/hooks/callbacks'
import { getState, type Thunk, useStoreSelector } from '@/core/store/access'
import { setAtPath } from '@/core/store/state-paths'
import { store } from '@/core/store/store'
import {
  clearSettings,
  getCurrentUserId,
  getUserSettings,
  setSettings,
  type UserFields,
} from '@/core/user/current-user'
import { mergeDeep } from '@/core/values/records'
import { fetchUserSettings, saveUserSettings } from '@/services/account'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import { getIsCurrentUserAnonymous } from './profile'
import { earlySettings, getUserSetting, type UserSettings, withDefaultSettings } from './settings'

/** The server keeps these as texts. */
const JSON_KEYS = ['analyticsEvents', 'documentSettings', 'userBannerSettings', 'tagFolderHierarchy']
/** Earlier versions kept these with the settings, and some servers still send them. */
const LEGACY_KEYS = ['dashboardListLayout', 'tagGroupHierarchy']
const NEVER_SENT = [...LEGACY_KEYS, 'toolbarPosition']

function fromServer(settings: UserFields): UserFields {
  const read = ([key, value]: [string, unknown]): [string, unknown][] => {
    if (LEGACY_KEYS.includes(key)) return []
    if (value === 'true' || value === 'false') return [[key, value === 'true']]
    if (!JSON_KEYS.includes(key) || typeof value !== 'string') return [[key, value]]
    try {
      return [[key, JSON.parse(value)]]
    } catch {
      // One damaged setting falls back to its default; the others are still good.
      return []
    }
  }
  return Object.fromEntries(Object.entries(settings).flatMap(read))
}

function toServer(settings: UserFields): UserFields {
  const sent = Object.entries(settings).filter(([key]) => !NEVER_SENT.includes(key))
  return Object.fromEntries(sent.map(([key, value]) => [key, JSON_KEYS.includes(key) ? JSON.stringify(value) : value]))
}

/** The settings where changes go: the loaded ones, or those that wait for them. */
function changeSettings(change: (settings: UserFields) => UserFields): void {
  const loaded = getUserSettings(getState())
  if (loaded) setSettings(change(loaded))
  else earlySettings.setState(change(earlySettings.getState()))
}

/** Resolves to the settings as they were on the server. */
const loadSettings = singleFlight(async (): Promise<UserFields> => {
  for (;;) {
    const userId = getCurrentUserId(getState())
    const answer = getIsCurrentUserAnonymous(getState()) ? undefined : await fetchUserSettings()
    // Whoever signed in meanwhile must not get another user's settings.
    if (userId !== getCurrentUserId(getState())) continue
    const settings = withDefaultSettings(fromServer(answer?.settings ?? {}))
    setSettings(mergeDeep(settings, earlySettings.getState()))
    earlySettings.resetToInitialState()
    return settings
  }
})

export const requireUserSettingsAction = (): Thunk<Promise<void>> => async () => {
  if (!getUserSettings(getState())) await loadSettings()
}

const waiting: (() => void)[] = []
let stopWaiting: (() => void) | undefined

/** Calls back as soon as the settings are there: at once, or when they have been fetched. */
export function whenSettingsLoaded(run: () => void): void {
  if (getUserSettings(getState())) {
    run()
    return
  }
  waiting.push(run)
  stopWaiting ??= store.subscribe(() => {
    if (!getUserSettings(getState())) return
    stopWaiting?.()
    stopWaiting = undefined
    for (const waitingRun of waiting.splice(0)) waitingRun()
  })
}

export const clearUserSettingsAction = (): Thunk => () => {
  earlySettings.resetToInitialState()
  clearSettings()
}

/** Changes a setting on this device only. */
export const setUserSettingPathAction =
  (path: string | readonly string[], value: unknown): Thunk =>
  () =>
    changeSettings((settings) => setAtPath(settings, path, value))

export const setUserSettingAction = <K extends keyof UserSettings>(key: K, value: UserSettings[K]): Thunk =>
  setUserSettingPathAction([key], value)

/** Takes back a change whose saving failed, but nothing that the user has changed since. */
function takeBack(changed: UserFields, previous: UserFields): void {
  changeSettings((settings) => {
    const restored = { ...settings }
    for (const [key, value] of Object.entries(changed)) {
      if (restored[key] !== value) continue
      if (key in previous) restored[key] = previous[key]
      else delete restored[key]
    }
    return restored
  })
}

const inOrder = serialQueue()
const sendSettings = inOrder(async (changed: UserFields, previous: UserFields) => {
  try {
    await saveUserSettings({ settings: toServer(getUserSettings(getState()) ?? {}) })
  } catch (failure) {
    takeBack(changed, previous)
    throw failure
  }
})

async function saveSettings(changed: UserFields): Promise<void> {
  const loaded = getUserSettings(getState())
  const early = earlySettings.getState()
  changeSettings((settings) => ({ ...settings, ...changed }))
  let previous = loaded
  try {
    // Nothing may be sent before the first fetch: it would replace all that the server holds.
    previous ??= await loadSettings()
  } catch (failure) {
    takeBack(changed, early)
    throw failure
  }
  if (!getIsCurrentUserAnonymous(getState())) await sendSettings(changed, previous)
}

/** Changes settings at once and saves them with the account. */
export const updateUserSettingsAction =
  (partial: Partial<UserSettings>): Thunk<Promise<void>> =>
  () => {
    const changed = Object.fromEntries(Object.entries(partial).filter(([key]) => !LEGACY_KEYS.includes(key)))
    const saved = saveSettings(changed).catch((failure: unknown) => {
      messageCritical('updating settings', failure)
      throw failure
    })
    // The user has been told; callers that don't wait needn't catch it again.
    saved.catch(() => undefined)
    return saved
  }

export const updateLayoutSizeAction = (dashboardLayoutSize: string) => updateUserSettingsAction({ dashboardLayoutSize })
export const updateGridSizeAction = (gridSize: number) => updateUserSettingsAction({ gridSize })

/** A setting as a component's state, kept on this device. */
export function useUserSettingsState<K extends keyof UserSettings>(
  key: K,
): [value: UserSettings[K], setValue: (value: UserSettings[K]) => void] {
  const value = useStoreSelector(getUserSetting(key))
  const setValue = useStableCallback((next: UserSettings[K]) => store.dispatch(setUserSettingAction(key, next)))
  return [value, setValue]
}
