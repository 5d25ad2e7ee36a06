import { getState } from '@/core/store/access'
import { isCloudDocument } from '../store/document-records'
import { getDocumentById } from '../store/documents-slice'

/**
 * What is asked of the server before one of its documents is shown, or changed as a whole. The shell, which connects to
 * it, answers.
 */
export interface CloudDocuments {
  /** Fetches the document with its pages if the server has a newer one, or if it isn't known here. */
  readonly bringUpToDate: (documentId: string) => Promise<void>
  /** Asks the server to bring an old document to the present protocol; it tells later when that is done. */
  readonly migrate: (documentId: string) => Promise<void>
  /** Fetches all that others put into the document, also on pages that were never shown here. */
  readonly fetchWhole: (documentId: string) => Promise<void>
}

let cloudDocuments: CloudDocuments | undefined
const listeners = new Set<() => void>()

export function setCloudDocuments(owner: CloudDocuments | undefined): void {
  cloudDocuments = owner
  for (const listener of [...listeners]) listener()
}

/** Missing while there is no server to ask: also for a moment after the start, before the page is connected. */
export const getCloudDocuments = (): CloudDocuments | undefined => cloudDocuments

export function listenToCloudDocuments(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** All that others put into these is here, and what they do now is heard. */
export const wholeDocuments = new Set<string>()

/** Before something is done with all that a document has: others may have put more into it than was ever shown here. */
export async function fetchWholeIfCloud(documentId: string): Promise<void> {
  if (isCloudDocument(getDocumentById(documentId)(getState()))) await cloudDocuments?.fetchWhole(documentId)
}
