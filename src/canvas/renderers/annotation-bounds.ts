import { fontSizeOf, lineWidthOf } from '@/annotations/appearance'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { isTextType, kindOf } from '@/annotations/kinds'
import { type AnnotationRecord, withoutReference } from '@/annotations/records'
import { IDENTITY_MATRIX } from '@/core/geometry/matrices'
import { type EdgeRect, unionRectList } from '@/core/geometry/rectangles'

interface BoundsOptions {
  /** Without the lines' width, where a markup has a shape of its own. */
  readonly flush?: boolean
}

/** Nothing for a markup without a place on the page, and for one that is damaged: the others still have theirs. */
export function annotationBounds(annotation: AnnotationRecord, { flush = false }: BoundsOptions = {}): EdgeRect | null {
  try {
    // A markup of the file has its own shape, too: around it lies the box that it is drawn in.
    const geometry = getAnnotationGeometry(flush ? withoutReference(annotation) : annotation)
    return (flush && geometry.flushBoundingBox?.()) || geometry.boundingBox()
  } catch {
    return null
  }
}

/** Around all of them; nothing for none. */
export function annotationsBoundingBox(
  annotations: readonly AnnotationRecord[],
  options?: BoundsOptions,
): EdgeRect | null {
  const boxes = annotations.flatMap((annotation) => annotationBounds(annotation, options) ?? [])
  return boxes.length > 0 ? unionRectList(boxes) : null
}

export function withComputedBounds<Annotation extends AnnotationRecord>(annotation: Annotation): Annotation {
  const space = kindOf(annotation.type)?.bounds
  if (space === 'given') return annotation
  const bounds = annotationBounds(space === 'own' ? { ...annotation, matrix: IDENTITY_MATRIX } : annotation)
  return { ...annotation, bounds: bounds ?? undefined }
}

/** How far a markup's line reaches; a preview must not shrink the letters of a callout below their size. */
export function annotationStrokeExtent(annotation: AnnotationRecord): number | null {
  if (isTextType(annotation.type)) return Math.max(fontSizeOf(annotation), lineWidthOf(annotation))
  return annotation.strokeOpacity > 0 ? lineWidthOf(annotation) : null
}
