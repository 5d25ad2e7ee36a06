import type { AnnotationRecord } from '@/annotations/records'
import type { Thunk } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import type { PageKey } from '@/core/values/document-keys'
import type { PageResult } from '@/documents/annotations/change-intents'
import { getAnnotation } from '@/documents/annotations/collection'
import { canEditAnnotation } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { canvasPageAnnotationsReplace } from '@/sync/annotation-intents/page-intents'

type Flag = 'isLocked' | 'isHidden'

/** Sets a flag on all markups, or takes it from all if each has it. Locks don't protect from that. */
const toggleFlag =
  (flag: Flag) =>
  (pageKey: PageKey, ids: readonly string[]): Thunk<Promise<PageResult | undefined> | null> =>
  (_dispatch, getCurrentState) => {
    const state = getCurrentState()
    const [userId, role] = [getCurrentUserId(state), getDocumentRole(pageKey)(state)]
    const annotations: AnnotationRecord[] = ids
      .flatMap((id) => getAnnotation(state, pageKey, id) ?? [])
      .filter((annotation) => canEditAnnotation(annotation, userId, role, true, true))
    if (annotations.length === 0) return null
    const isSet = annotations.every((annotation) => annotation[flag])
    return canvasPageAnnotationsReplace(
      pageKey,
      annotations.map((before) => ({ before, after: { ...before, [flag]: !isSet } })),
    )
  }

export const toggleAnnotationsLock = toggleFlag('isLocked')
export const toggleAnnotationsHidden = toggleFlag('isHidden')
