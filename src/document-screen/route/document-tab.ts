import { useLayoutEffect } from 'react'
import { useDocumentEvent } from '@/core/hooks/effects'
import { useSearchParams } from '@/core/hooks/subscriptions'
import { getState } from '@/core/store/access'
import { newId } from '@/core/values/ids'
import { addActiveTab, getTabs, setActiveTab } from '@/documents/store/tabs'

/** Shows the document's tab, in a new one if it has none; the address may name which one. */
function showDocumentTab(documentId: string, wantedId?: string | null): void {
  const tab = getTabs(getState()).find((entry) => entry.documentId === documentId)
  if (tab) setActiveTab(tab.id)
  else addActiveTab({ id: wantedId ?? newId(), documentId })
}

/** A document that was never shown has no tab: it may prove to be none. */
export function useDocumentTab(documentId: string, isOpen: boolean): void {
  const wantedId = useSearchParams().get('tab')
  // Before the viewer's own effects: until then, the tab of the document before counts as the one that is shown.
  useLayoutEffect(() => {
    if (isOpen) showDocumentTab(documentId, wantedId)
  }, [documentId, isOpen, wantedId])
  // Another window may have closed it: all have the same tabs.
  useDocumentEvent('visibilitychange', () => {
    if (isOpen && document.visibilityState === 'visible') showDocumentTab(documentId)
  })
}
