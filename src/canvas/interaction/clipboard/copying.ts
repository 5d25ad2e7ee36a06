import type { AnnotationRecord } from '@/annotations/records'
import { UnexpectedError } from '@/core/errors'
import { getState, type Thunk } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUserId } from '@/core/user/current-user'
import type { PageKey } from '@/core/values/document-keys'
import { getAnnotationsClipboard, getPageAnnotationMap } from '@/documents/annotations/collection'
import { getPageById } from '@/documents/store/pages-slice'
import { filterEditableAnnotations } from '@/documents/store/role-permissions'
import { getTextSelect } from '@/documents/store/viewer-state'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { canvasBookAnnotationsCopy, cleanClipboardResources } from '@/sync/annotation-intents/clipboard'
import { canvasPageAnnotationsDelete } from '@/sync/annotation-intents/page-intents'
import { isCopyableAnnotation } from '../annotation-commands'
import { buildClipboardPayload, type CopyOptions } from './payload'
import { writeAnnotationsToClipboard } from './system-clipboard'

type Annotations = readonly AnnotationRecord[]

/**
 * Copies markups of a page. The application keeps them, too, for browsers that refuse the system's clipboard: then this
 * resolves to false.
 */
export async function copyPageAnnotationsToClipboard(
  pageKey: PageKey,
  annotations: Annotations,
  event?: ClipboardEvent,
  options?: CopyOptions,
): Promise<boolean> {
  const state = getState()
  const page = getPageById(pageKey.pageId)(state)
  UnexpectedError.assert(page, 'No page to build clipboard from', { pageKey })
  const replaced = getAnnotationsClipboard(state)
  const payload = buildClipboardPayload(page, annotations.filter(isCopyableAnnotation), pageKey, options)
  canvasBookAnnotationsCopy(payload)
  const isWritten = await writeAnnotationsToClipboard(payload, event)
  if (isWritten) await cleanClipboardResources(replaced)
  return isWritten
}

const annotationsOf = (state: RootState, pageKey: PageKey, ids: readonly string[]): Annotations => {
  const onPage = getPageAnnotationMap(state, pageKey)
  return ids.flatMap((id) => onPage?.[id] ?? [])
}

/** Copies the given markups, or those with the ids. With nothing to copy, the clipboard stays as it is. */
export const copySelectionToClipboard =
  (
    pageKey: PageKey,
    ids: readonly string[],
    annotations?: Annotations | null,
    event?: ClipboardEvent,
    options?: CopyOptions,
  ): Thunk<Promise<boolean>> =>
  async (_dispatch, getCurrentState) => {
    const copied = annotations ?? annotationsOf(getCurrentState(), pageKey, ids)
    return copied.some(isCopyableAnnotation) && copyPageAnnotationsToClipboard(pageKey, copied, event, options)
  }

/** The same, and takes those off the page that the user may delete. */
export const cutSelectionToClipboard =
  (
    pageKey: PageKey,
    ids: readonly string[],
    annotations?: Annotations | null,
    event?: ClipboardEvent,
  ): Thunk<Promise<void>> =>
  async (_dispatch, getCurrentState) => {
    const state = getCurrentState()
    const selected = annotations ?? annotationsOf(state, pageKey, ids)
    const role = getDocumentRole(pageKey)(state)
    const cut = filterEditableAnnotations(selected, getCurrentUserId(state), role, true).filter(isCopyableAnnotation)
    if (cut.length === 0) return
    await copyPageAnnotationsToClipboard(pageKey, cut, event, { isCut: true })
    await canvasPageAnnotationsDelete(pageKey, cut)
  }

/** Whether copying means text: of the window, or of the pages themselves. */
export function hasDocumentTextSelection(): boolean {
  const selection = getSelection()
  if (selection && !selection.isCollapsed && selection.toString().trim()) return true
  return Object.values(getTextSelect(getState()) ?? {}).some((parts) => parts.some(({ text }) => text))
}
