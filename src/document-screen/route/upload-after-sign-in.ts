import { useEffect } from 'react'
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { loadPart } from '@/core/async/load-part'
import { replaceLocation, useSearchParam, withSearchParams } from '@/core/navigation/browser-history'
import { getState } from '@/core/store/access'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getAppDialogs } from '@/ui/app-dialogs'

/** The document is shown first. */
const DELAY_MS = 300

async function uploadDocument(documentId: string, isShared: boolean): Promise<void> {
  const document = getDocumentById(documentId)(getState())
  const forgetWish = () => replaceLocation(withSearchParams({ uploadToCloud: undefined, shareDocument: undefined }))
  // Whoever has thought better of signing in isn't asked again.
  if (!document || getIsCurrentUserAnonymous(getState())) return forgetWish()
  const { uploadDocumentToCloud } = await loadPart(() => import('@/sync/local-documents'))
  const onUploadSuccess = () => {
    if (isShared) getAppDialogs().openShareModal?.(documentId, 'invite')
    forgetWish()
  }
  await uploadDocumentToCloud({ document, onUploadSuccess })
}

/** Guests who wanted to upload a document come back here once they have signed in. */
export function useUploadAfterSignIn(documentId: string): void {
  const isWanted = useSearchParam('uploadToCloud') === documentId
  const isShared = Boolean(useSearchParam('shareDocument'))
  useEffect(() => {
    if (!isWanted) return
    const upload = () =>
      uploadDocument(documentId, isShared).catch((failure) => console.error('Uploading a document failed', failure))
    const timer = setTimeout(upload, DELAY_MS)
    return () => clearTimeout(timer)
  }, [documentId, isWanted, isShared])
}
