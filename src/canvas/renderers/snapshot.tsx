import { useMemo, useState } from 'react'
import { snapshotFrame } from '@/annotations/geometry/snapshot-frame'
import type { PageDimensions } from '@/annotations/page-dimensions'
import type { ResourceReference } from '@/annotations/records'
import {
  composeMatrices,
  invertMatrix,
  type Matrix2D,
  rotationMatrix,
  scaleMatrix,
  toCssMatrix,
  translationMatrix,
} from '@/core/geometry/matrices'
import {
  intersectRects,
  rectCenter,
  rectHeight,
  rectWidth,
  transformRect,
  ZERO_INSETS,
} from '@/core/geometry/rectangles'
import { useStoreSelector } from '@/core/store/access'
import { volatileDocumentKey } from '@/core/values/document-keys'
import { PdfDocumentComponent } from '@/documents/opening/document-handle'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import { useGraphics } from '../graphics/graphics'
import { PdfPage } from '../pages/pdf-page/pdf-page'
import { findVisiblePart } from '../pages/pdf-page/visible-part'
import { useViewport } from '../viewport/viewport-context'
import type { ViewportInstance } from '../viewport/viewport-instance'
import { MissingPicture, WaitingPicture } from './picture-placeholders'
import type { RendererProps } from './renderer-props'
import { Path, ShapeBase } from './shapes'

interface Size {
  readonly width: number
  readonly height: number
}

/** From a picture of this size, where y runs down, to where the snapshot lies on its page */
function pictureMatrix(annotation: RendererProps<'snapshot'>['annotation'], { width, height }: Size): Matrix2D {
  const { box, placement, angle } = snapshotFrame(annotation)
  const toUnit = composeMatrices(scaleMatrix(1 / width, -1 / height), translationMatrix(0, 1))
  return composeMatrices(toUnit, placement, rotationMatrix(angle, rectCenter(box)))
}

interface SnapshotPageProps {
  readonly documentKey: ReturnType<typeof volatileDocumentKey>
  readonly dimensions: PageDimensions
  /** From the page as seen at zoom 1 to the page on which it lies */
  readonly matrix: Matrix2D
  readonly scale: number
  readonly color: string | null | undefined
}

/** Only what is in view of the page is drawn exactly. */
function SnapshotPage({ documentKey, dimensions, matrix, scale, color }: SnapshotPageProps) {
  const host = useGraphics()
  const viewport = useViewport()
  const hostIndex = viewport?.viewer.getPageSceneIndex(host?.pageIndex ?? 0)
  const getVisiblePart = (view: ViewportInstance) => {
    const onHost = host && findVisiblePart(view, hostIndex ?? 0, { offset: ZERO_INSETS, size: host.dimensions })
    if (!onHost) return null
    const toHost = composeMatrices(matrix, host.transform)
    return intersectRects(transformRect(onHost, invertMatrix(toHost)), dimensions.box) ?? null
  }
  return (
    <PdfPage
      isInSvg
      highResOnly
      noBackground
      pageKey={documentKey}
      dimensions={dimensions}
      viewport={host && viewport}
      viewportIndex={hostIndex}
      scaler={scale}
      contentColor={color ?? null}
      getVisiblePart={getVisiblePart}
      loadingContent={<WaitingPicture width={dimensions.width} height={dimensions.height} scale={scale} />}
    />
  )
}

interface SnapshotPictureProps extends Pick<RendererProps<'snapshot'>, 'annotation'> {
  readonly file: ResourceReference
}

/** The page of the small PDF that belongs to a snapshot */
function SnapshotPicture({ annotation, file: { key, isRemote } }: SnapshotPictureProps) {
  const documentKey = useMemo(() => volatileDocumentKey(key), [key])
  const dimensions = useStoreSelector((state) => getPageAtIndex(key, 0)(state)?.dimensions)
  const [missingKey, setMissingKey] = useState<string>()
  const onMissing = useMemo(
    () => (failure: unknown) => {
      console.warn('The file of a snapshot is missing', key, failure)
      setMissingKey(key)
    },
    [key],
  )
  const { box } = snapshotFrame(annotation)
  const size = dimensions ?? { width: rectWidth(box), height: rectHeight(box) }
  const matrix = pictureMatrix(annotation, size)
  const scale = Math.max(rectWidth(box) / size.width, rectHeight(box) / size.height)
  const isMissing = missingKey === key
  return (
    <g transform={toCssMatrix(matrix)} opacity={annotation.opacity}>
      <PdfDocumentComponent
        documentKey={documentKey}
        resourceId={isRemote ? key : undefined}
        onOpenDocumentError={onMissing}
      >
        {isMissing && <MissingPicture width={size.width} height={size.height} scale={scale} />}
        {!isMissing && !dimensions && <WaitingPicture width={size.width} height={size.height} scale={scale} />}
        {!isMissing && dimensions && (
          <SnapshotPage {...{ documentKey, dimensions, matrix, scale }} color={annotation.color} />
        )}
      </PdfDocumentComponent>
    </g>
  )
}

/** A region of a page, or a whole one, that was copied from elsewhere */
export function Snapshot(props: RendererProps<'snapshot'>) {
  const { annotation } = props
  const [file] = annotation.resourceReferences ?? []
  return (
    <ShapeBase
      {...props}
      fillOutline
      draw={(drawing) => {
        if (drawing.outline) return <Path {...drawing} />
        return file ? <SnapshotPicture annotation={annotation} file={file} /> : null
      }}
    />
  )
}
