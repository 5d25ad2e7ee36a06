import { Suspense } from 'react'
import { lazyPart } from '@/core/async/load-part'
import { useStoreSelector } from '@/core/store/access'
import { isCloudDocument } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { canSignIn } from '@/services/session/stored-session'
import { MemberIcons } from '../collaboration/member-icons'
import { UploadAction } from './upload-action'

const ExternalSyncStatus = lazyPart(
  async () => (await import('@/document-actions/external-sync/external-sync-status')).ExternalSyncStatus,
  Infinity,
)

/** What can be done with the open document: share it, or bring it where it can be shared; and how it agrees with a drive */
export function DocumentAction({ documentId }: { readonly documentId: string }) {
  const document = useStoreSelector(getDocumentById(documentId))
  if (!document || !canSignIn || document.accessRevoked) return null
  return (
    <>
      {isCloudDocument(document) ? <MemberIcons document={document} /> : <UploadAction document={document} />}
      {document.fileSource && (
        <Suspense>
          <ExternalSyncStatus documentId={documentId} className="h-8" />
        </Suspense>
      )}
    </>
  )
}
