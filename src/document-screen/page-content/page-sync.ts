import { useContext, useEffect, useMemo } from 'react'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { SECOND_MS } from '@/core/values/numbers'
import { canvasPageAnnotationsFetchBatch, canvasPageAnnotationsHashFetch } from '@/documents/annotations/change-intents'
import { DocumentHandleContext } from '@/documents/opening/document-handle'
import { ensurePageCalibration } from '@/documents/operations/page-scale-requests'
import { isCloudDocument } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'

const PAGE_SYNC_INTERVAL_MS = 30 * SECOND_MS
const FETCH_INTERVAL_MS = 500
const MOST_AT_ONCE = 512

/** The page goes on as it is known here; the next comparison makes good what was missed. */
async function attempt(request: () => Promise<unknown>): Promise<void> {
  try {
    await request()
  } catch (failure) {
    console.error('Comparing a page with the server failed', failure)
  }
}

/** Collects what many markups ask for at once: the first request goes soon, the next ones wait for more. */
export function createBatches(send: (ids: readonly string[]) => unknown) {
  let ids: string[] = []
  let timer: ReturnType<typeof setTimeout> | undefined
  function flush() {
    clearTimeout(timer)
    timer = undefined
    if (ids.length === 0) return
    const batch = ids
    ids = []
    send(batch)
    timer = setTimeout(flush, FETCH_INTERVAL_MS)
  }
  return {
    add(id: string) {
      ids.push(id)
      if (ids.length >= MOST_AT_ONCE) flush()
      else timer ??= setTimeout(flush)
    },
    stop: () => clearTimeout(timer),
  }
}

/**
 * As long as a page of a cloud document is on the screen, it is compared with the server now and then. Returns what markups
 * call that are missing here.
 */
export function usePageSync(pageKey: PageKey, cannotFetch: boolean): ((id: string) => void) | undefined {
  const isCloud = useStoreSelector((state) => isCloudDocument(getDocumentById(pageKey.documentId)(state)))
  const document = useContext(DocumentHandleContext)
  const isSynced = isCloud && !cannotFetch
  useEffect(() => {
    if (!isSynced) return
    const compare = () => void attempt(() => canvasPageAnnotationsHashFetch(pageKey, document))
    compare()
    void attempt(() => dispatch(ensurePageCalibration(pageKey)))
    const timer = setInterval(compare, PAGE_SYNC_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [isSynced, pageKey, document])

  const batches = useMemo(
    () =>
      isSynced
        ? createBatches((ids) => attempt(() => canvasPageAnnotationsFetchBatch(pageKey, ids, document)))
        : undefined,
    [isSynced, pageKey, document],
  )
  useEffect(() => batches?.stop, [batches])
  return batches?.add
}
