import { useEffect } from 'react'
import { matchError, NetworkRequestError } from '@/core/errors'
import { fetchDocumentIfStaleAction, showDocumentError } from '@/documents/operations/document-fetching'
import { removeDocumentAction } from '@/documents/operations/local-removal'
import { type DocumentRecord, isCloudDocument, isDocumentDeleted } from '@/documents/store/document-records'
import { findDocument } from '@/documents/store/documents-slice'
import { withActions } from '@/ui/toasts/toast-actions'
import { messageError } from '@/ui/toasts/toasts-slice'

/** Milliseconds; whoever walks through a list asks for nothing. */
const REST = 250

function tellMissing(documentId: string): void {
  const { title } = findDocument(documentId) ?? {}
  const remove = () => removeDocumentAction(documentId)
  messageError(withActions(`${title} has been deleted from another device.`, { 'Remove from the list': remove }), {
    messageId: documentId,
    timeout: 'none',
  })
}

/** The document that is shown may have changed, or be gone. */
export function useFreshDocument(document: DocumentRecord | undefined): void {
  const documentId = document && isCloudDocument(document) && !isDocumentDeleted(document) ? document.id : undefined
  useEffect(() => {
    if (!documentId) return
    const check = () =>
      fetchDocumentIfStaleAction(documentId).catch((failure) => {
        // It stays as it was last seen.
        if (NetworkRequestError.is(failure)) return
        matchError(failure, {
          NOT_FOUND: () => tellMissing(documentId),
          '*': () => showDocumentError(failure),
        })
      })
    const timer = setTimeout(check, REST)
    return () => clearTimeout(timer)
  }, [documentId])
}
