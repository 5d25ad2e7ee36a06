import { useEffect } from 'react'
import { onLeaving } from '../messaging/leaving'
import { useWindowEvent } from './effects'
import { useLatestRef } from './values'

/**
 * Calls when the user looks elsewhere, and when the page is closed: others shall see by then what can stand on its page by
 * itself. Unless the page is closed, the user may go on with it.
 */
export function useLeaving(keep: (isClosing: boolean) => void): void {
  const latest = useLatestRef(keep)
  useEffect(() => onLeaving((isClosing) => latest.current(isClosing)), [latest])
  useWindowEvent('blur', () => keep(false))
}

let screensWithin = 0

/** Along a toolbar, or by a finger that wants to take something along, the swipe back would lead out of what is open. */
export function useSwipesWithin(): void {
  useEffect(() => {
    const { style } = document.documentElement
    screensWithin += 1
    style.overscrollBehaviorX = 'none'
    return () => {
      // A dialog still fades away when the document below it has gone, or another one has come.
      screensWithin -= 1
      if (screensWithin === 0) style.overscrollBehaviorX = ''
    }
  }, [])
}
