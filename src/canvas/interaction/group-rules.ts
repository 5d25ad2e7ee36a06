import { kindOf } from '@/annotations/kinds'
import type { AnnotationRecord } from '@/annotations/records'
import { derivedId } from '@/core/values/ids'
import { groupedBy } from '@/core/values/lists'
import type { RecordChange } from '@/documents/annotations/change-intents'
import type { AnnotationMap } from '@/documents/annotations/collection'

type Grouped = Pick<AnnotationRecord, 'groupId' | 'childAnnotations'>
/** Markups, or their ids together with the markups of their page. */
type Subjects = readonly (AnnotationRecord | string)[] | null | undefined

const recordsOf = (subjects: Subjects, annotations: AnnotationMap | undefined): readonly AnnotationRecord[] =>
  (subjects ?? []).flatMap((subject) => (typeof subject === 'string' ? annotations?.[subject] : subject) ?? [])

/** What moves and counts as one: the members of a group, and each markup outside of any by itself. */
export const unitsOf = (annotations: readonly AnnotationRecord[]): readonly (readonly AnnotationRecord[])[] => [
  ...groupedBy(annotations, ({ groupId, id }) => groupId || id).values(),
]

/** Groups are chosen, changed and erased as a whole. */
export function withGroupMembers(
  chosen: readonly AnnotationRecord[],
  all: readonly AnnotationRecord[],
): readonly AnnotationRecord[] {
  const groups = new Set(chosen.flatMap(({ groupId }) => groupId || []))
  if (groups.size === 0) return chosen
  const ids = new Set(chosen.map(({ id }) => id))
  return all.filter(({ id, groupId }) => ids.has(id) || (groupId && groups.has(groupId)))
}

export const isGroupedAnnotation = ({ groupId, childAnnotations }: Grouped): boolean =>
  Boolean(childAnnotations?.length || groupId)

/** Stamps are groups themselves; callouts and measurements belong to what they point at. */
export const isGroupableType = (type: string): boolean => kindOf(type)?.grouping !== 'blocks'

/** Markups of text and links belong to the page's words and stay there when a group is moved. */
export const canJoinGroup = ({ type }: Pick<AnnotationRecord, 'type'>): boolean => kindOf(type)?.grouping !== 'staysOut'

/** One group alone is grouped already. */
export function canGroupAnnotations(subjects: Subjects, annotations?: AnnotationMap): boolean {
  const records = recordsOf(subjects, annotations).filter(canJoinGroup)
  const groups = new Set(records.map((record) => (record.childAnnotations?.length ? record : record.groupId || null)))
  return groups.size > 1 || (groups.has(null) && records.length > 1)
}

/** Its parts were no markups of the page before, so they are added: once, also if two people do this at the same time. */
export const takeStampApart = (
  stamp: AnnotationRecord,
  change: (part: AnnotationRecord) => AnnotationRecord,
): readonly RecordChange[] => [
  { before: stamp },
  ...stamp.childAnnotations.map((part, index) => ({ after: change(part), newId: derivedId(`${stamp.id}/${index}`) })),
]
