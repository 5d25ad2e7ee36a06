import { useEffect, useMemo, useState } from 'react'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { invertMatrix, toCssMatrix } from '@/core/geometry/matrices'
import { intersectRects, transformRect, ZERO_INSETS } from '@/core/geometry/rectangles'
import { useIsLater } from '@/core/hooks/timers'
import { useStoreSelector } from '@/core/store/access'
import { type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { PdfDocumentComponent } from '@/documents/opening/document-handle'
import type { PageBackground } from '@/documents/store/page-records'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import { PageExtension } from '../pages/page-grids'
import { PdfPage, type PdfPageProps } from '../pages/pdf-page/pdf-page'
import { findVisiblePart } from '../pages/pdf-page/visible-part'
import type { ViewportInstance } from '../viewport/viewport-instance'
import { getCanvasOverlay, type OverlayLayer, overlayLayerMatrix } from './overlay'

interface PageImageProps {
  readonly pageKey: PageKey
  readonly viewport: ViewportInstance
  readonly viewportIndex: number
  readonly dimensions: PageDimensions
  readonly background?: PageBackground | undefined
}

/** What the files say of a page: its own, or several laid over each other */
export function PageImage({ background, ...props }: PageImageProps) {
  const isOverlaid = useStoreSelector((state) => getCanvasOverlay(state) !== null)
  return isOverlaid ? <PageOverlay {...props} /> : <PageOfFile {...props} background={background} />
}

type PageOfFileProps = PdfPageProps & Pick<PageImageProps, 'dimensions' | 'background'>

/** A page with the sheet on which it may lie */
export function PageOfFile({ background, ...props }: PageOfFileProps) {
  const { dimensions } = props
  const { innerDimensions, width, height } = dimensions
  return (
    <>
      {innerDimensions && background && (
        <svg aria-hidden="true" className="absolute" viewBox={`0 0 ${width} ${height}`} width={width} height={height}>
          <PageExtension as="g" dimensions={dimensions} background={background} />
        </svg>
      )}
      <PdfPage {...props} dimensions={innerDimensions ?? dimensions} outerDimensions={innerDimensions && dimensions} />
    </>
  )
}

/** Milliseconds; several documents have to be opened for a page. */
const OVERLAY_DELAY = 400
/** The tint would be a coloured page before the picture is there. */
const TINT_DELAY = 300

function PageOverlay(props: Omit<PageImageProps, 'background'>) {
  const overlay = useStoreSelector(getCanvasOverlay)
  const isLater = useIsLater(OVERLAY_DELAY)
  if (!overlay || !isLater) return null
  return (
    <div className="absolute inset-0 isolate mix-blend-multiply">
      <TintedPage color={overlay.color} dimensions={props.dimensions}>
        {(onLoad) => <PdfPage {...props} onLoad={onLoad} />}
      </TintedPage>
      {overlay.layers.map((layer) => (
        <OverlaidPage key={layer.id} {...props} layer={layer} />
      ))}
    </div>
  )
}

interface TintedPageProps {
  readonly color: string | undefined
  readonly dimensions: PageDimensions
  readonly children: (onLoad: () => void) => React.ReactNode
}

/** What is black on the page gets the colour; white stays white, and lets the other pages through. */
function TintedPage({ color, dimensions: { width, height }, children }: TintedPageProps) {
  const [isLoaded, setIsLoaded] = useState(false)
  const [isTinted, setIsTinted] = useState(false)
  useEffect(() => {
    if (!isLoaded) return
    const timer = setTimeout(() => setIsTinted(true), TINT_DELAY)
    return () => clearTimeout(timer)
  }, [isLoaded])
  return (
    <div className="absolute isolate mix-blend-multiply" style={{ width, height }}>
      {children(() => setIsLoaded(true))}
      {isTinted && <div className="absolute inset-0 mix-blend-screen" style={{ background: color }} />}
    </div>
  )
}

interface OverlaidPageProps extends Omit<PageImageProps, 'background'> {
  readonly layer: OverlayLayer
}

/** The same page of another document; nothing where that has none */
function OverlaidPage({ layer, pageKey, viewport, viewportIndex, dimensions: host }: OverlaidPageProps) {
  const { documentKey } = layer
  const page = useStoreSelector(getPageAtIndex(documentKey.documentId, pageKey.page - 1))
  const own = page?.dimensions
  const matrix = useMemo(() => own && overlayLayerMatrix(layer, own, host.height), [layer, own, host.height])
  const ownKey = useMemo(() => page && pageKeyOf(documentKey, page), [documentKey, page])
  if (!own || !matrix || !ownKey) return <PdfDocumentComponent documentKey={documentKey} />
  const getVisiblePart = () => {
    const onHost = findVisiblePart(viewport, viewportIndex, { offset: ZERO_INSETS, size: host })
    return onHost && (intersectRects(transformRect(onHost, invertMatrix(matrix)), own.box) ?? null)
  }
  return (
    <div className="absolute mix-blend-multiply" style={{ transform: toCssMatrix(matrix), transformOrigin: '0 0' }}>
      <PdfDocumentComponent documentKey={documentKey}>
        <TintedPage color={layer.color} dimensions={own}>
          {(onLoad) => (
            <PdfPage
              pageKey={ownKey}
              viewport={viewport}
              viewportIndex={viewportIndex}
              dimensions={own}
              getVisiblePart={getVisiblePart}
              onLoad={onLoad}
            />
          )}
        </TintedPage>
      </PdfDocumentComponent>
    </div>
  )
}
