import { useEffect } from 'react'
import { getHistory } from '@/core/navigation/browser-history'
import { useHasPendingInkStrokes } from '../tools/ink/pending-strokes'

const QUESTION =
  'An ink stroke is still being processed. Leaving now will discard it. Press Cancel to stay and try again, or OK to discard the stroke and leave.'

/** Asks before the user leaves while a stroke would be lost. */
export function useLeaveGuard(): void {
  const isBusy = useHasPendingInkStrokes()
  useEffect(() => {
    if (!isBusy) return
    const onBeforeUnload = (event: BeforeUnloadEvent) => event.preventDefault()
    window.addEventListener('beforeunload', onBeforeUnload)
    const stop = getHistory().guard((next, action) => {
      const isHere = !next.pathname || next.pathname === getHistory().location.pathname
      // The viewer itself writes the page's number into the address.
      return (action === 'REPLACE' && isHere) || window.confirm(QUESTION)
    })
    return () => {
      window.removeEventListener('beforeunload', onBeforeUnload)
      stop()
    }
  }, [isBusy])
}
