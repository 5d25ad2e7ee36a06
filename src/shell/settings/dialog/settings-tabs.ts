import { getHistory, replaceLocation, withSearchParams } from '@/core/navigation/browser-history'
import { matchesPath, rootRoute, settingsRoute } from '@/core/navigation/routes'
import { uiSet } from '@/core/store/ui-state'

interface TabTexts {
  readonly title: string
  readonly subtitle: string
}

/** Each has its name in the address: "?settingsTab=personal" */
export const SETTINGS_TABS = {
  personal: { title: 'Personal information', subtitle: 'Update profile information' },
  activeUsers: { title: 'Active', subtitle: 'People who can use the application now' },
  disabledUsers: { title: 'Disabled', subtitle: 'Former members, who keep their accounts and documents' },
  invitedUsers: { title: 'Invited', subtitle: 'People who haven’t accepted their invitation yet' },
  appSettings: { title: 'View and layout', subtitle: 'Preferences for your best experience' },
} as const satisfies Record<string, TabTexts>

export type SettingsTab = keyof typeof SETTINGS_TABS
export type DirectoryTab = 'activeUsers' | 'disabledUsers' | 'invitedUsers'

export const isDirectoryTab = (tab: SettingsTab): tab is DirectoryTab => tab.endsWith('Users')

interface Address {
  readonly pathname: string
  readonly search: string
}

const isSettingsPage = (address: Address) => matchesPath(address, settingsRoute.route(), { exact: true })

export function tabOfAddress(address: Address): SettingsTab | undefined {
  const name = new URLSearchParams(address.search).get('settingsTab')
  if (name && Object.hasOwn(SETTINGS_TABS, name)) return name as SettingsTab
  return isSettingsPage(address) ? 'appSettings' : undefined
}

export const goToTab = (settingsTab: SettingsTab): void => replaceLocation(withSearchParams({ settingsTab }))

/** The address must no longer ask for what is closed. Whoever has typed something may prefer to stay. */
export function closeSettings(address: Address): void {
  if (!tabOfAddress(address)) {
    if (!getHistory().mayLeave()) return
  } else {
    const params = withSearchParams({ settingsTab: undefined, selectedOrganization: undefined })
    replaceLocation(isSettingsPage(address) ? rootRoute() : params)
    if (tabOfAddress(getHistory().location)) return
  }
  uiSet('settingsModalOpen', false)
}
