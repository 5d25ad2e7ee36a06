import { UnexpectedError } from '@/core/errors'
import { pushLocation } from '@/core/navigation/browser-history'
import { documentRoute } from '@/core/navigation/routes'
import { newId } from '@/core/values/ids'
import { createLocalDocument } from '@/sync/local-documents'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import type { ToolFile } from '../tool-files'
import { tellEmbedder } from '../tool-page/embedding'

interface OpenOptions {
  readonly isExternal: boolean
  readonly shouldUpload?: boolean
  /** Once they are uploaded */
  readonly shouldShare?: boolean
}

/** Makes documents of what a tool has made, and shows them. Whatever fails is told; false then. */
export async function openToolResults(files: readonly ToolFile[], options: OpenOptions): Promise<boolean> {
  const { isExternal, shouldUpload, shouldShare } = options
  const batchId = newId()
  // They stand together in the list.
  const createdAt = Date.now()
  try {
    const documents = await Promise.all(
      files.map(({ file }) =>
        createLocalDocument(
          { file, batchId, createdAt },
          // Another window reads them from the disk, and from nowhere else.
          { storeDocument: isExternal, withoutNavigation: true, withoutAutoUpload: true },
        ),
      ),
    )
    UnexpectedError.assert(documents[0], 'A tool has made nothing to open')
    const query = { batchId, batchUpload: shouldUpload, batchShare: shouldShare, showIntroScreen: false }
    const path = documentRoute({ documentId: documents[0].id }, query)
    if (isExternal) tellEmbedder({ action: 'quilloryPdf/open', path: window.location.origin + path })
    else pushLocation(path)
    return true
  } catch (failure) {
    messageCritical('opening documents in the app', failure)
    return false
  }
}
