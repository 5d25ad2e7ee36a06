import { useSyncExternalStore } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { getUserSetting } from './settings'

const darkness = window.matchMedia('(prefers-color-scheme: dark)')

function followDarkness(listener: () => void) {
  darkness.addEventListener('change', listener)
  return () => darkness.removeEventListener('change', listener)
}

/** Until the user chooses a theme, that of the system holds. */
export function useThemeMode(): 'dark' | 'light' {
  const isSystemDark = useSyncExternalStore(followDarkness, () => darkness.matches)
  return useStoreSelector(getUserSetting('themeMode')) ?? (isSystemDark ? 'dark' : 'light')
}
