import { loadPart } from '@/core/async/load-part'
import { pushLocation } from '@/core/navigation/browser-history'
import { documentRoute } from '@/core/navigation/routes'
import type { DocumentRecord } from '@/documents/store/document-records'
import { type LoadedFile, loadFileThroughLoader } from './file-loader'

export interface OpenFileRequest extends LoadedFile {
  /** A file that is here already; then it isn't fetched from anywhere */
  readonly file?: File
  readonly shareDocument?: boolean
}

/** The document of a file that another page has given or named: a new one, unless the file is open already. */
export async function openFileFromUrl(
  { file, shareDocument, ...source }: OpenFileRequest,
  { withoutNavigation = false } = {},
): Promise<DocumentRecord> {
  const { openLocalFile } = await loadPart(() => import('@/sync/local-documents'))
  const given = file ?? (await loadFileThroughLoader(source))
  const named = new File([given], source.fileName || given.name || 'New document', { type: given.type })
  const document = await openLocalFile(named, { withoutAutoUpload: true, shareDocument, newUnlessOpen: true })
  if (!withoutNavigation) pushLocation(documentRoute({ documentId: document.id }))
  return document
}
