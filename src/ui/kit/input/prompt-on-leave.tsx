import { useEffect } from 'react'
import { useEventListener } from '@/core/hooks/effects'
import { useLatestRef } from '@/core/hooks/values'
import { getHistory, type HistoryAction, type PageLocation } from '@/core/navigation/browser-history'

type Question = string | ((next: PageLocation, action: HistoryAction) => string | true)

const keepPage = (event: Event) => event.preventDefault()

/** Asks before the page or the route is left. A function that answers `true` lets that navigation pass. */
export function PromptOnLeave({ when, message }: { when: boolean; message: Question }) {
  const question = useLatestRef(message)
  useEffect(() => {
    if (!when) return
    return getHistory().guard((next, action) => {
      const { current } = question
      const answer = typeof current === 'function' ? current(next, action) : current
      return answer === true || window.confirm(answer)
    })
  }, [when, question])
  useEventListener(when ? window : null, 'beforeunload', keepPage)
  return null
}
