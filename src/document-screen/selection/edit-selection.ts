/*
 * Routes an edit of the selection to one of three calls: null cancels, a final change is applied
 * to the selected annotations, and another is merged as a preview. Applying isn't awaited, so
 * callers return before it ends.
 */
import type { Changeset } from '@/documents/annotations/collection'
import {
  canvasAnnotationsChangesetMerge,
  canvasAnnotationsEditionApply,
  canvasAnnotationsEditionCancel,
} from '@/sync/annotation-edition'
import type { SelectionData } from './selection-data'

/** Moves or recolours what is selected. Null takes a preview back. */
export function editSelection(
  { documentKey, selectedByPage }: SelectionData,
  changes: Pick<Changeset, 'transform' | 'recolor'> | null,
  isFinal: boolean,
): void {
  if (!changes) canvasAnnotationsEditionCancel(documentKey)
  else if (isFinal) void canvasAnnotationsEditionApply(documentKey, selectedByPage, changes)
  else canvasAnnotationsChangesetMerge(documentKey, changes)
}
