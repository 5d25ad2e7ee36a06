import { useEffect, useState } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { isDocumentDeleted } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'

/** Closes a dialog about a document that was deleted elsewhere meanwhile, or is no longer shared with the user. */
export function useCloseWhenGone(documentId: string | undefined, close: () => void): void {
  const isGone = useStoreSelector((state) => {
    const document = getDocumentById(documentId)(state)
    return !document || isDocumentDeleted(document) || document.accessRevoked === true
  })
  // What is being put together has no record yet.
  const [wasThere] = useState(!isGone)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once is enough
  useEffect(() => {
    if (isGone && wasThere) close()
  }, [isGone])
}
