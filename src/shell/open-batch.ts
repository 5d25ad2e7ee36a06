import { useEffect } from 'react'
import { loadPart } from '@/core/async/load-part'
import { replaceLocation, useSearchParam, withSearchParams } from '@/core/navigation/browser-history'
import { getState } from '@/core/store/access'
import type { DocumentRecord } from '@/documents/store/document-records'
import { getDocumentEntries } from '@/documents/store/documents-slice'
import { addTabs } from '@/documents/store/tabs'
import { getAppDialogs } from '@/ui/app-dialogs'

const MOST_TABS = 20

async function upload(documents: readonly DocumentRecord[], isShared: boolean): Promise<void> {
  const { uploadDocumentToCloud } = await loadPart(() => import('@/sync/local-documents'))
  for (const document of documents) {
    const share = () => getAppDialogs().openShareModal?.(document.id, 'invite')
    await uploadDocumentToCloud({ document, onUploadSuccess: isShared ? share : undefined })
  }
}

/** A link that was made for several documents leads to the first one; the others open beside it. */
export function useBatchOfAddress(): void {
  const batchId = useSearchParam('batchId')
  const isShared = useSearchParam('batchShare') === 'true'
  const isUploaded = useSearchParam('batchUpload') === 'true' || isShared
  useEffect(() => {
    if (!batchId) return
    const documents = Object.values(getDocumentEntries(getState()))
      .filter((document) => document.batchId === batchId)
      .slice(0, MOST_TABS)
    addTabs(documents.map(({ id }) => id))
    replaceLocation(withSearchParams({ batchId: null, batchUpload: null, batchShare: null }))
    if (isUploaded) upload(documents, isShared).catch((failure) => console.error('Uploading results failed', failure))
  }, [batchId, isUploaded, isShared])
}
