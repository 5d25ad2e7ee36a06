import { type AnnotationRecord, unwrapReference } from '@/annotations/records'
import { getTool } from '@/annotations/tool-catalogue'
import { getAnnotationToolId } from '@/annotations/tool-styles'
import { ToolIcon } from '@/canvas/interaction/tool-icons'

/** The tool that makes such markups, in the colours of this one */
export function MarkupIcon({ annotation, size }: { readonly annotation: AnnotationRecord; readonly size: number }) {
  const { type, fill, fillOpacity, stroke, strokeOpacity } = unwrapReference(annotation) ?? annotation
  const tool = getTool(getAnnotationToolId(annotation))
  return tool && <ToolIcon tool={{ ...tool, type, fill, fillOpacity, stroke, strokeOpacity }} size={size} />
}
