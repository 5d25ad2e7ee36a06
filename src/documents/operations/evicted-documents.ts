import { isUnsaved } from '@/core/storage/unsaved-work'
import { getState } from '@/core/store/access'
import { pluralize } from '@/core/values/text'
import { messageInfo } from '@/ui/toasts/toasts-slice'
import { hasMarkupsHere } from '../opening/document-offload'
import { hasStoredDocument } from '../storage/browser-storage'
import { isCloudOrVirtual } from '../store/document-records'
import { getDocumentEntries } from '../store/documents-slice'
import { removeDocumentAction } from './local-removal'

/** A document without a file and without markups is of no use. With markups, opening the file again brings both together. */
export async function cleanUpEvictedDocumentsAction(): Promise<void> {
  // The files of what the server has lost may have other names.
  const local = Object.values(getDocumentEntries(getState())).filter(
    (document) => !isCloudOrVirtual(document) && document.lostSince === undefined,
  )
  let removed = 0
  for (const { id } of local) {
    // Its file waits for room on the disk.
    if (await isUnsaved(id)) continue
    // A read that fails says nothing about the file.
    const isThere = await hasStoredDocument(id).catch(() => true)
    if (isThere || (await hasMarkupsHere(id))) continue
    removeDocumentAction(id)
    removed++
  }
  if (removed === 0) return
  const were = removed === 1 ? 'was' : 'were'
  messageInfo(
    `${removed} unsaved ${pluralize('document', removed)} ${were} automatically cleaned up by your browser. To avoid this we recommend uploading the document to the cloud.`,
    { timeout: 'none' },
  )
}
