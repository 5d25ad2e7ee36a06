import { useEffect } from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { getHistory, takeSearchParam, useSearchParam } from '@/core/navigation/browser-history'
import { getState } from '@/core/store/access'
import { exportDocument } from '@/document-actions/export'
import { BUILDER_DOCUMENTS } from '@/document-actions/send-to-builder'
import { getDocumentById } from '@/documents/store/documents-slice'
import { messageError, messageSuccess } from '@/ui/toasts/toasts-slice'
import type { Builder } from './builder-state'

async function readDocuments(ids: readonly string[]): Promise<File[]> {
  const files: File[] = []
  // One after the other: each may need all the memory that there is.
  for (const id of ids) {
    try {
      files.push(await exportDocument(id))
    } catch (failure) {
      console.error('A document was not sent to the builder', failure)
      const reason = failure instanceof Error ? failure.message : String(failure)
      messageError(`Failed to process document "${getDocumentById(id)(getState())?.title ?? ''}": ${reason}`)
    }
  }
  return files
}

async function addDocuments(ids: readonly string[], addFiles: Builder['addFiles']): Promise<void> {
  const files = readDocuments(ids)
  await addFiles(files)
  const { length } = await files
  if (length > 0) messageSuccess(`Successfully added ${length} document(s)`)
}

/** By the entry of the browser's history that names them: the user may leave it, and come back, while they are on their way. */
const arrivals = new Map<string, Promise<void>>()

/** Adds the documents that another screen has sent here, with all that was drawn on them. */
export function useIncomingDocuments(addFiles: Builder['addFiles']): void {
  const first = useSearchParam(BUILDER_DOCUMENTS)
  const take = useStableCallback(async () => {
    const { key, search } = getHistory().location
    const arrival = arrivals.get(key) ?? addDocuments(new URLSearchParams(search).getAll(BUILDER_DOCUMENTS), addFiles)
    arrivals.set(key, arrival)
    await arrival
    // Until now, a page that is loaded again finds them in its address, and begins anew.
    if (getHistory().location.key === key) takeSearchParam(BUILDER_DOCUMENTS)
  })
  useEffect(() => {
    if (first) void take()
  }, [first, take])
}
