import { getMeasurementCaptionProps } from '@/annotations/geometry/caption-props'
import { isMeasurementType } from '@/annotations/kinds'
import { shiftCaptionOffset } from '@/annotations/measurement/caption-placement'
import { getDefaultLeaderLength } from '@/annotations/measurement/captions'
import { type AnnotationRecord, flattenIfReference, getAnnotationType } from '@/annotations/records'
import type { Thunk } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUserId } from '@/core/user/current-user'
import type { PageKey } from '@/core/values/document-keys'
import type { PageResult, RecordChange } from '@/documents/annotations/change-intents'
import { getAnnotation, getPageAnnotationMap } from '@/documents/annotations/collection'
import type { HistoryOptions } from '@/documents/annotations/history'
import { filterEditableAnnotations } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { canvasPageAnnotationsReplace } from '@/sync/annotation-intents/page-intents'
import { applyChangesAndSelect } from './annotation-commands'
import { takeStampApart } from './group-rules'

type Ids = readonly string[]
type PageThunk = Thunk<Promise<PageResult | undefined> | null>

interface EditRights {
  /** A lock protects a markup from all but being unlocked and hidden. */
  readonly ignoresLock?: boolean
}

function editableOnPage(state: RootState, pageKey: PageKey, ids: Ids, { ignoresLock = false }: EditRights = {}) {
  const annotations = ids.map((id) => getAnnotation(state, pageKey, id))
  return filterEditableAnnotations(
    annotations,
    getCurrentUserId(state),
    getDocumentRole(pageKey)(state),
    true,
    ignoresLock,
  )
}

/** One step of the history; null when there is nothing to change. */
function changePageAnnotations(
  pageKey: PageKey,
  annotations: readonly AnnotationRecord[],
  change: (annotation: AnnotationRecord) => AnnotationRecord,
  history?: HistoryOptions,
): Promise<PageResult | undefined> | null {
  if (annotations.length === 0) return null
  return canvasPageAnnotationsReplace(
    pageKey,
    annotations.map((before) => ({ before, after: change(before) })),
    history,
  )
}

/** Changes those that the user may change. */
export const editAnnotations =
  (
    pageKey: PageKey,
    ids: Ids,
    change: (annotation: AnnotationRecord) => AnnotationRecord,
    history?: HistoryOptions,
  ): PageThunk =>
  (_dispatch, getState) =>
    changePageAnnotations(pageKey, editableOnPage(getState(), pageKey, ids), change, history)

// ---- locking and hiding ----

type Flag = 'isLocked' | 'isHidden'

export const setAnnotationsFlag =
  (pageKey: PageKey, ids: Ids, flag: Flag, isSet: boolean): PageThunk =>
  (_dispatch, getState) =>
    changePageAnnotations(
      pageKey,
      editableOnPage(getState(), pageKey, ids, { ignoresLock: true }).filter((each) => Boolean(each[flag]) !== isSet),
      (annotation) => ({ ...annotation, [flag]: isSet }),
    )

/** Sets a flag on all markups, or takes it from all if each has it. */
const toggleFlag =
  (flag: Flag) =>
  (pageKey: PageKey, ids: Ids): PageThunk =>
  (dispatch, getState) => {
    const annotations = editableOnPage(getState(), pageKey, ids, { ignoresLock: true })
    return dispatch(setAnnotationsFlag(pageKey, ids, flag, !annotations.every((annotation) => annotation[flag])))
  }

export const toggleAnnotationsLock = toggleFlag('isLocked')
export const toggleAnnotationsHidden = toggleFlag('isHidden')

/** The locked markups of a page that the user may unlock */
export function getUnlockableAnnotations(state: RootState, pageKey: PageKey): readonly AnnotationRecord[] {
  const locked = Object.values(getPageAnnotationMap(state, pageKey) ?? {}).filter(({ isLocked }) => isLocked)
  return filterEditableAnnotations(locked, getCurrentUserId(state), getDocumentRole(pageKey)(state), true, true)
}

export const unlockPageAnnotations =
  (pageKey: PageKey): PageThunk =>
  (_dispatch, getState) =>
    changePageAnnotations(pageKey, getUnlockableAnnotations(getState(), pageKey), (annotation) => ({
      ...annotation,
      isLocked: false,
    }))

// ---- ungrouping ----

const alone = ({ groupId: _group, ...annotation }: AnnotationRecord): AnnotationRecord => annotation

/** Takes groups apart and selects their members, together with what was given besides. */
export const ungroupPageAnnotations =
  (pageKey: PageKey, ids: Ids): Thunk<Promise<void>> =>
  async (_dispatch, getState) => {
    const changes: RecordChange[] = []
    const others: string[] = []
    for (const id of ids) {
      const annotation = getAnnotation(getState(), pageKey, id)
      if (!annotation) continue
      const { childAnnotations, groupId } = annotation
      if (childAnnotations?.length) {
        changes.push(...takeStampApart(annotation, alone))
      } else if (groupId) changes.push({ before: annotation, after: alone(annotation) })
      else others.push(id)
    }
    if (changes.length > 0) await applyChangesAndSelect(pageKey, changes, others)
  }

// ---- measurements ----

const reset =
  (change: (annotation: AnnotationRecord) => AnnotationRecord) =>
  (pageKey: PageKey, ids: Ids): PageThunk =>
  (_dispatch, getState) => {
    const measurements = editableOnPage(getState(), pageKey, ids).filter((annotation) =>
      isMeasurementType(getAnnotationType(annotation)),
    )
    return changePageAnnotations(pageKey, measurements, (annotation) => change(flattenIfReference(annotation)))
  }

export const resetMeasurementCaptions = reset((annotation) => ({
  ...annotation,
  captionOffset: null,
  captionAngle: null,
  segmentCaptionOffsets: null,
}))

type Length = AnnotationRecord & { readonly type: 'length' }
export const isLength = (annotation: AnnotationRecord): annotation is Length => annotation.type === 'length'

/** Nothing for one that is damaged: the others still have theirs. */
export function defaultLeaderLengthOf(length: Length): number | undefined {
  try {
    return getDefaultLeaderLength(length, getMeasurementCaptionProps(length).captionLines.length)
  } catch {
    return undefined
  }
}

/** A caption that was moved stays beside the line. */
export const resetLengthOffset = reset((annotation) => {
  const lengthOffset = isLength(annotation) ? defaultLeaderLengthOf(annotation) : undefined
  if (lengthOffset === undefined) return annotation
  const { captionOffset, lengthOffset: before = 0 } = annotation
  return {
    ...annotation,
    lengthOffset,
    ...(captionOffset && { captionOffset: shiftCaptionOffset(lengthOffset - before, captionOffset) }),
  }
})

/** They follow the scale of their page again. */
export const resetMeasurementScale = reset(({ scaleId: _own, ...annotation }) => annotation)
