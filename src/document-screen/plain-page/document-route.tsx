import { useLayoutEffect } from 'react'
import { getHistory, replaceLocation } from '@/core/navigation/browser-history'
import { documentRoute } from '@/core/navigation/routes'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import { NOT_OPENED } from '@/document-actions/open-file'
import { discardDocumentData } from '@/documents/opening/document-offload'
import type { DocumentRecord } from '@/documents/store/document-records'
import { getDocumentById, removeDocument } from '@/documents/store/documents-slice'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { addActiveTab, getActiveTabId, setActiveTab } from '@/documents/store/tabs'
import { isDataOffloaded } from '@/documents/worker/open-documents'
import { OpenFailure, type OpenFailureType } from '@/documents/worker/open-failure'
import { type MessageKey, messageText } from '@/ui/messages/lookup'
import { messageError } from '@/ui/toasts/toasts-slice'
import { DocumentPage } from './document-page'

/** Where the reason alone leaves the user without a way on */
const ADVICE: Readonly<Partial<Record<OpenFailureType, MessageKey>>> = {
  passwordRequired: 'document.error.passwordRequired.advice',
  sourceNotFound: 'document.error.sourceNotFound.advice',
}

/** Of no use to anybody, however often they are tried. */
const UNREADABLE: readonly OpenFailureType[] = ['emptyFile', 'notPDF', 'invalidPDF', 'passwordRequired']

/**
 * An unreadable file that was never shown is no document: it must be neither in a list nor on the disk. Whatever else went
 * wrong, the file may be good, and hold the user's markups.
 */
function forgetUnread({ id, isCloud }: DocumentRecord, reason: OpenFailureType): void {
  const state = getState()
  const wasShown = getDocumentPageIds(id)(state).length > 0 || isDataOffloaded({ documentId: id })(state)
  if (isCloud || wasShown || !UNREADABLE.includes(reason)) return
  removeDocument(id)
  dispatch(discardDocumentData(id)).catch((failure) => console.error('Deleting an unreadable file failed', failure))
}

/** Back to what was open before */
function leaveDocument(documentId: string, failure: unknown): void {
  console.error('Opening a document failed', failure)
  const reason = failure instanceof OpenFailure ? failure.type : 'unknownIssue'
  const document = getDocumentById(documentId)(getState())
  const advice = ADVICE[reason]
  const message = (
    <>
      <b className="block">{document?.title ?? 'This document'}</b>
      {messageText(`document.error.${reason}.description`)}
      {advice && <span className="block">{messageText(advice)}</span>}
    </>
  )
  messageError(message, { messageId: NOT_OPENED })
  // Else it would be tried again at once.
  if (getActiveTabId(getState()) === documentId) setActiveTab(undefined)
  // The user may have opened another one meanwhile.
  if (getHistory().location.pathname === documentRoute({ documentId })) replaceLocation('/')
  if (document) forgetUnread(document, reason)
}

/** The document that the address names */
export function DocumentRoute({ params: { documentId = '' } }: { readonly params: { readonly documentId?: string } }) {
  const isKnown = useStoreSelector((state) => getDocumentById(documentId)(state) !== null)
  const isOpen = useStoreSelector((state) => getDocumentPageIds(documentId)(state).length > 0)
  // Before the viewer's own effects: until then, the tab of the window that was used last counts as the one that is shown.
  useLayoutEffect(() => {
    // It may also have gone because it couldn't be opened.
    const isWanted = getHistory().location.pathname === documentRoute({ documentId })
    if (!isKnown && isWanted) leaveDocument(documentId, new OpenFailure('sourceNotFound'))
    if (isKnown && isOpen) addActiveTab({ id: documentId, documentId })
  }, [documentId, isKnown, isOpen])
  if (!isKnown) return null
  const onOpenDocumentError = (failure: unknown) => leaveDocument(documentId, failure)
  return <DocumentPage key={documentId} documentKey={{ documentId }} onOpenDocumentError={onOpenDocumentError} />
}
