import { kindOf } from '@/annotations/kinds'
import type { AnnotationRecord } from '@/annotations/records'
import type { AnnotationMap } from '@/documents/annotations/collection'

type Grouped = Pick<AnnotationRecord, 'groupId' | 'childAnnotations'>
/** Markups, or their ids together with the markups of their page. */
type Subjects = readonly (AnnotationRecord | string)[] | null | undefined

const recordsOf = (subjects: Subjects, annotations: AnnotationMap | undefined): readonly AnnotationRecord[] =>
  (subjects ?? []).flatMap((subject) => (typeof subject === 'string' ? annotations?.[subject] : subject) ?? [])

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
