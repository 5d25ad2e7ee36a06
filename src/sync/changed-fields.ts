import { type AnnotationRecord, hasSameFlags } from '@/annotations/records'
import { autosizeTextAnnotation } from '@/annotations/text-box-fitting'
import { getState } from '@/core/store/access'
import { mergeTexts } from '@/core/text/merge-texts'
import { deepEqual } from '@/core/values/deep-equal'
import { type MarkupCommand, WORD_FIELDS, type WordField, type Words } from '@/documents/annotations/change-intents'
import { getPageById } from '@/documents/store/pages-slice'

type MarkupField = keyof AnnotationRecord

/** These count the changes of a markup, say where its record lies, or follow from its words. */
const NOT_EDITED = new Set<string>(['revision', 'localRevision', 'pageKey', 'replacedWords'] satisfies MarkupField[])

/** What an edit changed of a markup; nobody else's changes are among it. */
export const changedFields = (before: AnnotationRecord, after: AnnotationRecord): MarkupField[] =>
  (Object.keys({ ...before, ...after }) as MarkupField[]).filter(
    (field) => !NOT_EDITED.has(field) && !deepEqual(before[field], after[field]),
  )

type Edited = Partial<Pick<AnnotationRecord, 'created' | 'lastEdited' | 'isLocked' | 'isHidden'>>

/** Whether both have the same last edit: each leaves its time, but for locking and hiding. */
export const hasSameEdit = (a: Edited, b: Edited): boolean =>
  (a.lastEdited ?? a.created) === (b.lastEdited ?? b.created) && hasSameFlags(a, b)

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

// ---- words ----

/** Of those fields, what people write in */
export const wordsOf = (record: AnnotationRecord, fields: readonly string[]): Words =>
  Object.fromEntries(WORD_FIELDS.flatMap((field) => (fields.includes(field) ? [[field, record[field] ?? '']] : [])))

/** The record with what the other one has in these fields. How high a text is follows from its words. */
export function writeWords(record: AnnotationRecord, edited: AnnotationRecord, fields: Words): AnnotationRecord {
  const written = withFieldsOf(record, edited, Object.keys(fields) as WordField[])
  const { dimensions } = getPageById(record.pageId ?? '')(getState()) ?? {}
  if (!dimensions || (written.content ?? '') === (record.content ?? '')) return written
  return autosizeTextAnnotation(written, dimensions, { heightOnly: true })
}

interface JoinedWords {
  readonly annotation: AnnotationRecord
  /** What stands there no longer, for both have changed the same words */
  readonly lost: readonly string[]
}

/** Writes what an edit made of the words before it, together with what others have written since. */
export function joinWords(record: AnnotationRecord, edited: AnnotationRecord, before: Words): JoinedWords {
  const { words, lost } = mergeWords(before, edited, record)
  return { annotation: writeWords(record, { ...edited, ...words }, before), lost }
}

/** What both have made of the words; where both changed the same ones, those of `mine` stand. */
function mergeWords(before: Words, mine: AnnotationRecord, theirs: AnnotationRecord) {
  const words: Partial<Record<WordField, string>> = {}
  const lost: string[] = []
  for (const field of Object.keys(before) as WordField[]) {
    const merged = mergeTexts(before[field] ?? '', mine[field] ?? '', theirs[field] ?? '')
    if (merged.text !== (mine[field] ?? '')) words[field] = merged.text
    lost.push(...merged.lost)
  }
  return { words, lost }
}

/** Does an edit that was begun long ago: whatever has been changed since stays as it is now. */
export function finishEdit(now: AnnotationRecord, before: AnnotationRecord, after: AnnotationRecord): JoinedWords {
  const wordsBefore = wordsOf(before, changedFields(before, after))
  const { words, lost } = mergeWords(wordsBefore, now, after)
  const others = changedFields(writeWords(before, after, wordsBefore), after)
  const untouched = others.filter((field) => deepEqual(now[field], before[field]))
  return { annotation: withFieldsOf(writeWords(now, { ...now, ...words }, wordsBefore), after, untouched), lost }
}

/** Does an edit to a markup that others may have changed since: what it doesn't change stays, and words are merged. */
export function joinEdit(
  record: AnnotationRecord,
  { annotation, changed, wordsBefore = {} }: Omit<MarkupCommand, 'type'>,
): JoinedWords {
  if (!changed) return { annotation: { ...annotation, revision: record.revision }, lost: [] }
  const written = joinWords(record, annotation, wordsBefore)
  const others = changed.filter((field) => !(field in wordsBefore))
  return { ...written, annotation: withFieldsOf(written.annotation, annotation, others) }
}
