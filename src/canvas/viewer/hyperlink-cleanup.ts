import { useEffect } from 'react'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { selectCurrentToolRecord } from '../toolbox/current-tool'
import { setLinkAreaChoice } from '../toolbox/link-area-choice'

/** Who leaves the document, or takes another tool, no longer picks the area of a page for a link. */
export function useHyperlinkCreationCleanup({ documentId }: DocumentKey): void {
  const hasTool = useStoreSelector((state) => selectCurrentToolRecord(state)?.name === 'hyperlink')
  // biome-ignore lint/correctness/useExhaustiveDependencies: another document ends it, too.
  useEffect(() => (hasTool ? () => setLinkAreaChoice(null) : undefined), [documentId, hasTool])
}
