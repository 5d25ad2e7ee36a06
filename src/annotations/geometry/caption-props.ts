import type { Path } from '@/core/geometry/path-commands'
import { centroid, type Point } from '@/core/geometry/points'
import type { Segment } from '@/core/geometry/segments'
import type { CaptionHelpers } from '../measurement/caption-placement'
import { getCaptionColor } from '../measurement/captions'
import type { AnnotationColor, AnnotationRecord } from '../records'
import type { AreaType } from '../vocabulary'
import { getAnnotationGeometry } from './geometry-by-type'
import { withoutClosing } from './shapes'

/** What the main caption of a measurement is drawn with. */
export interface MeasurementCaptionProps extends Partial<CaptionHelpers['captionProps']> {
  readonly fill: AnnotationColor
  readonly opacity: number
  readonly fontSize: number
  readonly captionLines: readonly string[]
  readonly background?: AnnotationColor
  readonly backgroundOpacity?: number
}

export interface LineCaptionProps extends MeasurementCaptionProps {
  /** The line that the caption belongs to. */
  readonly path?: Path | Segment
  /** Dragging moves the caption against the line's direction. */
  readonly invertDelta: true
}

export interface LengthCaptionProps extends LineCaptionProps {
  /** The middle of the drawn line. */
  readonly point: Point
}

type OfType<Type extends AnnotationRecord['type']> = AnnotationRecord & { readonly type: Type }

const captionLook = (annotation: AnnotationRecord) => ({
  fill: getCaptionColor(annotation) ?? null,
  opacity: annotation.captionOpacity ?? annotation.opacity,
  background: annotation.captionBackground,
  backgroundOpacity: annotation.captionBackgroundOpacity,
})

/** An area with fewer than three corners has no caption of its own yet. */
export function getAreaCaptionProps(annotation: OfType<AreaType>): MeasurementCaptionProps {
  const { captionLines, mainCaptionFontSize, mainCaptionHelpers } = getAnnotationGeometry(annotation).captions()
  return {
    ...captionLook(annotation),
    ...mainCaptionHelpers?.captionProps,
    fontSize: mainCaptionFontSize,
    captionLines,
  }
}

export function getPolyLengthCaptionProps(annotation: OfType<'polyLength' | AreaType>): LineCaptionProps {
  const captions = getAnnotationGeometry(annotation).captions()
  return {
    ...captionLook(annotation),
    ...captions.mainCaptionHelpers?.captionProps,
    fontSize: captions.mainCaptionFontSize,
    captionLines: captions.captionLines,
    path: captions.mainCaptionLinePath,
    invertDelta: true,
  }
}

export function getLengthCaptionProps(annotation: OfType<'length'>): LengthCaptionProps {
  const geometry = getAnnotationGeometry(annotation)
  const { captionFontSize, captionLines, mainCaptionHelpers } = geometry.captions()
  const { line } = geometry.drawable()
  return {
    ...captionLook(annotation),
    ...mainCaptionHelpers.captionProps,
    fontSize: captionFontSize,
    captionLines,
    path: line,
    point: centroid(withoutClosing(line)),
    invertDelta: true,
  }
}
