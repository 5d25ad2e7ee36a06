import { isTextType } from '@/annotations/kinds'
import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { autosizeTextAnnotation } from '@/annotations/text-box-fitting'
import { rectHeight } from '@/core/geometry/rectangles'
import { getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { getAnnotation } from '@/documents/annotations/collection'
import { canvasPageAnnotationsReplaceNoSelect } from '@/sync/annotation-intents/page-intents'
import { withComputedBounds } from '../renderers/annotation-bounds'
import type { TextRecord } from '../renderers/text/text-area'
import { moveOntoPage } from '../renderers/text/text-on-page'
import { textLayoutOf } from '../renderers/text/text-renderer'
import { untilTextFontsAreThere } from '../renderers/text-fonts'

const isText = (annotation: AnnotationRecord | undefined): annotation is TextRecord =>
  annotation !== undefined && isTextType(annotation.type)

const heightOf = (text: TextRecord) => rectHeight(textLayoutOf(text).bounds)

/**
 * The first Japanese words, for example, are written before their font has come. With it they may need more lines, and
 * those that have no room in the box would be missing. It grows in the step of the history in which it was written.
 */
export async function growWithLateFonts(pageKey: PageKey, id: string, step: string, dimensions: PageDimensions) {
  await untilTextFontsAreThere()
  const before = getAnnotation(getState(), pageKey, id)
  if (!isText(before)) return
  const fitted = autosizeTextAnnotation(before, dimensions, { heightOnly: true, growOnly: true })
  if (!isText(fitted) || heightOf(fitted) < heightOf(before) + 1) return
  const after = withComputedBounds(moveOntoPage(fitted, dimensions))
  await canvasPageAnnotationsReplaceNoSelect(pageKey, [{ before, after }], { step })
}
