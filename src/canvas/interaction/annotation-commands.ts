import type { AnnotationRecord } from '@/annotations/records'
import { isTextMarkupType } from '@/annotations/vocabulary'
import type { PageKey } from '@/core/document-keys'
import { newId } from '@/core/ids'
import { getState } from '@/core/store/access'
import { intents } from '@/core/store/intents'
import type { RecordChange } from '@/documents/annotations/change-intents'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { getVisibilityOptions, isAnnotationSelectable } from '@/documents/annotations/selection'

/** Changes markups of a page and selects them, but for those that the present view keeps from being selected. */
export async function applyChangesAndSelect(
  pageKey: PageKey,
  changes: readonly RecordChange[],
  extraIds: readonly string[] = [],
): Promise<void> {
  const result = await intents.canvasPageAnnotationsReplaceNoSelect(pageKey, changes)
  const { add = [], update = [] } = result?.changes ?? {}
  const options = getVisibilityOptions(getState(), pageKey)
  const changed = [...add, ...update].filter((record) => isAnnotationSelectable(record, options))
  intents.canvasPageSelectionSet(pageKey, [...changed.map(({ id }) => id), ...extraIds])
}

/** Markups of text and links belong to the page's words and stay there when a group is moved. */
export const canJoinGroup = ({ type }: Pick<AnnotationRecord, 'type'>): boolean =>
  !isTextMarkupType(type) && type !== 'hyperlink'

/** Joins markups of a page to one new group. A stamp among them is taken apart: its parts join in its place. */
export async function groupAnnotations(
  pageKey: PageKey,
  ids: readonly string[],
  { select = true }: { readonly select?: boolean } = {},
): Promise<void> {
  const groupId = newId()
  const annotations = getPageAnnotationMap(getState(), pageKey) ?? {}
  const changes: RecordChange[] = []
  const leftOut: string[] = []
  for (const annotation of ids.flatMap((id) => annotations[id] ?? [])) {
    const { childAnnotations } = annotation
    if (childAnnotations?.length) {
      // The parts were no markups of the page before, so they are added.
      changes.push({ before: annotation }, ...childAnnotations.map((child) => ({ after: { ...child, groupId } })))
    } else if (canJoinGroup(annotation)) {
      changes.push({ before: annotation, after: { ...annotation, groupId } })
    } else {
      leftOut.push(annotation.id)
    }
  }
  if (select) await applyChangesAndSelect(pageKey, changes, leftOut)
  else await intents.canvasPageAnnotationsReplaceNoSelect(pageKey, changes)
}
