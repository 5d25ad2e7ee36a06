import { useContext, useEffect } from 'react'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { SECOND_MS } from '@/core/values/numbers'
import { DocumentHandleContext } from '@/documents/opening/document-handle'
import { ensurePageCalibration } from '@/documents/operations/page-scale-requests'
import { isCloudDocument } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { onHubConnectionStart } from '@/sync/live-hub'
import { syncPageAnnotations } from '@/sync/page-sync'

const PAGE_SYNC_INTERVAL_MS = 30 * SECOND_MS

/** The page goes on as it is known here; the next comparison makes good what was missed. */
async function attempt(request: () => Promise<unknown>): Promise<void> {
  try {
    await request()
  } catch (failure) {
    console.warn('Comparing a page with the server failed', failure)
  }
}

/** As long as a page of a cloud document is on the screen, it is compared with the server now and then. */
export function usePageSync(pageKey: PageKey, cannotFetch: boolean): void {
  const isCloud = useStoreSelector((state) => isCloudDocument(getDocumentById(pageKey.documentId)(state)))
  const document = useContext(DocumentHandleContext)
  const isSynced = isCloud && !cannotFetch
  useEffect(() => {
    if (!isSynced) return
    const compare = () => void attempt(() => syncPageAnnotations(pageKey, document))
    const compareAll = () => {
      compare()
      void attempt(() => dispatch(ensurePageCalibration(pageKey)))
    }
    // Nobody repeats what others did while the connection was cut.
    let isLater = false
    const stopWaiting = onHubConnectionStart(() => isLater && compareAll())
    isLater = true
    window.addEventListener('online', compareAll)
    compareAll()
    const timer = setInterval(compare, PAGE_SYNC_INTERVAL_MS)
    return () => {
      clearInterval(timer)
      stopWaiting()
      window.removeEventListener('online', compareAll)
    }
  }, [isSynced, pageKey, document])
}
