import { canFetchParts, reloadOldRelease } from '@/core/async/load-part'
import { isPassingFailure } from '@/core/errors'
import { isCloudDocument } from '@/documents/store/document-records'
import { findDocument } from '@/documents/store/documents-slice'
import { headDocument } from '@/services/document-requests'

const ASK_EVERY_MS = 2000

async function isServerBack(documentId: string): Promise<boolean> {
  const document = findDocument(documentId)
  // One of this device lacks only the code that reads it.
  if (document && !isCloudDocument(document)) return canFetchParts()
  return headDocument({ documentId }).then(
    ({ status }) => status < 500,
    (failure) => !isPassingFailure(failure),
  )
}

/** Calls back once the server answers again: browsers don't notice every lost connection. Returns how to stop waiting. */
export function whenServerIsBack(documentId: string, goOn: () => void): () => void {
  let isStopped = false
  let timer = setTimeout(ask, ASK_EVERY_MS)
  async function ask() {
    const isBack = await isServerBack(documentId)
    // A new release may have replaced what was missing.
    if (isBack) await reloadOldRelease()
    if (isStopped) return
    if (isBack) goOn()
    else timer = setTimeout(ask, ASK_EVERY_MS)
  }
  return () => {
    isStopped = true
    clearTimeout(timer)
  }
}
