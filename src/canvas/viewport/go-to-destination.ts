import { inflateRect, rectHeight, rectWidth } from '@/core/geometry/rectangles'
import type { DocumentKey } from '@/core/values/document-keys'
import { findDestinationPage, type PageDestination } from '@/documents/store/page-links'
import type { DocumentViewerInstance } from './viewer-interface'

/** In PDF points, around an area that is a mere point or line. */
const EMPTY_AREA_MARGIN = 50

/** Tells whether the document has such a page. */
export function goToPageDestination(
  destination: PageDestination,
  documentKey: DocumentKey,
  viewer: Pick<DocumentViewerInstance, 'go'>,
  duration = 200,
): boolean {
  const page = findDestinationPage(destination, documentKey)
  if (!page) return false
  const { index, dimensions } = page
  if (destination.type === 'page') {
    viewer.go({ index, fitMode: 'full' }, { duration })
  } else {
    const { left, top, right, bottom } = destination
    const area = { left, top, right, bottom }
    const box = rectWidth(area) && rectHeight(area) ? area : inflateRect(area, EMPTY_AREA_MARGIN)
    viewer.go({ index, dimensions, box }, { duration })
  }
  return true
}
