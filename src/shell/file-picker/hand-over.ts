import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { appConfig } from '@/core/platform/environment'
import { getState } from '@/core/store/access'
import { wordsOf } from '@/core/values/text'
import { exportDocument } from '@/document-actions/export'
import { getDocumentById } from '@/documents/store/documents-slice'
import { messageError } from '@/ui/toasts/toasts-slice'

const PICKER_MESSAGE_TYPE = 'quilloryPdf/picker'

type PickerMessage = { readonly action: 'onDone' | 'onCancel' } | { readonly action: 'onFile'; readonly file: File }

/** To the add-on that has opened this window. The browser drops what is meant for another site than the one there. */
export function postPickerMessage(message: PickerMessage): void {
  const opener: Window | null = window.opener
  for (const origin of wordsOf(appConfig.addOnOrigins))
    opener?.postMessage({ type: PICKER_MESSAGE_TYPE, ...message }, origin)
}

/** One file after the other, in the order in which they were chosen; what can't be exported is named and left out. */
export async function handOver(documentIds: Iterable<string>): Promise<void> {
  for (const documentId of documentIds) {
    try {
      postPickerMessage({ action: 'onFile', file: await exportDocument(documentId, {}, PDF_MIME_TYPE) })
    } catch (failure) {
      console.error('Exporting a chosen document failed', failure)
      const title = getDocumentById(documentId)(getState())?.title ?? 'A document'
      messageError(`"${title}" could not be attached. Please try again.`, { messageId: `attach ${documentId}` })
    }
  }
  postPickerMessage({ action: 'onDone' })
}
