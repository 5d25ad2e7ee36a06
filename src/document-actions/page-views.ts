import { useEffect } from 'react'
import { trackEvent } from '@/account/usage-events'
import { getState } from '@/core/store/access'
import { countListedDocuments, getDocumentEntries } from '@/documents/store/documents-slice'
import { getTabs } from '@/documents/store/tabs'

const DELAY_MS = 3000

/** Counts that a screen was seen, and how many documents there were. */
export function usePageViewAnalytics(eventName: string): void {
  useEffect(() => {
    const state = getState()
    const { all, cloud } = countListedDocuments(getDocumentEntries(state))
    const counts = { localfilescount: all - cloud, cloudfilescount: cloud, docsopencount: getTabs(state).length }
    // Whoever leaves at once has been here, too.
    setTimeout(() => trackEvent(eventName, counts), DELAY_MS)
  }, [eventName])
}
