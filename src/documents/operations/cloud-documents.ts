/** What is asked of the server before one of its documents is shown. The shell, which connects to it, answers. */
export interface CloudDocuments {
  /** Fetches the document with its pages if the server has a newer one, or if it isn't known here. */
  readonly bringUpToDate: (documentId: string) => Promise<void>
  /** Asks the server to bring an old document to the present protocol; it tells later when that is done. */
  readonly migrate: (documentId: string) => Promise<void>
}

let cloudDocuments: CloudDocuments | undefined

export function setCloudDocuments(owner: CloudDocuments | undefined): void {
  cloudDocuments = owner
}

/** Missing while there is no server to ask. */
export const getCloudDocuments = (): CloudDocuments | undefined => cloudDocuments
