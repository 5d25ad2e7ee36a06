import { memo, useDeferredValue, useMemo } from 'react'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { Graphics } from '@/canvas/graphics/graphics'
import { ListBase, StaticAnnotation } from '@/canvas/renderers/annotation'
import { PageOfFile } from '@/canvas/viewer/page-image'
import { useIsLater } from '@/core/hooks/timers'
import { useStoreSelector } from '@/core/store/access'
import { type DocumentKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { shallowEqualObjects } from '@/core/values/records'
import { getVisibilityOptions } from '@/documents/annotations/selection'
import type { PageRecord } from '@/documents/store/page-records'
import { RASTER_ZOOM } from '@/pdf-worker/contract'

/** Milliseconds; thumbnails that rush by don't draw their markups. */
const MARKUPS_DELAY = 100

interface MarkupsProps {
  readonly pageKey: PageKey
  readonly dimensions: PageDimensions
}

const Markups = memo(function Markups(page: MarkupsProps) {
  const isWanted = useIsLater(MARKUPS_DELAY)
  const visibility = useStoreSelector((state) => getVisibilityOptions(state, page.pageKey), shallowEqualObjects)
  if (!isWanted) return null
  return (
    <Graphics dimensions={page.dimensions} className="absolute top-0 left-0">
      <ListBase {...visibility} {...page} annotationComponent={StaticAnnotation} />
    </Graphics>
  )
})

interface PageThumbnailProps {
  readonly documentKey: DocumentKey
  readonly page: PageRecord
  /** In pixels, of the whole page */
  readonly width: number
}

/** Follows a thumbnail that changes its size when there is time for it. */
const Content = memo(function Content({ documentKey, page, width }: PageThumbnailProps) {
  const pageKey = useMemo(() => pageKeyOf(documentKey, page), [documentKey, page])
  const { dimensions, extendedBackground } = page
  if (!dimensions) return null
  return (
    <>
      <PageOfFile
        isThumbnail
        scaler={width / dimensions.width / RASTER_ZOOM}
        pageKey={pageKey}
        dimensions={dimensions}
        background={extendedBackground}
      />
      <Markups pageKey={pageKey} dimensions={dimensions} />
    </>
  )
})

/** A page of the open document with its markups, as a small picture. It lies in its place at the upper left. */
export function PageThumbnail({ width, ...content }: PageThumbnailProps) {
  const settledWidth = useDeferredValue(width)
  const { dimensions } = content.page
  if (!dimensions) return null
  const size = { width: dimensions.width, height: dimensions.height }
  return (
    <div
      aria-hidden
      className="pointer-events-none absolute top-0 left-0 origin-top-left bg-white forced-color-adjust-none"
      style={{ ...size, transform: `scale(${width / dimensions.width})` }}
    >
      <Content {...content} width={settledWidth} />
    </div>
  )
}
