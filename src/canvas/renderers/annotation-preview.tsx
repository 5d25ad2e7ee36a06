import { type ComponentProps, type ReactNode, useMemo } from 'react'
import { sortAnnotations } from '@/annotations/drawing-order'
import type { AnnotationRecord } from '@/annotations/records'
import {
  composeMatrices,
  IDENTITY_MATRIX,
  type Matrix2D,
  toCssMatrix,
  translationMatrix,
  uniformScaleMatrix,
} from '@/core/geometry/matrices'
import { type EdgeRect, rectHeight, rectWidth } from '@/core/geometry/rectangles'
import { annotationStrokeExtent, annotationsBoundingBox } from './annotation-bounds'
import { AnnotationRenderer } from './annotation-renderer'
import type { RendererProps } from './renderer-props'

type Centering = boolean | 'x' | 'y'

interface Fit {
  readonly width: number
  readonly height: number
  readonly center: Centering
  readonly padding: number
}

/** Makes what lies in the box as large as the area allows. */
export function fitAnnotationsTransform(box: EdgeRect, { width, height, center, padding }: Fit): Matrix2D {
  const [innerWidth, innerHeight] = [width - 2 * padding, height - 2 * padding]
  const fitting = Math.min(innerWidth / rectWidth(box), innerHeight / rectHeight(box))
  // A single point has no size.
  const scale = Number.isFinite(fitting) ? fitting : 1
  const restOf = (axis: 'x' | 'y', rest: number) => (center === true || center === axis ? rest / 2 : 0)
  return composeMatrices(
    translationMatrix(-box.left, -box.top),
    uniformScaleMatrix(scale),
    translationMatrix(
      padding + restOf('x', innerWidth - scale * rectWidth(box)),
      padding + restOf('y', innerHeight - scale * rectHeight(box)),
    ),
  )
}

/** Lines that would be thinner than a pixel are drawn that wide. */
function withVisibleStroke(annotation: AnnotationRecord, scale: number): AnnotationRecord {
  const extent = annotationStrokeExtent(annotation)
  return extent && extent * scale < 1 ? { ...annotation, strokeWidth: 1 / scale } : annotation
}

/** Where samples of 100 × 100 points lie, without their margin */
const SAMPLE_VIEW = '4 4 92 92'
const SAMPLE_CENTRE = { x: 50, y: 50 }

interface AnnotationPreviewProps
  extends Omit<ComponentProps<'div'>, 'prefix'>,
    Pick<RendererProps, 'withOutline' | 'withTextOutline' | 'outlineColor'> {
  /** Drawn as it is */
  readonly annotation?: AnnotationRecord | undefined
  /** Drawn in their order, with lines that can be seen at any size */
  readonly annotations?: readonly AnnotationRecord[] | undefined
  /** Pixels of a square, instead of width and height */
  readonly size?: number
  readonly width?: number
  readonly height?: number
  /** Fits the markups into the picture, and centres them along one axis or both. */
  readonly center?: Centering
  readonly padding?: number
  /** Of a picture that isn't fitted, about its centre */
  readonly scale?: number
  /** Drawn below the markups */
  readonly prefix?: ReactNode
}

const NONE: readonly AnnotationRecord[] = []

/** Markups as a picture of their own, outside any page */
export function AnnotationPreview({
  annotation,
  annotations = NONE,
  size,
  width = size ?? 0,
  height = size ?? 0,
  center = false,
  padding = 0,
  scale = 1,
  withOutline,
  withTextOutline,
  outlineColor,
  prefix,
  children,
  className = '',
  ...outer
}: AnnotationPreviewProps) {
  const transform = useMemo(() => {
    if (!center) return uniformScaleMatrix(scale, SAMPLE_CENTRE)
    const box = annotationsBoundingBox(annotation ? [annotation, ...annotations] : annotations)
    return box ? fitAnnotationsTransform(box, { width, height, center, padding }) : IDENTITY_MATRIX
  }, [annotation, annotations, width, height, center, padding, scale])
  const sorted = useMemo(
    () => sortAnnotations(annotations).map((each) => withVisibleStroke(each, transform[0])),
    [annotations, transform],
  )
  const look = { withOutline, withTextOutline, outlineColor, maskIdPrefix: 'preview' }
  return (
    <div {...outer} className={`flex ${className}`}>
      <svg
        aria-hidden
        width={width}
        height={height}
        viewBox={center ? undefined : SAMPLE_VIEW}
        // On pages, y grows upwards.
        className="-scale-y-100"
      >
        <g transform={toCssMatrix(transform)}>
          {prefix}
          {annotation && <AnnotationRenderer {...look} annotation={annotation} />}
          {sorted.map((each) => (
            <AnnotationRenderer key={each.id} {...look} annotation={each} />
          ))}
          {children}
        </g>
      </svg>
    </div>
  )
}
