import { type AnnotationRecord, getAnnotationType } from '@/annotations/records'
import { getTool } from '@/annotations/tool-catalogue'
import { getAnnotationToolId } from '@/annotations/tool-styles'
import { editAnnotations } from '@/canvas/interaction/annotation-flags'
import { dispatch } from '@/core/store/access'
import { capitalizeFirst } from '@/core/values/text'
import { joinWritten } from '@/sync/lost-words'
import { translate } from '@/ui/messages/lookup'
import type { SelectionData } from './selection-data'

/** What the markup is about; without a word on it, the name of its tool */
export function resolveDisplaySubject(annotation: AnnotationRecord): string {
  if (typeof annotation.subject === 'string') return annotation.subject
  const type = getAnnotationType(annotation) ?? ''
  return capitalizeFirst(getTool(type)?.visibleName ?? type)
}

/** Names a markup, with what others have changed of its name since `before`. */
export const withSubject =
  (subject: string, before: string) =>
  (annotation: AnnotationRecord): AnnotationRecord => ({
    ...annotation,
    subject: joinWritten(before, subject, resolveDisplaySubject(annotation)),
  })

/** The kind of tool that a markup comes from, as people call it */
export const toolDisplayName = (annotation: AnnotationRecord): string => {
  const toolId = getAnnotationToolId(annotation)
  return capitalizeFirst(getTool(toolId)?.visibleName ?? toolId)
}

/** The common subject of the selection; an empty text where markups differ */
export function selectionSubject({ annotations, pageKey }: SelectionData) {
  const subjects = new Set(annotations.map(resolveDisplaySubject))
  const isMixed = subjects.size > 1
  return {
    value: isMixed ? '' : ([...subjects][0] ?? ''),
    placeholder: isMixed ? translate('canvas.subject.mixed') : undefined,
    onUpdate(subject: string, before: string) {
      const ids = annotations.map(({ id }) => id)
      const rename = isMixed
        ? (annotation: AnnotationRecord) => ({ ...annotation, subject })
        : withSubject(subject, before)
      if (pageKey) void dispatch(editAnnotations(pageKey, ids, rename))
    },
  }
}
