/*
 * Decides what is shown for the document in the address: its pages, or a screen that says what is
 * wrong or awaited. OpenDocument brings together the record in the store, the answer of
 * useDocumentCheck, and failures that come later from opening or deletion. Such a later failure
 * hides the check's answer until `retry` clears it and raises `attempt`, which makes the check run
 * anew. Besides the button, a document that reappears or a server that is back can set off a
 * retry.
 */
import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { tellLeaving } from '@/core/messaging/leaving'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import { loadExport } from '@/document-actions/download'
import { tellNotOpened } from '@/document-actions/open-file'
import { discardDocumentData } from '@/documents/opening/document-offload'
import { markDocumentOpenedAction } from '@/documents/operations/document-edits'
import { onDocumentDeleted } from '@/documents/store/document-events'
import { type DocumentRecord, isCloudDocument, isDocumentDeleted } from '@/documents/store/document-records'
import { getDocumentById, removeDocument } from '@/documents/store/documents-slice'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { isDataOffloaded } from '@/documents/worker/open-documents'
import { isFileUnreadable, OpenFailure } from '@/documents/worker/open-failure'
import { DocumentPage } from '../frame/document-page'
import { type DocumentCheck, useDocumentCheck } from './cloud-check'
import { DocumentErrorScreen, type DocumentErrorType } from './document-error'
import { DocumentAccessRevokedScreen, DocumentFetchingScreen, DocumentMigratingScreen } from './document-screens'
import { useDocumentTab } from './document-tab'
import { useLiveDocument } from './live-document'
import { whenServerIsBack } from './lost-connection'
import { useUploadAfterSignIn } from './upload-after-sign-in'

/**
 * An unreadable file that was never shown is no document: it must be neither in a list nor on the disk. Whatever else went
 * wrong, the file may be good, and hold the user's markups.
 */
function forgetUnread({ id, isCloud }: DocumentRecord, reason: unknown): void {
  const state = getState()
  // Having no pages isn't proof enough: the data of a document that was shown may have been
  // offloaded.
  const wasShown = getDocumentPageIds(id)(state).length > 0 || isDataOffloaded({ documentId: id })(state)
  if (isCloud || wasShown || !isFileUnreadable(reason)) return
  removeDocument(id)
  dispatch(discardDocumentData(id)).catch((failure) => console.error('Deleting an unreadable file failed', failure))
}

interface Failure {
  readonly type: DocumentErrorType
  /**
   * Kept with the failure because the record, and its title with it, may be removed before the
   * screen is drawn.
   */
  readonly name?: string | undefined
}

/**
 * A missing record counts as a failure only once the check is resolved. While it is still
 * checking, the server may yet deliver the document.
 */
function findFailure(check: DocumentCheck, isKnown: boolean): Failure | undefined {
  if (typeof check === 'object') return { type: check.error }
  // It was deleted, here or in another window.
  return isKnown || check !== 'resolved' ? undefined : { type: 'cloudDocumentNotFound' }
}

function OpenDocument({ documentId }: { readonly documentId: string }) {
  // The address also names the page in view: whatever belongs to the document must not begin anew with each.
  const documentKey = useMemo(() => ({ documentId }), [documentId])
  // Before its parts go
  useLayoutEffect(() => tellLeaving, [])
  const name = useStoreSelector((state) => getDocumentById(documentId)(state)?.title)
  const isKnown = useStoreSelector((state) => getDocumentById(documentId)(state) !== null)
  const isOpen = useStoreSelector((state) => getDocumentPageIds(documentId)(state).length > 0)
  const isRevoked = useStoreSelector((state) => getDocumentById(documentId)(state)?.accessRevoked === true)
  // The list knows of it, but not its pages.
  const isUnfetched = useStoreSelector((state) => {
    const document = getDocumentById(documentId)(state)
    return isCloudDocument(document) && !document?.hasRemoteResources
  })
  const [attempt, setAttempt] = useState(0)
  const check = useDocumentCheck(documentId, attempt, isRevoked)
  const [failed, setFailed] = useState<Failure>()
  const failure = failed ?? findFailure(check, isKnown)
  useDocumentTab(documentId, isKnown && isOpen)
  useUploadAfterSignIn(documentId)
  useLiveDocument(documentId, check === 'resolved')
  const isShown = isOpen && check === 'resolved'
  // Waits for both the pages and the check, and runs again if the document is hidden and shown
  // once more. A failure of either call leaves the document on the screen.
  useEffect(() => {
    if (!isShown) return
    loadExport().catch(() => undefined)
    markDocumentOpenedAction(documentId).catch((failure) =>
      console.warn('The server has not heard that a document was opened', failure),
    )
  }, [documentId, isShown])
  useEffect(() => onDocumentDeleted(documentId, () => setFailed({ type: 'cloudDocumentNotFound' })), [documentId])
  // Not the same as `isKnown`: a record that is marked as deleted is still known, but not there.
  // Taking the deletion back turns this from false to true.
  const isThere = useStoreSelector((state) => {
    const document = getDocumentById(documentId)(state)
    return document !== null && !isDocumentDeleted(document)
  })
  // Both steps are needed. Without the first, the old failure would go on hiding the new answer;
  // without the second, nothing would be asked.
  const retry = useStableCallback(() => {
    setFailed(undefined)
    setAttempt(attempt + 1)
  })
  const isShut = failure?.type === 'cloudDocumentNotFound' || failure?.type === 'noPermission'
  // Looks at `isShut` only when called, and the effect below doesn't depend on it. If it did, a
  // refused document that is in the store would be retried at once, refused again, and so on
  // without end.
  const openShut = useStableCallback(() => isShut && retry())
  useEffect(() => {
    // Whoever has asked was let in, or whoever has deleted it takes that back.
    if (isThere) openShut()
  }, [isThere, openShut])
  const isCutOff = failure?.type === 'noConnection'
  // The watch ends when the failure is cleared and starts again if the next attempt is cut off
  // too.
  useEffect(() => (isCutOff ? whenServerIsBack(documentId, retry) : undefined), [documentId, isCutOff, retry])
  const hasFailed = failure !== undefined
  // Depends on the boolean, since findFailure makes a new object at each drawing and the effect
  // would run each time.
  useEffect(() => {
    if (hasFailed) tellNotOpened(documentId)
  }, [documentId, hasFailed])

  function onOpenDocumentError(reason: unknown) {
    console.error('Opening a document failed', reason)
    const type = reason instanceof OpenFailure ? reason.type : 'unknownIssue'
    // Read before forgetUnread, which may remove the record and the title with it.
    const document = getDocumentById(documentId)(getState())
    // It may fail again while it is being forgotten.
    setFailed((last) => ({ type, name: document?.title ?? last?.name }))
    if (document) forgetUnread(document, reason)
  }
  // The order counts. A withdrawn document gets its own screen even if a failure is set, and a
  // failure comes before the fetching screen, which would otherwise wait for something that never
  // arrives.
  if (check === 'migrating') return <DocumentMigratingScreen documentId={documentId} name={name} />
  if (isRevoked) return <DocumentAccessRevokedScreen documentId={documentId} name={name} />
  if (failure) {
    return (
      <DocumentErrorScreen documentId={documentId} name={failure.name ?? name} type={failure.type} onRetry={retry} />
    )
  }
  // An unknown document gets this far only while the check is still running; once resolved, it
  // would have been a failure.
  if (!isKnown || isUnfetched) return <DocumentFetchingScreen />
  // Also reached while the server is still being asked, so a document that is already here needn't
  // wait; `isResolved` tells the page which it is.
  return (
    <DocumentPage
      documentKey={documentKey}
      isResolved={check === 'resolved'}
      onOpenDocumentError={onOpenDocumentError}
    />
  )
}

/** The document that the address names. What is known of one never reaches the next. */
export const DocumentRoute = ({ params }: { readonly params: { readonly documentId?: string } }) => (
  <OpenDocument key={params.documentId} documentId={params.documentId ?? ''} />
)
