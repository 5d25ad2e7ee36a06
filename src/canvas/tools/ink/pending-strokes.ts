import { useSyncExternalStore } from 'react'
import { Listeners } from '@/core/messaging/listeners'

let count = 0
const listeners = new Listeners()

function change(step: 1 | -1): void {
  count += step
  listeners.trigger()
}

/** A stroke has been drawn, but its markup is still being made. Call what this returns when it is saved or cancelled. */
export function addPendingInkStroke(): () => void {
  let isPending = true
  change(1)
  return () => {
    if (isPending) change(-1)
    isPending = false
  }
}

/** Leaving the document now would lose a stroke. */
export const hasPendingInkStrokes = (): boolean => count > 0
export const useHasPendingInkStrokes = (): boolean => useSyncExternalStore(listeners.add, hasPendingInkStrokes)

/** Settles when all that was drawn is on its page. */
export const untilInkIsKept = (): Promise<void> =>
  new Promise((resolve) => {
    const stop = listeners.add(check)
    function check() {
      if (count > 0) return
      stop()
      resolve()
    }
    check()
  })
