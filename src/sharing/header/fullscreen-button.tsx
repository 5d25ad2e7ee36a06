import { useSyncExternalStore } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'

function follow(listener: () => void) {
  document.addEventListener('fullscreenchange', listener)
  return () => document.removeEventListener('fullscreenchange', listener)
}

export function toggleFullscreen(): void {
  const change = document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen()
  change.catch((failure) => console.warn('The browser keeps its window as it is', failure))
}

/** The page on the whole screen, and back */
export function FullscreenButton() {
  const isFull = useSyncExternalStore(follow, () => document.fullscreenElement !== null)
  if (!document.fullscreenEnabled) return null
  return (
    <IconButton
      label={isFull ? 'Leave full screen' : 'Full screen'}
      icon={isFull ? ICON_DEFINITIONS.minimize : ICON_DEFINITIONS.maximize}
      onClick={toggleFullscreen}
    />
  )
}
