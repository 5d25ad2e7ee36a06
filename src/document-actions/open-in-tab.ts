import { pushLocation } from '@/core/navigation/browser-history'
import { documentRoute, newDocumentRoute, rootRoute } from '@/core/navigation/routes'
import { addTabs, type DocumentTab } from '@/documents/store/tabs'

/** Where a tab leads; without one, to the list of documents */
export function getTabRoute(tab: DocumentTab | null | undefined): string {
  if (!tab) return rootRoute()
  const { id, documentId } = tab
  return documentId ? documentRoute({ documentId }) : newDocumentRoute({}, { tab: id })
}

/** Shows the first one; the others wait in tabs beside it. */
export function openDocuments([first, ...others]: readonly string[]): void {
  if (!first) return
  pushLocation(documentRoute({ documentId: first }))
  addTabs([first, ...others])
}
