import { useSyncExternalStore } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { getUserSetting } from './settings'

const darkness = window.matchMedia('(prefers-color-scheme: dark)')

function followDarkness(listener: () => void) {
  darkness.addEventListener('change', listener)
  return () => darkness.removeEventListener('change', listener)
}

let hostTheme: 'dark' | 'light' | undefined

/** The native window around the page has colours of its own. Called before the first screen. */
export function setHostTheme(theme: 'dark' | 'light'): void {
  hostTheme = theme
}

/** Until the user chooses a theme, that of the host or the system holds. */
export function useThemeMode(): 'dark' | 'light' {
  const isSystemDark = useSyncExternalStore(followDarkness, () => darkness.matches)
  return useStoreSelector(getUserSetting('themeMode')) ?? hostTheme ?? (isSystemDark ? 'dark' : 'light')
}
