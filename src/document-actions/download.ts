import { createDeferred } from '@/core/async/calls'
import { loadPart } from '@/core/async/load-part'
import { saveFile, shareFile } from '@/core/files/device-files'
import { appPlatform } from '@/core/platform/platform'
import { getState } from '@/core/store/access'
import { newId } from '@/core/values/ids'
import { getDocumentById } from '@/documents/store/documents-slice'
import { withActions } from '@/ui/toasts/toast-actions'
import { forgetMessage, messageError, messageInfo, messageSuccess } from '@/ui/toasts/toasts-slice'

/** Most people look at their documents first; once one is open, a copy must also be had without a connection. */
export const loadExport = () => loadPart(() => import('./export'))

const titleOf = (documentId: string) => getDocumentById(documentId)(getState())?.title ?? ''

/** Milliseconds after which the user is told that there is still work to do */
const PATIENCE = 1000

const aboutExport = (documentId: string) => `export ${documentId}`

/** Makes the file and hands it on. What fails is told, and keeps nothing else from going on. */
async function withExportedFile(documentId: string, use: (file: File) => Promise<void>): Promise<void> {
  const messageId = aboutExport(documentId)
  try {
    const { exportDocument } = await loadExport()
    const file = await exportDocument(documentId)
    forgetMessage(messageId)
    await use(file)
  } catch (failure) {
    console.error(`Failed to export document ${documentId}:`, failure)
    messageError(`Failed to export document: ${titleOf(documentId)} - ${documentId}`, { messageId })
  }
}

async function exportPatiently(documentId: string, use: (file: File) => Promise<void>): Promise<void> {
  const about = { messageId: aboutExport(documentId), timeout: 'none' } as const
  const timer = setTimeout(() => messageInfo(`"${titleOf(documentId)}" is being prepared…`, about), PATIENCE)
  const stopTelling = () => clearTimeout(timer)
  await withExportedFile(documentId, (file) => {
    stopTelling()
    return use(file)
  }).finally(stopTelling)
}

async function saveCopy(file: File): Promise<void> {
  await saveFile(file)
  if (appPlatform() === 'phone') messageSuccess('PDF saved to your Documents')
}

/** One after the other: each may need all the memory that there is. The user sees how far it is, and can end it. */
async function downloadMany(documentIds: readonly string[]): Promise<void> {
  const about = { messageId: newId(), timeout: 'none' } as const
  const cancelling = createDeferred()
  let isCancelled = false
  const cancel = () => {
    isCancelled = true
    cancelling.resolve()
  }
  for (const [done, documentId] of documentIds.entries()) {
    const progress = `Downloading ${done + 1} of ${documentIds.length}: "${titleOf(documentId)}"`
    messageInfo(withActions(progress, { Cancel: cancel }), about)
    // What is being made as the user ends it is left.
    const save = async (file: File) => (isCancelled ? undefined : saveCopy(file))
    await Promise.race([withExportedFile(documentId, save), cancelling.promise])
    if (isCancelled) {
      messageInfo(`Cancelled: ${done} of ${documentIds.length} documents were downloaded.`)
      return
    }
  }
  forgetMessage(about.messageId)
}

export const downloadDocuments = ([documentId = '', ...others]: readonly string[]): Promise<void> =>
  others.length > 0 ? downloadMany([documentId, ...others]) : exportPatiently(documentId, saveCopy)

export const shareDocumentFile = (documentId: string): Promise<void> =>
  exportPatiently(documentId, async (file) => {
    if (await shareFile(file)) return
    // After a long export, the browser wants another click before it opens the system's own sheet.
    messageInfo(withActions(`"${file.name}" is ready.`, { Share: () => shareFile(file) }), { timeout: 'none' })
  })
