import { useEffect, useRef } from 'react'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { selectCurrentToolRecord } from '../toolbox/current-tool'
import type { OpenDocument } from './document-ref'

/** Who leaves the document, or takes another tool, no longer picks the area of a page for a link. */
export function useHyperlinkCreationCleanup(
  { documentId }: DocumentKey,
  documentRef: { readonly current: OpenDocument | null },
): void {
  const toolName = useStoreSelector((state) => selectCurrentToolRecord(state)?.name)
  const before = useRef({ documentId, toolName })
  useEffect(() => {
    const last = before.current
    before.current = { documentId, toolName }
    const hasLeftTool = last.toolName === 'hyperlink' && toolName !== 'hyperlink'
    const { current: open } = documentRef
    if (!open?.hyperlinkCreation || (!hasLeftTool && last.documentId === documentId)) return
    open.hyperlinkCreation.cleanup()
    open.hyperlinkCreation = undefined
  }, [documentId, toolName, documentRef])
}
