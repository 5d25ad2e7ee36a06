import { pushLocation } from '@/core/navigation/browser-history'
import { documentRoute, rootRoute } from '@/core/navigation/routes'
import { dispatch, getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { getActiveTab, getTabs, removeTab } from '@/documents/store/tabs'

/** Where closing a document leads: to the tab before its own, or to the one that was shown when it has none */
export function nextDocumentId(state: RootState, documentId: string): string | undefined {
  const tabs = getTabs(state)
  const index = tabs.findIndex((tab) => tab.documentId === documentId)
  const next = index < 0 ? (getActiveTab(state) ?? tabs.at(-1)) : (tabs[index - 1] ?? tabs.at(-1))
  return next?.documentId === documentId ? undefined : next?.documentId
}

export function closeDocument(documentId: string): void {
  const next = nextDocumentId(getState(), documentId)
  // Looked up before the way leads elsewhere: by then, another tab is the one that is shown.
  const own = getTabs(getState()).find((tab) => tab.documentId === documentId)
  pushLocation(next ? documentRoute({ documentId: next }) : rootRoute())
  dispatch(removeTab(own))
}
