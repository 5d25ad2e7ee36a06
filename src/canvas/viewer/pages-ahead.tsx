import { useIsLater } from '@/core/hooks/timers'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { pageKeyOf } from '@/core/values/document-keys'
import { getPageById } from '@/documents/store/pages-slice'
import { PdfPage } from '../pages/pdf-page/pdf-page'

/** Milliseconds; the pages that somebody looks at come first. */
const DELAY = 300

interface PageAheadProps {
  readonly documentKey: DocumentKey
  readonly pageId: string
}

function PageAhead({ documentKey, pageId }: PageAheadProps) {
  const page = useStoreSelector(getPageById(pageId))
  const isLater = useIsLater(DELAY)
  if (!page || !isLater) return null
  return <PdfPage isThumbnail pageKey={pageKeyOf(documentKey, page)} dimensions={page.dimensions} />
}

interface PagesAheadProps {
  readonly documentKey: DocumentKey
  readonly pageIds: readonly string[]
}

/**
 * Holds small pictures of pages that nobody sees yet: where pages are turned one by one, the next one would else be white
 * at first.
 */
export function PagesAhead({ documentKey, pageIds }: PagesAheadProps) {
  return (
    <div hidden>
      {pageIds.map((pageId) => (
        <PageAhead key={pageId} documentKey={documentKey} pageId={pageId} />
      ))}
    </div>
  )
}
