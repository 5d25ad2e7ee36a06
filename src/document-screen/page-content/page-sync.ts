import { useContext, useEffect } from 'react'
import { useStoreSelector } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { SECOND_MS } from '@/core/values/numbers'
import { DocumentHandleContext } from '@/documents/opening/document-handle'
import { isCloudDocument } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { catchUpWhenConnected } from '@/sync/live-hub'
import { syncPageAnnotations } from '@/sync/page-sync'

const PAGE_SYNC_INTERVAL_MS = 30 * SECOND_MS

/** As long as a page of a cloud document is on the screen, it is compared with the server now and then. */
export function usePageSync(pageKey: PageKey, cannotFetch: boolean): void {
  const isCloud = useStoreSelector((state) => isCloudDocument(getDocumentById(pageKey.documentId)(state)))
  const document = useContext(DocumentHandleContext)
  const isSynced = isCloud && !cannotFetch
  useEffect(() => {
    if (!isSynced) return
    // The next comparison makes good what was missed.
    const compare = () => {
      syncPageAnnotations(pageKey, document).catch((failure) =>
        console.warn('Comparing a page with the server failed', failure),
      )
    }
    const stopCatchingUp = catchUpWhenConnected(compare)
    const timer = setInterval(compare, PAGE_SYNC_INTERVAL_MS)
    return () => {
      clearInterval(timer)
      stopCatchingUp()
    }
  }, [isSynced, pageKey, document])
}
