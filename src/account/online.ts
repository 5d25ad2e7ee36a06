import { useSyncExternalStore } from 'react'

function follow(listener: () => void) {
  window.addEventListener('online', listener)
  window.addEventListener('offline', listener)
  return () => {
    window.removeEventListener('online', listener)
    window.removeEventListener('offline', listener)
  }
}

/** Whether the browser has a network */
export const useIsOnline = (): boolean => useSyncExternalStore(follow, () => navigator.onLine)
