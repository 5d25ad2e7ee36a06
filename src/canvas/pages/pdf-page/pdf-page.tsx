import './pdf-page.css'
import { type ReactNode, useContext, useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import { cropOffsetForTurns, type PageDimensions } from '@/annotations/page-dimensions'
import { type EdgeRect, ZERO_INSETS } from '@/core/geometry/rectangles'
import { useStableCallback } from '@/core/hooks/callbacks'
import { getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { DocumentHandleContext } from '@/documents/opening/document-handle'
import { getContentOpacity } from '@/documents/store/viewer-state'
import { useViewportEvent } from '../../viewport/viewport-context'
import type { ViewportInstance } from '../../viewport/viewport-instance'
import { PageRenderer } from './page-renderer'
import { useDrawnLook } from './raster-look'
import { findVisiblePart, type PageReach } from './visible-part'

export interface PdfPageProps {
  readonly pageKey: PageKey
  readonly dimensions: PageDimensions | undefined
  /** Of the larger sheet on which the page lies */
  readonly outerDimensions?: PageDimensions | undefined
  /** Without one the page counts as in view. */
  readonly viewport?: ViewportInstance | null | undefined
  /** The page's place in the viewport's scene */
  readonly viewportIndex?: number | undefined
  readonly isThumbnail?: boolean
  readonly highResOnly?: boolean
  /** Factor of the scale at which the page is shown; a thumbnail without one is as small as its picture. */
  readonly scaler?: number
  /** Draws on nothing instead of white. */
  readonly noBackground?: boolean
  /** Draws everything in this colour. */
  readonly contentColor?: string | null
  /** In place of a turning ring */
  readonly loadingContent?: ReactNode
  /** The part of the page that is in view, as seen at zoom 1, where the page doesn't simply lie in the scene */
  readonly getVisiblePart?: ((viewport: ViewportInstance, dimensions: PageDimensions) => EdgeRect | null) | undefined
  /** The page is shown among the drawings of an SVG element. */
  readonly isInSvg?: boolean
  readonly onLoad?: (() => void) | undefined
}

/** What a PDF holds of one page. Markups of our own lie over it. */
export function PdfPage(props: PdfPageProps) {
  const { pageKey, dimensions, outerDimensions, viewport = null, isInSvg = false } = props
  const { isThumbnail = false, scaler = isThumbnail ? 0 : 1, highResOnly = false, noBackground = false } = props
  const document = useContext(DocumentHandleContext)
  const host = useRef<(HTMLDivElement & SVGGElement) | null>(null)
  const renderer = useRef<PageRenderer | undefined>(undefined)
  const drawn = useDrawnLook(pageKey, dimensions?.turns ?? 0, props.contentColor ?? null)
  const onLoad = useStableCallback(() => props.onLoad?.())
  const offset = useMemo(
    () =>
      dimensions && outerDimensions
        ? cropOffsetForTurns(dimensions.crop, outerDimensions.crop, dimensions.turns)
        : ZERO_INSETS,
    [dimensions, outerDimensions],
  )
  const itemIndex = props.viewportIndex ?? pageKey.page - 1
  const findPart = useStableCallback((reach: PageReach) => {
    if (!dimensions) return null
    if (!viewport) return isThumbnail ? dimensions.box : null
    if (!props.getVisiblePart) return findVisiblePart(viewport, itemIndex, { offset, size: dimensions }, reach)
    return reach === 'whole' ? dimensions.box : props.getVisiblePart(viewport, dimensions)
  })

  const hasPlace = dimensions !== undefined
  useLayoutEffect(() => {
    if (!hasPlace || !host.current) return
    renderer.current = new PageRenderer(host.current, onLoad)
    const stop = renderer.current.start()
    return () => {
      stop()
      renderer.current = undefined
    }
  }, [hasPlace, onLoad])
  const isWaiting = !document || !dimensions
  useLayoutEffect(() => {
    if (isWaiting) return
    renderer.current?.show({
      pageKey,
      document,
      dimensions,
      ...drawn,
      viewport,
      itemIndex,
      isThumbnail,
      highResOnly,
      noBackground,
      scaler,
      findPart,
    })
  })
  useViewportEvent(viewport, 'onTransform', () => renderer.current?.onTransform())
  useViewportEvent(viewport, 'onResize', () => renderer.current?.onTransform())
  useViewportEvent(viewport, 'onIdle', () => renderer.current?.onIdle())

  const frame = useContentOpacity()
  if (!dimensions) return null
  const { width, height } = dimensions
  const { left, top } = offset
  const loading = props.loadingContent
  if (isInSvg) {
    return (
      <g ref={frame} transform={`translate(${left} ${top})`}>
        <rect width={width} height={height} fill="transparent" />
        <g ref={host} className="pdf-page-pictures" />
        {loading && <g className="pdf-page-loading">{loading}</g>}
      </g>
    )
  }
  return (
    <div ref={frame} className="pdf-page" style={{ left, top, width, height }}>
      <div ref={host} className="pdf-page-pictures" />
      {loading && <div className="pdf-page-loading">{loading}</div>}
    </div>
  )
}

/** Follows the slider for the opacity of all that PDFs hold. */
function useContentOpacity() {
  const frame = useRef<(HTMLDivElement & SVGGElement) | null>(null)
  useEffect(() => {
    const apply = (percent: number) => {
      if (frame.current) frame.current.style.opacity = percent === 100 ? '' : `${percent / 100}`
    }
    apply(getContentOpacity(getState()) ?? 100)
    const listener = ({ detail }: WindowEventMap['documentViewerContentOpacityChange']) => apply(detail)
    window.addEventListener('documentViewerContentOpacityChange', listener)
    return () => window.removeEventListener('documentViewerContentOpacityChange', listener)
  }, [])
  return frame
}
