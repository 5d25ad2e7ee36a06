import { useEffect } from 'react'
import { getHistory, replaceLocation } from '@/core/navigation/browser-history'
import { documentRoute } from '@/core/navigation/routes'
import { getState, useStoreSelector } from '@/core/store/access'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { addActiveTab, getActiveTabId, setActiveTab } from '@/documents/store/tabs'
import { OpenFailure } from '@/documents/worker/open-failure'
import { messageText } from '@/ui/messages/lookup'
import { forgetMessage, messageError } from '@/ui/toasts/toasts-slice'
import { DocumentPage } from './document-page'

const messageIdOf = (documentId: string) => `open ${documentId}`

/** Back to what was open before */
function leaveDocument(documentId: string, failure: unknown): void {
  console.error('Opening a document failed', failure)
  const reason = failure instanceof OpenFailure ? failure.type : 'unknownIssue'
  const { title = 'This document' } = getDocumentById(documentId)(getState()) ?? {}
  const message = (
    <>
      <b className="block">{title}</b>
      {messageText(`document.error.${reason}.description`)}
    </>
  )
  messageError(message, { messageId: messageIdOf(documentId) })
  // Else it would be tried again at once.
  if (getActiveTabId(getState()) === documentId) setActiveTab(undefined)
  // The user may have opened another one meanwhile.
  if (getHistory().location.pathname === documentRoute({ documentId })) replaceLocation('/')
}

/** The document that the address names */
export function DocumentRoute({ params: { documentId = '' } }: { readonly params: { readonly documentId?: string } }) {
  const isKnown = useStoreSelector((state) => getDocumentById(documentId)(state) !== null)
  const isOpen = useStoreSelector((state) => getDocumentPageIds(documentId)(state).length > 0)
  useEffect(() => {
    if (!isKnown) leaveDocument(documentId, new OpenFailure('sourceNotFound'))
    else if (isOpen) {
      addActiveTab({ id: documentId, documentId })
      forgetMessage(messageIdOf(documentId))
    }
  }, [documentId, isKnown, isOpen])
  if (!isKnown) return null
  const onOpenDocumentError = (failure: unknown) => leaveDocument(documentId, failure)
  return <DocumentPage key={documentId} documentKey={{ documentId }} onOpenDocumentError={onOpenDocumentError} />
}
