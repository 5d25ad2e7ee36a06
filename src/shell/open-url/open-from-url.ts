import { loadPart } from '@/core/async/load-part'
import type { DocumentRecord } from '@/documents/store/document-records'
import { type LoadedFile, loadFileThroughLoader } from './file-loader'

export interface OpenFileRequest extends LoadedFile {
  /** A file that is here already; then it isn't fetched from anywhere */
  readonly file?: File
  readonly shareDocument?: boolean
}

/** Makes a document of this device from a file that another page has given or named. */
export async function openFileFromUrl(
  { file, shareDocument, ...source }: OpenFileRequest,
  { withoutNavigation = false } = {},
): Promise<DocumentRecord> {
  const { createLocalDocument } = await loadPart(() => import('@/sync/local-documents'))
  const fields = { file: file ?? (await loadFileThroughLoader(source)), title: source.fileName || 'New document' }
  return createLocalDocument(fields, { withoutAutoUpload: true, shareDocument, withoutNavigation })
}
