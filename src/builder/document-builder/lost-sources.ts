import { useEffect } from 'react'
import { isUnsaved } from '@/core/storage/unsaved-work'
import { getState } from '@/core/store/access'
import { groupedBy } from '@/core/values/lists'
import { hasStoredDocument } from '@/documents/storage/browser-storage'
import { deletePages, forgetPagesInHistory, getDocumentPages, getPageHistory } from '@/documents/store/pages-slice'
import { getPendingDocumentFile } from '@/documents/worker/open-documents'
import { messageInfo } from '@/ui/toasts/toasts-slice'

/** Browsers delete files when a device runs out of room. Pages without one could be neither shown nor saved. */
async function dropLostPages(documentId: string): Promise<void> {
  const shown = getDocumentPages(documentId)(getState())
  const { undo, redo } = getPageHistory(documentId)(getState())
  const kept = [...undo, ...redo].flatMap((step) => (step.type === 'addPages' ? step.pages : []))
  const bySource = groupedBy([...shown, ...kept], ({ resourceReference }) => resourceReference?.id ?? '')
  const lost = new Set<string>()
  let lostSources = 0
  for (const [source, pages] of bySource) {
    if (!source || getPendingDocumentFile(source) || (await hasStoredDocument(source))) continue
    // On a full disk, it may be in another window's memory.
    if (await isUnsaved(source)) continue
    for (const { id } of pages) lost.add(id)
    if (pages.some((page) => shown.includes(page))) lostSources++
  }
  if (lost.size === 0) return
  const gone = shown.flatMap(({ id }) => (lost.has(id) ? [id] : []))
  if (gone.length > 0) deletePages(documentId, gone)
  forgetPagesInHistory(documentId, [...lost])
  if (lostSources === 0) return
  const subject = lostSources === 1 ? 'document was' : 'documents were'
  messageInfo(
    `${lostSources} ${subject} automatically cleaned up by your browser. Please re-add them to the builder.`,
    {
      timeout: 'none',
    },
  )
}

export function useLostSources(documentId: string): void {
  useEffect(() => {
    dropLostPages(documentId).catch((failure) => console.error('Looking for the files of pages failed', failure))
  }, [documentId])
}
