import { loadPart } from '@/core/async/load-part'
import { saveFile, shareFile } from '@/core/files/device-files'
import { appPlatform } from '@/core/platform/platform'
import { getState } from '@/core/store/access'
import { getDocumentById } from '@/documents/store/documents-slice'
import { withActions } from '@/ui/toasts/toast-actions'
import { forgetMessage, messageError, messageInfo, messageSuccess } from '@/ui/toasts/toasts-slice'

/** Most people look at their documents first; once one is open, a copy must also be had without a connection. */
export const loadExport = () => loadPart(() => import('./export'))

const titleOf = (documentId: string) => getDocumentById(documentId)(getState())?.title ?? ''

/** Milliseconds after which the user is told that there is still work to do */
const PATIENCE = 1000

/** Makes the file and hands it on. What fails is told, and keeps nothing else from going on. */
async function withExportedFile(documentId: string, use: (file: File) => Promise<void>): Promise<void> {
  const messageId = `export ${documentId}`
  const tellWork = () => messageInfo(`"${titleOf(documentId)}" is being prepared…`, { messageId, timeout: 'none' })
  const timer = setTimeout(tellWork, PATIENCE)
  try {
    const { exportDocument } = await loadExport()
    const file = await exportDocument(documentId)
    clearTimeout(timer)
    forgetMessage(messageId)
    await use(file)
  } catch (failure) {
    clearTimeout(timer)
    console.error(`Failed to export document ${documentId}:`, failure)
    messageError(`Failed to export document: ${titleOf(documentId)} - ${documentId}`, { messageId })
  }
}

/** One after the other: each may need all the memory that there is. */
export async function downloadDocuments(documentIds: readonly string[]): Promise<void> {
  for (const documentId of documentIds) {
    await withExportedFile(documentId, async (file) => {
      await saveFile(file)
      if (appPlatform() === 'phone') messageSuccess('PDF saved to your Documents')
    })
  }
}

export const shareDocumentFile = (documentId: string): Promise<void> =>
  withExportedFile(documentId, async (file) => {
    if (await shareFile(file)) return
    // After a long export, the browser wants another click before it opens the system's own sheet.
    messageInfo(withActions(`"${file.name}" is ready.`, { Share: () => shareFile(file) }), { timeout: 'none' })
  })
