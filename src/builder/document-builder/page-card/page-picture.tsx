import { PageThumbnail } from '@/document-actions/thumbnails/page-thumbnail'
import type { PageRecord } from '@/documents/store/page-records'
import { cx } from '@/ui/style/class-names'
import { getPageThumbnailSize } from '../modes'

interface PagePictureProps {
  readonly page: PageRecord
  readonly documentId: string
  /** Of the square that the picture fits in, in pixels */
  readonly side: number
  /** So many sheets look out from under the page. */
  readonly stack?: 0 | 1 | 2
  readonly className?: string
}

const SHEET = 'absolute inset-0 rounded-[3px] bg-white ring-1 ring-black/15 transition-transform duration-300'

/** A page as it lies, alone or on top of the others of its range */
export function PagePicture({ page, documentId, side, stack = 0, className }: PagePictureProps) {
  if (!page.dimensions) return null
  const size = getPageThumbnailSize(page.dimensions, side)
  // Whole pixels are never quite a page's proportions, and where it ends too early, a white line is seen.
  const width = Math.max(size.width, (size.height * page.dimensions.width) / page.dimensions.height)
  return (
    <div className={cx('relative shrink-0', className)} style={size}>
      {stack === 2 && <span className={SHEET} style={{ transform: 'translate(6%, -6%) rotate(3deg) scale(0.96)' }} />}
      {stack > 0 && <span className={SHEET} style={{ transform: 'translate(3%, -3%) rotate(1.5deg)' }} />}
      <div className="absolute inset-0 overflow-hidden rounded-[3px] bg-white ring-1 ring-black/15 shadow-sm">
        <PageThumbnail documentKey={{ documentId }} page={page} width={width} />
      </div>
    </div>
  )
}
