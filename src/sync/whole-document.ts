import { keyedSingleFlight } from '@/core/async/calls'
import { dispatch } from '@/core/store/access'
import { ensureDocumentBookmarks } from '@/documents/operations/bookmark-operations'
import { wholeDocuments } from '@/documents/operations/cloud-documents'
import { fetchLayersAction } from '@/documents/operations/layer-operations'
import { ensureDocumentCalibrations } from '@/documents/operations/page-scale-requests'
import { catchUpWhenConnected } from './live-hub'
import { syncDocumentAnnotations } from './page-sync'

const running = keyedSingleFlight<string, void>()

/**
 * Brings here all that the server has of a document beside its file: layers, bookmarks, scales, and the markups of all
 * pages, also of those that were never shown on this device.
 */
export const fetchWholeDocument = (documentId: string): Promise<void> =>
  running(documentId, async () => {
    await Promise.all([
      dispatch(fetchLayersAction({ documentId })),
      dispatch(ensureDocumentBookmarks(documentId)),
      dispatch(ensureDocumentCalibrations(documentId)),
      syncDocumentAnnotations(documentId),
    ])
  })

/** Until it is stopped, the document is whole here, and whole again after each lost connection. */
export function keepDocumentWhole(documentId: string): () => void {
  let isStopped = false
  const stop = catchUpWhenConnected(() => {
    wholeDocuments.delete(documentId)
    fetchWholeDocument(documentId).then(
      () => !isStopped && wholeDocuments.add(documentId),
      (failure) => console.warn('Fetching a whole document failed', failure),
    )
  })
  return () => {
    isStopped = true
    wholeDocuments.delete(documentId)
    stop()
  }
}
