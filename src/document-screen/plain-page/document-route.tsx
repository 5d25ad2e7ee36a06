import { useEffect } from 'react'
import { getHistory, replaceLocation } from '@/core/navigation/browser-history'
import { documentRoute } from '@/core/navigation/routes'
import { getState, useStoreSelector } from '@/core/store/access'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { addActiveTab, getActiveTabId, setActiveTab } from '@/documents/store/tabs'
import { OpenFailure, type OpenFailureType } from '@/documents/worker/open-failure'
import { messageError } from '@/ui/toasts/toasts-slice'
import { DocumentPage } from './document-page'

const REASONS: Readonly<Record<OpenFailureType, string>> = {
  passwordRequired: 'This document is locked with a password, so it can’t be opened here yet.',
  emptyFile: 'This file is empty. Get it once more from where it came from.',
  notPDF: 'This file is not a PDF, whatever its name says.',
  invalidPDF: 'This document is damaged and can’t be opened.',
  sourceNotFound: 'The file of this document is no longer on this device. Open it again to see it with your markups.',
  unknownIssue: 'This document could not be opened. Load the page again, or open the file once more.',
}

/** Back to what was open before */
function leaveDocument(documentId: string, failure: unknown): void {
  console.error('Opening a document failed', failure)
  const reason = failure instanceof OpenFailure ? failure.type : 'unknownIssue'
  const isKnown = getDocumentById(documentId)(getState()) !== null
  const message = isKnown ? REASONS[reason] : 'This document is not on this device. Open its file to see it.'
  messageError(message, { messageId: `${documentId} not opened` })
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
    else if (isOpen) addActiveTab({ id: documentId, documentId })
  }, [documentId, isKnown, isOpen])
  if (!isKnown) return null
  const onOpenDocumentError = (failure: unknown) => leaveDocument(documentId, failure)
  return <DocumentPage key={documentId} documentKey={{ documentId }} onOpenDocumentError={onOpenDocumentError} />
}
