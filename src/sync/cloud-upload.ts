import { NetworkRequestError } from '@/core/errors'
import type { Thunk } from '@/core/store/access'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import type { FileSource } from '@/documents/store/document-records'

export interface DocumentUpload {
  readonly id: string
  readonly title?: string | undefined
  readonly uploadId: string
  readonly document: DocumentHandle
  readonly source?: FileSource | null | undefined
  readonly onUploadSuccess?: (() => void) | undefined
  readonly onUploadFail?: (() => void) | undefined
}

/** Moves a local document to the user's cloud storage. There is no service to take it yet. */
export const uploadDocumentAction =
  ({ onUploadFail }: DocumentUpload): Thunk<Promise<void>> =>
  async () => {
    onUploadFail?.()
    throw new NetworkRequestError('OFFLINE')
  }
