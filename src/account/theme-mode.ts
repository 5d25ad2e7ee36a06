import { useSyncExternalStore } from 'react'
import { Listeners } from '@/core/messaging/listeners'
import { useStoreSelector } from '@/core/store/access'
import { getUserSetting } from './settings'

const darkness = window.matchMedia('(prefers-color-scheme: dark)')

function followDarkness(listener: () => void) {
  darkness.addEventListener('change', listener)
  return () => darkness.removeEventListener('change', listener)
}

let hostTheme: 'dark' | 'light' | undefined
const hostListeners = new Listeners()

/** The native window around the page has colours of its own. Some name them only after the first screen is there. */
export function setHostTheme(theme: 'dark' | 'light'): void {
  hostTheme = theme
  hostListeners.trigger()
}

/** Until the user chooses a theme, that of the host or the system holds. */
export function useThemeMode(): 'dark' | 'light' {
  const isSystemDark = useSyncExternalStore(followDarkness, () => darkness.matches)
  const ofHost = useSyncExternalStore(hostListeners.add, () => hostTheme)
  return useStoreSelector(getUserSetting('themeMode')) ?? ofHost ?? (isSystemDark ? 'dark' : 'light')
}
