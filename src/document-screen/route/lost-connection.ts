import { isPassingFailure } from '@/core/errors'
import { headDocument } from '@/services/document-requests'

const ASK_EVERY_MS = 2000

/** Calls back once the server answers again: browsers don't notice every lost connection. Returns how to stop waiting. */
export function whenServerIsBack(documentId: string, goOn: () => void): () => void {
  let isStopped = false
  let timer = setTimeout(ask, ASK_EVERY_MS)
  async function ask() {
    const isBack = await headDocument({ documentId }).then(
      ({ status }) => status < 500,
      (failure) => !isPassingFailure(failure),
    )
    if (isStopped) return
    if (isBack) goOn()
    else timer = setTimeout(ask, ASK_EVERY_MS)
  }
  return () => {
    isStopped = true
    clearTimeout(timer)
  }
}
