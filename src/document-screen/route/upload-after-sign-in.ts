import { useEffect } from 'react'
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { loadPart } from '@/core/async/load-part'
import { replaceLocation, useSearchParam, withSearchParams } from '@/core/navigation/browser-history'
import { getState } from '@/core/store/access'
import { findDocument } from '@/documents/store/documents-slice'
import { getAppDialogs } from '@/ui/app-dialogs'

/** The document is shown first. */
const DELAY_MS = 300

async function uploadDocuments(documentIds: readonly string[], isShared: boolean): Promise<void> {
  const ids = documentIds.filter((id) => findDocument(id))
  const forgetWish = () => replaceLocation(withSearchParams({ uploadToCloud: undefined, shareDocument: undefined }))
  // Whoever has thought better of signing in isn't asked again.
  if (ids.length === 0 || getIsCurrentUserAnonymous(getState())) return forgetWish()
  const { uploadDocumentsToCloud } = await loadPart(() => import('@/sync/local-documents'))
  const uploading = uploadDocumentsToCloud(ids, (id) => {
    if (isShared && id === ids[0]) getAppDialogs().openShareModal?.(id, 'invite')
  })
  // From here on, they go there by themselves.
  forgetWish()
  await uploading
}

/** Guests who wanted to upload documents come back here, to the first of them, once they have signed in. */
export function useUploadAfterSignIn(documentId: string): void {
  const wanted = useSearchParam('uploadToCloud')
  const isWanted = wanted?.split(',')[0] === documentId
  const isShared = Boolean(useSearchParam('shareDocument'))
  useEffect(() => {
    if (!isWanted) return
    const upload = () =>
      uploadDocuments(wanted.split(','), isShared).catch((failure) =>
        console.error('Uploading a document failed', failure),
      )
    const timer = setTimeout(upload, DELAY_MS)
    return () => clearTimeout(timer)
  }, [wanted, isWanted, isShared])
}
