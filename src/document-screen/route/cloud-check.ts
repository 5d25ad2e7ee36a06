import { useEffect, useState, useSyncExternalStore } from 'react'
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { ForbiddenError, isPassingFailure, NotFoundError } from '@/core/errors'
import { getState } from '@/core/store/access'
import { isSignedIn } from '@/core/user/current-user'
import { type CloudDocuments, getCloudDocuments, listenToCloudDocuments } from '@/documents/operations/cloud-documents'
import { waitForDocumentApv } from '@/documents/store/document-events'
import { isCloudDocument } from '@/documents/store/document-records'
import { findDocument } from '@/documents/store/documents-slice'
import type { DocumentErrorType } from './document-error'

/** The newest protocol that this version of the application understands; the server keeps its documents at that one. */
const LATEST_KNOWN_APV = 3

export type DocumentCheck = 'checking' | 'migrating' | 'resolved' | { readonly error: DocumentErrorType }

/** Until the server has finished, or has given no sign of that for long */
const untilMigrated = (documentId: string, signal: AbortSignal) =>
  new Promise<void>((resolve, reject) => {
    const cancel = waitForDocumentApv(documentId, LATEST_KNOWN_APV, resolve, reject)
    signal.addEventListener('abort', cancel)
  })

function errorTypeOf(failure: unknown): DocumentErrorType {
  if (NotFoundError.is(failure)) return 'cloudDocumentNotFound'
  // Whoever isn't signed in shouldn't learn that the document exists.
  if (ForbiddenError.is(failure))
    return getIsCurrentUserAnonymous(getState()) ? 'cloudDocumentNotFound' : 'noPermission'
  return isPassingFailure(failure) ? 'noConnection' : 'unknownIssue'
}

/** Documents of this device are never asked about. */
function firstCheck(documentId: string): DocumentCheck {
  const document = findDocument(documentId)
  const canAsk = getCloudDocuments() !== undefined || isSignedIn(getState())
  if (!document) return canAsk ? 'checking' : { error: 'cloudDocumentNotFound' }
  if ((document.apv ?? 0) > LATEST_KNOWN_APV) return { error: 'clientNeedsUpdate' }
  return isCloudDocument(document) && !document.accessRevoked && canAsk ? 'checking' : 'resolved'
}

/** Makes sure that what is shown is what the server has, in a form that this version understands. */
async function checkCloudDocument(
  server: CloudDocuments,
  documentId: string,
  signal: AbortSignal,
  tell: (check: DocumentCheck) => void,
): Promise<void> {
  await server.bringUpToDate(documentId)
  const document = findDocument(documentId)
  if ((document?.apv ?? 0) > LATEST_KNOWN_APV) return tell({ error: 'clientNeedsUpdate' })
  if (isCloudDocument(document) && document?.apv !== LATEST_KNOWN_APV && !document?.accessRevoked) {
    tell('migrating')
    await server.migrate(documentId)
    await untilMigrated(documentId, signal)
    await server.bringUpToDate(documentId)
  }
  tell('resolved')
}

/** Whether the document can be shown; `attempt` counts how often that was asked. */
export function useDocumentCheck(documentId: string, attempt: number, isRevoked: boolean): DocumentCheck {
  const [check, setCheck] = useState(() => firstCheck(documentId))
  const server = useSyncExternalStore(listenToCloudDocuments, getCloudDocuments)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new attempt asks anew.
  useEffect(() => {
    const first = firstCheck(documentId)
    setCheck(first)
    if (first !== 'checking' || !server) return
    const controller = new AbortController()
    const { signal } = controller
    // What comes after the user has left says nothing about what is shown then.
    const tell = (next: DocumentCheck) => signal.aborted || setCheck(next)
    checkCloudDocument(server, documentId, signal, tell).catch((failure) => {
      if (!signal.aborted) console.error('Checking a document failed', failure)
      tell({ error: errorTypeOf(failure) })
    })
    return () => controller.abort()
  }, [documentId, attempt, isRevoked, server])
  return check
}
