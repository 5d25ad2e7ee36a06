/** What is asked of the server before one of its documents is shown. The shell, which connects to it, answers. */
export interface CloudDocuments {
  /** Fetches the document with its pages if the server has a newer one, or if it isn't known here. */
  readonly bringUpToDate: (documentId: string) => Promise<void>
  /** Asks the server to bring an old document to the present protocol; it tells later when that is done. */
  readonly migrate: (documentId: string) => Promise<void>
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
