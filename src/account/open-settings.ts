import { replaceLocation, withSearchParams } from '@/core/navigation/browser-history'
import { uiSet } from '@/core/store/ui-state'

/** Opens the settings where they were left, or at a tab. */
export function openSettings(tab?: 'personal' | 'appSettings'): void {
  if (tab) replaceLocation(withSearchParams({ settingsTab: tab }))
  uiSet('settingsModalOpen', true)
}
