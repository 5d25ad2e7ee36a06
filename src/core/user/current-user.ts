import { appConfig } from '../platform/environment'
import type { Thunk } from '../store/access'
import { intentRegistry, registerStartValue } from '../store/intents'
import type { RootState } from '../store/root-state'
import { defineStore } from '../store/slices'
import { appResetAction, store } from '../store/store'
import { checkedOr } from '../store/stored-values'
import { hasFields, isText } from '../values/checks'

/** What the server tells about a user; the account's own modules know the further fields. */
export interface UserRecord {
  id: string
  firstName?: string | null
  lastName?: string | null
  /** Address of a picture */
  avatar?: string | null
  [field: string]: unknown
}
export type UserFields = Record<string, unknown>

declare module '../store/root-state' {
  interface RootState {
    currentUser?: UserRecord | null
    userStatistics?: UserFields | null
    userSettings?: UserFields | null
    userLocalSettings?: UserFields
    /** The sign-in token; null when signed out. Never saved. */
    authToken: string | null
  }
  interface CentralActions {
    authTokenSet: [authToken: string | null]
  }
}

/** Stands for nobody signed in. */
export const GUEST_USER: UserRecord = { id: 'guest' }

registerStartValue('authToken', null, { persist: false, reach: 'window' })

const isRecord = hasFields({})
const persistRecord = { load: checkedOr(null, isRecord) }

const currentUser = defineStore(store, {
  key: 'currentUser',
  initialState: null,
  persist: { load: checkedOr(null, hasFields({ id: isText })) },
  reach: 'devices',
})
const userStatistics = defineStore(store, {
  key: 'userStatistics',
  initialState: null,
  persist: persistRecord,
  reach: 'devices',
})
const userSettings = defineStore(store, {
  key: 'userSettings',
  initialState: null,
  persist: {
    load(stored) {
      const all = stored ? persistRecord.load(stored) : null
      if (!all) return null
      // Earlier versions kept these two with the settings.
      const { dashboardListLayout: _layout, tagGroupHierarchy: _hierarchy, ...settings } = all as UserFields
      return settings
    },
  },
  reach: 'devices',
})
const userLocalSettings = defineStore(store, {
  key: 'userLocalSettings',
  initialState: {},
  persist: true,
  reach: 'windows',
})

export const setCurrentUser = currentUser.defineSliceAction('setCurrentUser', (_, user: UserRecord | null) => user)
/** @public */
export const setStatistics = userStatistics.defineSliceAction(
  'setStatistics',
  (_, statistics: UserFields | null) => statistics,
)
export const setSettings = userSettings.defineSliceAction('setSettings', (_, settings: UserFields | null) => settings)
userSettings.handleExternalAction(
  appResetAction,
  userSettings.mapState(() => null),
)
export const setLocalSettings = userLocalSettings.defineSliceAction(
  'setLocalSettings',
  (_, settings: UserFields) => settings,
)

export const getCurrentUserRecord = (state: RootState): UserRecord | null => currentUser.getState(state)
export const getCurrentUser = (state: RootState): UserRecord => getCurrentUserRecord(state) ?? GUEST_USER
export const getCurrentUserId = (state: RootState): string => getCurrentUser(state).id
/** @public */
export const getUserStatistics = (state: RootState): UserFields | null => userStatistics.getState(state)
export const getUserSettings = (state: RootState): UserFields | null => userSettings.getState(state)
export const getUserLocalSettings = (state: RootState): UserFields => userLocalSettings.getState(state)
/** Settings that stay on this device */
export const selectUserLocalSetting = (key: string) => (state: RootState) => getUserLocalSettings(state)[key]
const mergeUserLocalSettings =
  (settings: UserFields): Thunk =>
  (dispatch, getState) => {
    dispatch(setLocalSettings.toBeDispatched({ ...getUserLocalSettings(getState()), ...settings }))
  }
export const setUserLocalSetting = (key: string, value: unknown) => mergeUserLocalSettings({ [key]: value })

export const selectAuthToken = (state: RootState): string | null => state.authToken
export const setAuthTokenState = (state: RootState, authToken: string | null): RootState => ({ ...state, authToken })
intentRegistry.handler('authTokenSet', setAuthTokenState)
export const isSignedIn = (state: RootState): boolean => Boolean(state.authToken)
export const isGuestUserId = (userId: string): boolean => userId === GUEST_USER.id

/** Staff see developer tools and unfinished features. Anybody may sign up with an address that isn't theirs. */
export function isStaff({ email, emailConfirmed }: UserRecord): boolean {
  const domain = appConfig.staffEmailDomain
  return domain !== '' && typeof email === 'string' && email.endsWith(`@${domain}`) && emailConfirmed !== false
}
