import { useStoreSelector } from '@/core/store/access'
import { isCloudDocument } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { canSignIn } from '@/services/session/stored-session'
import { MemberIcons } from '../collaboration/member-icons'
import { UploadAction } from './upload-action'

/** What can be done with the open document: share it, or bring it where it can be shared */
export function DocumentAction({ documentId }: { readonly documentId: string }) {
  const document = useStoreSelector(getDocumentById(documentId))
  if (!document || !canSignIn || document.accessRevoked) return null
  return isCloudDocument(document) ? <MemberIcons document={document} /> : <UploadAction document={document} />
}
