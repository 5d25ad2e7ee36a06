import { serialQueue } from '@/core/async/calls'
import { dispatch } from '@/core/store/access'
import { discardDocumentData } from '../opening/document-offload'
import { findDocument, permanentlyDeleteDocuments, removeDocument } from '../store/documents-slice'

export const clearDocumentData = (documentId: string): Promise<void> => dispatch(discardDocumentData(documentId))

/** Nobody waits for what is deleted from the disk. Of many documents, it goes one after the other. */
const clearInTurn = serialQueue()(async (documentId: string) => {
  // It may be back meanwhile.
  if (!findDocument(documentId)) await clearDocumentData(documentId)
})

export function clearInBackground(documentId: string): void {
  clearInTurn(documentId).catch((failure) => console.error('Deleting what a document left behind failed', failure))
}

export function removeDocumentAction(documentId: string): void {
  removeDocument(documentId)
  clearInBackground(documentId)
}

export function purgeDocuments(documentIds: readonly string[]): void {
  permanentlyDeleteDocuments(documentIds)
  for (const id of documentIds) clearInBackground(id)
}

/** Changes a document whose pages were deleted with its data: whoever opens it must fetch them again. */
export const WITHOUT_PAGES = { hasRemoteResources: undefined, offloaded: undefined, dataOffloaded: undefined }
