import { isMeasurementType, isTextType } from './kinds'
import { getCaptionColor } from './measurement/captions'
import { type AnnotationColor, type AnnotationRecord, CAPTION_KEYS } from './records'

const PICTURE_OPACITY = 0.5
const TEXT_BOX_OPACITY = 0.5
const CAPTION_BOX_OPACITY = 0.2

/** A picture only gets a tint, and boxes stay light enough to read what they hold. */
function recoloredFillOpacity({ type, fillOpacity }: AnnotationRecord) {
  if (type === 'image') return PICTURE_OPACITY
  return isTextType(type) ? Math.min(TEXT_BOX_OPACITY, fillOpacity ?? 0) : fillOpacity
}

/** Gives a markup and all its parts one colour. What has no colour stays without. */
export function recolorAnnotation<Annotation extends AnnotationRecord>(
  annotation: Annotation,
  color: string,
): Annotation {
  const recolor = (old: AnnotationColor | undefined) => (old === 'none' ? old : color)
  return {
    ...annotation,
    ...(hasCaption(annotation) && {
      captionColor: getCaptionColor(annotation) === 'none' ? annotation.captionColor : color,
      captionBackground: recolor(annotation.captionBackground),
      captionBackgroundOpacity: Math.min(CAPTION_BOX_OPACITY, annotation.captionBackgroundOpacity ?? 0),
    }),
    fill: recolor(annotation.fill),
    stroke: recolor(annotation.stroke),
    fillOpacity: recoloredFillOpacity(annotation),
    childAnnotations: recolorAnnotations(annotation.childAnnotations ?? [], color),
  }
}

/** Other markups would get a caption by being given its colour. */
const hasCaption = (annotation: AnnotationRecord) =>
  isMeasurementType(annotation.type) || CAPTION_KEYS.some((key) => annotation[key] !== undefined)

export const recolorAnnotations = <Annotation extends AnnotationRecord>(
  annotations: readonly Annotation[],
  color: string,
): Annotation[] => annotations.map((annotation) => recolorAnnotation(annotation, color))
