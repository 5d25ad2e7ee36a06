import { Suspense, useEffect, useMemo } from 'react'
import { lazyPart } from '@/core/async/load-part'
import { setUnsaved } from '@/core/storage/unsaved-work'
import { getPersistor, useStoreSelector } from '@/core/store/access'
import { type DocumentRecord, isCloudDocument } from '@/documents/store/document-records'
import { getDocumentEntries } from '@/documents/store/documents-slice'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { getWaitingDocuments } from '@/documents/store/waiting-documents'
import { getFileUploads, hasActiveUploads } from '@/services/uploads'

const EventsTray = lazyPart(async () => (await import('@/sharing/uploads-tray/events-tray')).EventsTray, Infinity)

/** The tray comes with the first that there is to tell. */
export function Events({ documentId }: { readonly documentId: string | undefined }) {
  const hasUploads = useStoreSelector((state) => Object.keys(getFileUploads(state)).length > 0)
  const documents = useStoreSelector(getDocumentEntries)
  const hasRevoked = useMemo(() => Object.values(documents).some(({ accessRevoked }) => accessRevoked), [documents])
  const isUploading = useStoreSelector(hasActiveUploads)
  useEffect(() => setUnsaved('uploads', isUploading), [isUploading])
  // Where the state isn't saved, the next page wouldn't know of them, nor of those whose owner has signed out.
  const hasOwn = useStoreSelector((state) => {
    if (getPersistor()) return false
    const isEmptyView = ({ id, isVirtual }: DocumentRecord) => isVirtual && getDocumentPageIds(id)(state).length === 0
    return [getDocumentEntries, getWaitingDocuments].some((listed) =>
      Object.values(listed(state)).some((document) => !isCloudDocument(document) && !isEmptyView(document)),
    )
  })
  useEffect(() => setUnsaved('documents', hasOwn), [hasOwn])
  if (!hasUploads && !hasRevoked) return null
  return (
    <Suspense>
      <EventsTray documentId={documentId} />
    </Suspense>
  )
}
