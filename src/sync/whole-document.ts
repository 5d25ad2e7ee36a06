import { keyedSingleFlight } from '@/core/async/calls'
import { isPassingFailure } from '@/core/errors'
import { dispatch } from '@/core/store/access'
import { ensureDocumentBookmarks } from '@/documents/operations/bookmark-operations'
import { wholeDocuments } from '@/documents/operations/cloud-documents'
import { fetchDocumentIfStaleAction } from '@/documents/operations/document-fetching'
import { fetchLayersAction } from '@/documents/operations/layer-operations'
import { ensureDocumentCalibrations } from '@/documents/operations/page-scale-requests'
import { isOfThisDevice } from '@/documents/store/document-records'
import { findDocument } from '@/documents/store/documents-slice'
import { syncDocumentAnnotations } from './page-sync'

const running = keyedSingleFlight<string, void>()

/**
 * Brings here all that the server has of a document beside its file: layers, bookmarks, scales, and the markups of all
 * pages, also of those that were never shown on this device.
 */
export const fetchWholeDocument = (documentId: string): Promise<void> =>
  running(documentId, async () => {
    if (isOfThisDevice(findDocument(documentId))) return
    await Promise.all([
      dispatch(fetchLayersAction({ documentId })),
      dispatch(ensureDocumentBookmarks(documentId)),
      dispatch(ensureDocumentCalibrations(documentId)),
      syncDocumentAnnotations(documentId),
    ])
  })

/** Without the live connection, a document is whole as well, if only later. */
const LONGEST_WAIT = 2000
/** A line that has just come back often breaks once more, for one request alone. */
const RETRY_MS = 10_000

interface WholeDocument {
  /** To be called each time that the server has begun to tell what others do: what was done before is fetched. */
  catchUp(): void
  stop(): void
}

/** Until it is stopped, the document is whole here, and whole again after each lost connection. */
export function keepDocumentWhole(documentId: string): WholeDocument {
  let isStopped = false
  let last = Promise.resolve()
  // What is on its way already may have been read before the server began to tell: it is asked once more.
  const catchUp = () => {
    clearTimeout(timer)
    wholeDocuments.delete(documentId)
    last = last
      .then(async () => {
        if (isStopped) return
        // Pages may have come, gone or been turned, too.
        await fetchDocumentIfStaleAction(documentId)
        await fetchWholeDocument(documentId)
      })
      .then(
        () => {
          clearTimeout(timer)
          if (!isStopped) wholeDocuments.add(documentId)
        },
        (failure) => {
          console.warn('Fetching a whole document failed', failure)
          clearTimeout(timer)
          if (!isStopped && isPassingFailure(failure)) timer = setTimeout(catchUp, RETRY_MS)
        },
      )
  }
  let timer = setTimeout(catchUp, LONGEST_WAIT)
  window.addEventListener('online', catchUp)
  return {
    catchUp,
    stop() {
      isStopped = true
      clearTimeout(timer)
      window.removeEventListener('online', catchUp)
      wholeDocuments.delete(documentId)
    },
  }
}
