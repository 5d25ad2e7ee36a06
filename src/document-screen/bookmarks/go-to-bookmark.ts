import type { DocumentViewerInstance } from '@/canvas/viewport/viewer-interface'
import { transformPoint } from '@/core/geometry/matrices'
import type { PagePoint } from '@/core/geometry/points'
import { getState } from '@/core/store/access'
import type { BookmarkRecord } from '@/documents/store/bookmarks'
import { getPageById } from '@/documents/store/pages-slice'

const isGiven = (value: number | null | undefined): value is number => typeof value === 'number'

/** Shows what the bookmark names: a page as a whole, a part of it, or a point at the upper left. */
export function goToBookmark(bookmark: BookmarkRecord, viewer: DocumentViewerInstance): void {
  const { fitMode, left, top, right, bottom, scale } = bookmark
  const { index, dimensions } = getPageById(bookmark.pageId)(getState()) ?? {}
  if (index === undefined || !dimensions) return
  if (fitMode === 'rectangle' && isGiven(left) && isGiven(top) && isGiven(right) && isGiven(bottom)) {
    viewer.go({ index, box: { left, top, right, bottom }, noBoxOffset: true, noHighlight: true })
    return
  }
  const at = transformPoint({ x: left ?? 0, y: top ?? 0 } as PagePoint, dimensions.matrix)
  viewer.go({
    index,
    fitMode,
    ...(isGiven(left) && { left: at.x }),
    ...(isGiven(top) && { top: at.y }),
    // Many bookmarks name a place and leave the zoom to the reader.
    ...(scale ? { scale } : { preserveScale: fitMode === 'zoom' }),
  })
}
