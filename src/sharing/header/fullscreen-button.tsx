import { useSyncExternalStore } from 'react'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import type { KeyCommand } from '@/ui/commands/command'
import { useCommandKeys } from '@/ui/commands/command-keys'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'

function follow(listener: () => void) {
  document.addEventListener('fullscreenchange', listener)
  return () => document.removeEventListener('fullscreenchange', listener)
}

function toggleFullscreen(): void {
  const change = document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen()
  change.catch((failure) => console.warn('The browser keeps its window as it is', failure))
}

const FULL_SCREEN: KeyCommand = {
  id: 'full screen',
  label: '!Full screen',
  shortcuts: [keyboardShortcuts.enterFullScreen],
  run: toggleFullscreen,
}
const KEYS = document.fullscreenEnabled ? [FULL_SCREEN] : []

/** The page on the whole screen, and back */
export function FullscreenButton() {
  const isFull = useSyncExternalStore(follow, () => document.fullscreenElement !== null)
  useCommandKeys(KEYS, {})
  if (!document.fullscreenEnabled) return null
  return (
    <IconButton
      label={isFull ? 'Leave full screen' : 'Full screen'}
      icon={isFull ? ICON_DEFINITIONS.minimize : ICON_DEFINITIONS.maximize}
      shortcut={keyboardShortcuts.enterFullScreen}
      onClick={toggleFullscreen}
    />
  )
}
