import { NetworkRequestError } from '@/core/errors'
import type { RouteParams } from '@/core/navigation/routes'

export interface FileUploadRequest {
  id: string
  /** Together with the id it names the upload. */
  kind: string
  path: (params?: RouteParams) => string
  params?: RouteParams
  file: File
  fileName?: string
}

export interface FileUploadOptions {
  method?: 'POST' | 'PUT'
  /** Receives the text of the server's answer. */
  onSuccess?(responseText: string): void
}

export type FileUploader = (request: FileUploadRequest, options?: FileUploadOptions) => Promise<void>

let upload: FileUploader = async () => {
  throw new NetworkRequestError('OFFLINE')
}

/** Until there is an uploader, uploads answer as they do without a network. */
export function setFileUploader(uploader: FileUploader): void {
  upload = uploader
}

export const fileUploadCreate: FileUploader = (request, options) => upload(request, options)
