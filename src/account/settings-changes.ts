import { debounce, serialQueue, singleFlight } from '@/core/async/calls'
import { HttpError, hasStatus, isPassingFailure } from '@/core/errors'
import { useStableCallback } from '@/core/hooks/callbacks'
import { getState, type Thunk, useStoreSelector } from '@/core/store/access'
import { mergeChanges } from '@/core/store/merge-changes'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { setAtPath } from '@/core/store/state-paths'
import { appResetAction, store } from '@/core/store/store'
import { likeStart } from '@/core/store/stored-values'
import { getCurrentUserId, getUserSettings, setSettings, type UserFields } from '@/core/user/current-user'
import { deepEqual } from '@/core/values/deep-equal'
import { fetchUserSettings, saveUserSettings } from '@/services/account'
import { messageCritical, messageInfo } from '@/ui/toasts/toasts-slice'
import { getIsCurrentUserAnonymous } from './profile'
import {
  DEFAULT_USER_SETTINGS,
  getUserSetting,
  getUserSettingsWithDefault,
  type UserSettings,
  unsentSettings,
  withDefaultSettings,
  withUnsent,
} from './settings'

/** On their way to the server and back, these are JSON in a text. */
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

const isGuest = () => getIsCurrentUserAnonymous(getState())

const isWithin = (path: string, outer: string) => path === outer || path.startsWith(`${outer}.`)

/** Holds at once. What belongs to an account is also kept until the server has it. */
function changeSetting(path: string, value: unknown): void {
  const loaded = getUserSettings(getState())
  if (loaded) setSettings(setAtPath(loaded, path, value))
  if (loaded && isGuest()) return
  const others = Object.entries(unsentSettings.getState()).filter(([other]) => !isWithin(other, path))
  unsentSettings.setState({ ...Object.fromEntries(others), [path]: value })
}

// ---- folders of tags ----

/** The tree goes up as a whole: so it is put into what other devices have made of it since. */
const FOLDERS = 'tagFolderHierarchy'

declare module '@/core/store/root-state' {
  interface RootState {
    savedTagFolders?: { readonly eTag: string; readonly folders: unknown }
  }
}

/** The folders as the server had them when they were last heard of */
const savedFolders = defineStore(store, {
  key: 'savedTagFolders',
  initialState: { eTag: '', folders: {} },
  persist: { load: (stored) => likeStart({ eTag: '', folders: {} as unknown }, stored) },
  reach: 'window',
})
savedFolders.handleExternalAction(
  appResetAction,
  savedFolders.mapState(() => ({ eTag: '', folders: {} })),
)

/** Puts what was changed here into what the server has now. */
function takeFolders(folders: unknown, eTag: string): void {
  const unsent = unsentSettings.getState()
  if (FOLDERS in unsent) {
    const merged = mergeChanges(savedFolders.getState().folders, unsent[FOLDERS], folders)
    unsentSettings.setState({ ...unsent, [FOLDERS]: merged })
  }
  savedFolders.setState({ eTag, folders })
}

// ---- from and to the server ----

/** A new account begins with what the guest had chosen. */
function takeAlongChoices(): UserFields {
  const chosen = Object.entries(getUserSettings(getState()) ?? {}).filter(
    ([key, value]) => !deepEqual(value, DEFAULT_USER_SETTINGS[key as keyof UserSettings]),
  )
  return { ...Object.fromEntries(chosen), ...unsentSettings.getState() }
}

declare module '@/core/store/root-state' {
  interface RootState {
    areSettingsOfGuest?: boolean
  }
}

/** Whoever signs in has those of the guest until the account's own have come. */
const ofGuest = defineStore(store, { key: 'areSettingsOfGuest', initialState: false, persist: true, reach: 'windows' })

/** Whether it is known what this user has chosen */
export const areSettingsLoaded = (state: RootState): boolean =>
  getUserSettings(state) !== null && (!ofGuest.getState(state) || getIsCurrentUserAnonymous(state))

/** What the server has, under what it hasn't yet. A guest's settings are only here. */
export const refreshUserSettings = singleFlight(async (): Promise<void> => {
  for (;;) {
    const userId = getCurrentUserId(getState())
    const answer = isGuest() ? undefined : await fetchUserSettings()
    // Whoever signed in meanwhile must not get another user's settings.
    if (userId !== getCurrentUserId(getState())) continue
    const known = answer ? fromServer(answer.settings) : (getUserSettings(getState()) ?? {})
    if (answer) takeFolders(known[FOLDERS] ?? {}, answer.eTag ?? '')
    const isNewAccount = answer !== undefined && Object.keys(known).length === 0
    if (isNewAccount) unsentSettings.setState(takeAlongChoices())
    const unsent = unsentSettings.getState()
    setSettings(withUnsent(withDefaultSettings(known), unsent))
    ofGuest.setState(!answer)
    if (!answer) unsentSettings.resetToInitialState()
    else if (Object.keys(unsent).length > 0) sendSoon().catch(() => undefined)
    return
  }
})

/** News from another device, or of what was sent from here */
export function onSettingsChanged({ settings, eTag }: { readonly settings: UserFields; readonly eTag: string }): void {
  const loaded = getUserSettings(getState())
  if (!loaded) return
  const changed = fromServer(settings)
  if (FOLDERS in changed) takeFolders(changed[FOLDERS], eTag)
  setSettings(withUnsent({ ...loaded, ...changed }, unsentSettings.getState()))
}

const inOrder = serialQueue()
/** Only what has changed: another device may have changed the rest. */
export const sendUnsentSettings = inOrder(async (): Promise<void> => {
  const sent = unsentSettings.getState()
  const keys = new Set(Object.keys(sent).map((path) => path.split('.')[0]))
  if (keys.size === 0 || isGuest()) return
  if (!getUserSettings(getState())) await refreshUserSettings()
  const settings = Object.entries(getUserSettings(getState()) ?? {}).filter(([key]) => keys.has(key))
  const extras = { ifMatch: keys.has(FOLDERS) ? savedFolders.getState().eTag : undefined }
  try {
    const { eTag = '' } =
      (await saveUserSettings({ settings: toServer(Object.fromEntries(settings)) }, null, null, extras)) ?? {}
    if (keys.has(FOLDERS)) savedFolders.setState({ eTag, folders: sent[FOLDERS] })
  } catch (failure) {
    if (!hasStatus(failure, 412)) throw failure
    // Another device has changed the folders: they are joined, and go with the next try.
    await refreshUserSettings()
    return
  }
  const left = Object.entries(unsentSettings.getState()).filter(([path, value]) => sent[path] !== value)
  unsentSettings.setState(Object.fromEntries(left))
})

/** Whoever tries out a setting changes it several times. */
const SEND_DELAY_MS = 1000
const sendSoon = debounce(sendUnsentSettings, SEND_DELAY_MS)

const waiting: (() => void)[] = []
let stopWaiting: (() => void) | undefined

/** Calls back as soon as the settings are there: at once, or when they have been fetched. */
export function whenSettingsLoaded(run: () => void): void {
  if (areSettingsLoaded(getState())) {
    run()
    return
  }
  waiting.push(run)
  stopWaiting ??= store.subscribe(() => {
    if (!areSettingsLoaded(getState())) return
    stopWaiting?.()
    stopWaiting = undefined
    for (const waitingRun of waiting.splice(0)) waitingRun()
  })
}

/** Changes what the user doesn't see. It goes to the account with the next change of a setting, or at the next start. */
export const setUserSettingPathAction =
  (path: string | readonly string[], value: unknown): Thunk =>
  () =>
    changeSetting(typeof path === 'string' ? path : path.join('.'), value)

/** Changes a setting at once; the account hears of it a little later. */
export const setUserSettingAction =
  <K extends keyof UserSettings>(key: K, value: UserSettings[K]): Thunk =>
  () => {
    changeSetting(key, value)
    sendSoon().catch(() => undefined)
  }

/** Takes back what the server has refused, but nothing that the user has changed since. */
function takeBack(changed: UserFields, previous: UserFields): void {
  const refused = Object.keys(changed).filter((key) => unsentSettings.getState()[key] === changed[key])
  for (const key of refused) changeSetting(key, previous[key])
  const left = Object.entries(unsentSettings.getState()).filter(([path]) => !refused.includes(path))
  unsentSettings.setState(Object.fromEntries(left))
}

const ABOUT = { messageId: 'settings' }
const isRefused = (failure: unknown) => HttpError.is(failure) && !isPassingFailure(failure)

/** Changes settings and saves them with the account now. */
export const updateUserSettingsAction =
  (partial: Partial<UserSettings>): Thunk<Promise<void>> =>
  () => {
    const changed = Object.fromEntries(Object.entries(partial).filter(([key]) => !LEGACY_KEYS.includes(key)))
    const previous = getUserSettingsWithDefault(getState())
    for (const [key, value] of Object.entries(changed)) changeSetting(key, value)
    const saved = sendUnsentSettings().catch((failure: unknown) => {
      if (isRefused(failure)) {
        takeBack(changed, previous)
        messageCritical('updating settings', failure)
      } else messageInfo('This setting holds here. Your account gets it as soon as it can be reached.', ABOUT)
      throw failure
    })
    // Callers that don't wait needn't catch it again.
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
