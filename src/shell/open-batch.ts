import { useEffect } from 'react'
import { loadPart } from '@/core/async/load-part'
import { replaceLocation, useSearchParam, withSearchParams } from '@/core/navigation/browser-history'
import { getState } from '@/core/store/access'
import { getDocumentEntries } from '@/documents/store/documents-slice'
import { addTabs } from '@/documents/store/tabs'
import { getAppDialogs } from '@/ui/app-dialogs'

const MOST_TABS = 20

async function upload(ids: readonly string[], isShared: boolean): Promise<void> {
  const { uploadDocumentsToCloud } = await loadPart(() => import('@/sync/local-documents'))
  const share = (id: string) => getAppDialogs().openShareModal?.(id, 'invite')
  await uploadDocumentsToCloud(ids, isShared ? share : undefined)
}

/** A link that was made for several documents leads to the first one; the others open beside it. */
export function useBatchOfAddress(): void {
  const batchId = useSearchParam('batchId')
  const isShared = useSearchParam('batchShare') === 'true'
  const isUploaded = useSearchParam('batchUpload') === 'true' || isShared
  useEffect(() => {
    if (!batchId) return
    const ids = Object.values(getDocumentEntries(getState()))
      .filter((document) => document.batchId === batchId)
      .map(({ id }) => id)
    addTabs(ids.slice(0, MOST_TABS))
    replaceLocation(withSearchParams({ batchId: null, batchUpload: null, batchShare: null }))
    if (isUploaded) upload(ids, isShared).catch((failure) => console.error('Uploading results failed', failure))
  }, [batchId, isUploaded, isShared])
}
