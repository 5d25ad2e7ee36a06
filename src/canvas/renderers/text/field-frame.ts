import { isTextType, type TextType } from '@/annotations/kinds'
import type { AnnotationRecord } from '@/annotations/records'
import { autosizeTextAnnotation } from '@/annotations/text-box-fitting'
import { IDENTITY_MATRIX } from '@/core/geometry/matrices'
import { rectWidth, ZERO_RECT } from '@/core/geometry/rectangles'
import { fieldLines } from './field-lines'
import { textLayoutOf } from './text-renderer'

const isText = <Markup extends AnnotationRecord>(markup: Markup): markup is Markup & { readonly type: TextType } =>
  isTextType(markup.type)

/** Only a box that gets wider needs them. */
const PAGE_EDGES = { box: ZERO_RECT, inverseMatrix: IDENTITY_MATRIX }

/**
 * A text as it is shown while it is written: its frame holds all lines of the field, which may be more than those that stay,
 * and its buttons lie below them.
 */
export function inFieldFrame<Markup extends AnnotationRecord>(markup: Markup): Markup {
  if (!isText(markup) || !markup.content) return markup
  const { bounds, scaleX, lines } = textLayoutOf(markup)
  const count = fieldLines(markup, rectWidth(bounds) * scaleX).flatMap((paragraph) => paragraph.lines).length
  // A callout from another program may be too small for those that it has.
  if (markup.type === 'text' && count <= lines.length) return markup
  const filled = { ...markup, content: '\n'.repeat(count - 1) }
  const framed = autosizeTextAnnotation(filled, PAGE_EDGES, { heightOnly: true, growOnly: true })
  return { ...markup, bounds: framed.bounds, matrix: framed.matrix, geometry: framed.geometry }
}
