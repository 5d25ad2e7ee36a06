import { useEffect } from 'react'
import { loadPart } from '@/core/async/load-part'
import { useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUser, isGuestUserId } from '@/core/user/current-user'
import { getDocumentHandle } from '@/documents/opening/document-handle'
import { isCloudDocument, isDocumentDeleted } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'

/**
 * A document of the server, open for somebody whom the server knows. It says no more of one that was deleted or withdrawn:
 * whoever gets that back must ask anew.
 */
export const isLiveDocument =
  (documentId: string) =>
  (state: RootState): boolean => {
    const document = getDocumentById(documentId)(state)
    const isThere = isCloudDocument(document) && !document?.accessRevoked && !isDocumentDeleted(document)
    return isThere && !isGuestUserId(getCurrentUser(state).id)
  }

/** While a document of the server is open, what others do in it shows at once. */
export function useLiveDocument(documentId: string, isResolved: boolean): void {
  const isLive = useStoreSelector(isLiveDocument(documentId))
  useEffect(() => {
    if (!isLive || !isResolved) return
    let stop: (() => void) | undefined
    let isGone = false
    loadPart(() => import('@/sync/document-notifications')).then(
      ({ listenDocumentDataNotifications }) => {
        if (!isGone) stop = listenDocumentDataNotifications(documentId, getDocumentHandle({ documentId }))
      },
      (failure) => console.warn('Listening to a document failed', failure),
    )
    return () => {
      isGone = true
      stop?.()
    }
  }, [documentId, isLive, isResolved])
}
