import { getState } from '@/core/store/access'
import { isVolatileDocumentKey } from '@/core/values/document-keys'
import { getDocumentAnnotations } from '../annotations/collection'
import { documentDataStore } from '../opening/put-away-data'
import { documentStore } from '../storage/browser-storage'
import type { DocumentRecord } from '../store/document-records'
import { addDocuments, findDocument, getDocumentEntries } from '../store/documents-slice'
import { getDocumentPages, getPagedDocumentIds } from '../store/pages-slice'
import { getTabs } from '../store/tabs'
import { isWaitingForOwner } from '../store/waiting-documents'

async function makeAnew(id: string): Promise<DocumentRecord | undefined> {
  const [page] = getDocumentPages(id)(getState())
  // The server tells of its own again.
  if (!page || isVolatileDocumentKey(page.documentKey) || page.resourceReference) return undefined
  const file = (await documentStore.get(id))?.val
  if (!file) return undefined
  // What is drawn on a document lies apart while another one is on the screen.
  const isAway = !getDocumentAnnotations(getState(), { documentId: id }) && (await documentDataStore.has(id))
  const away = isAway && { offloaded: true, dataOffloaded: true }
  return { id, title: file.fileName ?? 'Restored document', isReady: true, ...away }
}

/**
 * Damage can take the list of documents. Whatever still has its pages and its file belongs into it: deleting a document
 * takes both at once.
 */
export async function bringBackLostDocuments(): Promise<void> {
  const state = getState()
  const entries = getDocumentEntries(state)
  const lost = getPagedDocumentIds(state).filter((id) => !Object.hasOwn(entries, id) && !isWaitingForOwner(state, id))
  const found = await Promise.all(lost.map(makeAnew))
  const documents = found.filter((document) => document !== undefined)
  if (documents.length > 0) addDocuments(documents)
}

/** Whoever clears the browser's data keeps what is open, its file included. */
export function keepFilesOfOpenDocuments(): void {
  documentStore.onDropped(async () => {
    const [{ getDocumentHandle }, { saveDocumentToStore }] = await Promise.all([
      import('../opening/document-handle'),
      import('../worker/pdf-worker-client'),
    ])
    for (const { documentId = '' } of getTabs(getState())) {
      if (findDocument(documentId)?.isCloud === false)
        await getDocumentHandle({ documentId }).withResourceKey(documentId, saveDocumentToStore)
    }
  })
}
