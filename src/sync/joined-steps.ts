import { flattenIfReference } from '@/annotations/records'
import type { AnnotationChange, AnnotationPlace } from '@/documents/annotations/history'
import { finishEdit } from './changed-fields'
import { isSeenChanged } from './split-changes'

/** How the markup was before the earlier edit, together with what others have done between both */
function originOf({ before: left, after: origin }: AnnotationChange, found: AnnotationPlace): typeof origin {
  if (!left || !origin || !isSeenChanged(left.annotation, found.annotation)) return origin
  const before = { ...flattenIfReference(origin.annotation), id: found.annotation.id }
  return { ...origin, annotation: finishEdit(found.annotation, left.annotation, before).annotation }
}

/** What takes back both: from where the later edit has left a markup to where it was before the earlier one. */
export function joinSteps(
  earlier: readonly AnnotationChange[],
  later: readonly AnnotationChange[],
): readonly AnnotationChange[] {
  const joined = [...earlier]
  for (const change of later) {
    const { before, after: found } = change
    const index = joined.findIndex((known) => found && known.before?.annotation.id === found.annotation.id)
    const known = joined[index]
    if (!known || !found) {
      joined.push(change)
      continue
    }
    const origin = originOf(known, found)
    // Whoever has cancelled, or typed the same words again, has done nothing.
    const isUndone = before ? origin && !isSeenChanged(before.annotation, origin.annotation) : !origin
    if (isUndone) joined.splice(index, 1)
    else if (before) joined[index] = { before: { ...known.before, ...before }, ...(origin && { after: origin }) }
    // It was deleted in the end, and comes back as it was in the beginning.
    else joined[index] = { after: { ...known.before, ...found, ...(origin as AnnotationPlace) } }
  }
  return joined
}
