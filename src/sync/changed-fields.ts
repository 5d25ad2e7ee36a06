import type { AnnotationRecord } from '@/annotations/records'
import { deepEqual } from '@/core/values/deep-equal'

type MarkupField = keyof AnnotationRecord

/** These count the changes of a markup, or say where its record lies. */
const NOT_EDITED = new Set<string>(['revision', 'localRevision', 'pageKey'] satisfies MarkupField[])

/** What an edit changed of a markup; nobody else's changes are among it. */
export const changedFields = (before: AnnotationRecord, after: AnnotationRecord): MarkupField[] =>
  (Object.keys({ ...before, ...after }) as MarkupField[]).filter(
    (field) => !NOT_EDITED.has(field) && !deepEqual(before[field], after[field]),
  )

/** The record with these fields as they are in the other one, and missing where they are missing there. */
export function withFieldsOf(
  record: AnnotationRecord,
  edited: AnnotationRecord,
  fields: readonly MarkupField[],
): AnnotationRecord {
  const joined: Partial<Record<MarkupField, unknown>> = { ...record }
  for (const field of fields) {
    if (edited[field] === undefined) delete joined[field]
    else joined[field] = edited[field]
  }
  return joined as unknown as AnnotationRecord
}
