import { loadPart } from '@/core/async/load-part'
import type { DocumentRecord } from '@/documents/store/document-records'
import { explainTooLarge } from '@/services/uploads'
import { forgetMessage, messageError } from '@/ui/toasts/toasts-slice'

/** Brings a document of this device to the user's cloud storage. What can't be uploaded stays here, and the user hears so. */
export async function uploadAndTell(document: DocumentRecord): Promise<void> {
  const messageId = `upload ${document.id}`
  try {
    const { uploadDocumentsToCloud } = await loadPart(() => import('@/sync/local-documents'))
    await uploadDocumentsToCloud([document.id])
    forgetMessage(messageId)
  } catch (failure) {
    console.error('Uploading a document failed', failure)
    const reason = explainTooLarge(failure)
    const advice = reason ? `${reason} It stays on this device.` : 'It is still on this device; try again.'
    messageError(`"${document.title}" could not be uploaded. ${advice}`, { messageId })
  }
}
