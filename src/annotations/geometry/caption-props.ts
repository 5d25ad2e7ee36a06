import type { MeasurementType } from '../kinds'
import type { CaptionHelpers } from '../measurement/caption-placement'
import { getCaptionColor } from '../measurement/captions'
import type { AnnotationColor, AnnotationRecord } from '../records'
import { getAnnotationGeometry } from './geometry-by-type'

/** What the main caption of a measurement is drawn with. */
export interface MeasurementCaptionProps extends Partial<CaptionHelpers['captionProps']> {
  readonly fill: AnnotationColor
  readonly opacity: number
  readonly fontSize: number
  readonly captionLines: readonly string[]
  readonly background?: AnnotationColor
  readonly backgroundOpacity?: number
}

/** An area with fewer than three corners has no caption of its own yet, and so no place for it. */
export function getMeasurementCaptionProps(
  annotation: AnnotationRecord & { readonly type: MeasurementType },
): MeasurementCaptionProps {
  const { captionLines, mainCaptionFontSize, mainCaptionHelpers } = getAnnotationGeometry(annotation).captions()
  return {
    ...mainCaptionHelpers?.captionProps,
    fill: getCaptionColor(annotation) ?? null,
    opacity: annotation.captionOpacity ?? annotation.opacity,
    background: annotation.captionBackground,
    backgroundOpacity: annotation.captionBackgroundOpacity,
    fontSize: mainCaptionFontSize,
    captionLines,
  }
}
