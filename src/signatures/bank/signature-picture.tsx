import { recolorAnnotation } from '@/annotations/recolor'
import { AnnotationPreview } from '@/canvas/renderers/annotation-preview'
import { isVisibleColor } from '@/core/values/colors'
import type { Signature } from '@/sync/signatures'

interface SignaturePictureProps {
  readonly signature: Signature
  /** "none" leaves it its own. */
  readonly color: string | undefined
  readonly width: number
  readonly height: number
}

export const SignaturePicture = ({ signature: { annotation }, color, width, height }: SignaturePictureProps) => (
  <AnnotationPreview
    annotation={isVisibleColor(color) ? recolorAnnotation(annotation, color) : annotation}
    width={width}
    height={height}
    center
  />
)
