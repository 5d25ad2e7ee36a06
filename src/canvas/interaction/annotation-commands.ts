import { type AnnotationRecord, unwrapReference } from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { flipHorizontalMatrix, flipVerticalMatrix, transformXY, translationMatrix } from '@/core/geometry/matrices'
import { type EdgeRect, rectCenter, transformRect } from '@/core/geometry/rectangles'
import { getState, type Thunk } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUserId } from '@/core/user/current-user'
import type { PageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import type { PageResult, RecordChange } from '@/documents/annotations/change-intents'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { canvasPageSelectionSet, getVisibilityOptions, isAnnotationSelectable } from '@/documents/annotations/selection'
import { getPageById } from '@/documents/store/pages-slice'
import { canEditAnnotation } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import {
  canvasPageAnnotationsDelete,
  canvasPageAnnotationsDuplicate,
  canvasPageAnnotationsReplace,
  canvasPageAnnotationsReplaceNoSelect,
} from '@/sync/annotation-intents/page-intents'
import { annotationsBoundingBox } from '../renderers/annotation-bounds'
import { canJoinGroup, takeStampApart, unitsOf } from './group-rules'
import { annotationCanTransform } from './selection-geometry'

type Annotations = readonly AnnotationRecord[]
type Ids = readonly string[]
type PageThunk = Thunk<Promise<PageResult | undefined> | null>

const onPage = (state: RootState, pageKey: PageKey, ids: Ids): Annotations => {
  const annotations = getPageAnnotationMap(state, pageKey)
  return ids.flatMap((id) => annotations?.[id] ?? [])
}

function editable(state: RootState, pageKey: PageKey, annotations: Annotations): Annotations {
  const [userId, role] = [getCurrentUserId(state), getDocumentRole(pageKey)(state)]
  return annotations.filter((annotation) => canEditAnnotation(annotation, userId, role, true))
}

/** What the user may move. Marks on words belong to their words. */
const movable = (state: RootState, pageKey: PageKey, annotations: Annotations): Annotations =>
  editable(state, pageKey, annotations).filter((annotation) => annotationCanTransform(annotation, 'translate'))

const replace = (pageKey: PageKey, changes: readonly RecordChange[]) =>
  changes.length > 0 ? canvasPageAnnotationsReplace(pageKey, changes) : null

// ---- deleting and duplicating ----

export const removeAnnotations =
  (pageKey: PageKey, ids: Ids): PageThunk =>
  (_dispatch, getCurrentState) => {
    const state = getCurrentState()
    return canvasPageAnnotationsDelete(pageKey, editable(state, pageKey, onPage(state, pageKey, ids)))
  }

/** A markup of the file that nothing here can stand for has nothing to copy. */
export const isCopyableAnnotation = (annotation: AnnotationRecord): boolean =>
  annotation.type !== 'documentReference' || unwrapReference(annotation) !== undefined

export const duplicateAnnotations =
  (pageKey: PageKey, ids: Ids): PageThunk =>
  (_dispatch, getCurrentState) => {
    const state = getCurrentState()
    const copied = onPage(state, pageKey, ids).filter(isCopyableAnnotation)
    return canvasPageAnnotationsDuplicate(pageKey, copied, getCurrentUserId(state))
  }

// ---- flipping and aligning ----

/**
 * Mirrors markups from left to right ("x") or upside down ("y"), as the page is seen: each in its place, or all of them
 * as one.
 */
export const flipAnnotations =
  (pageKey: PageKey, ids: Ids, axis: 'x' | 'y', asOne: boolean): PageThunk =>
  (_dispatch, getCurrentState) => {
    const state = getCurrentState()
    const annotations = movable(state, pageKey, onPage(state, pageKey, ids))
    const turns = getPageById(pageKey.pageId)(state)?.dimensions?.turns ?? 0
    const isAcross = (axis === 'x') === (turns % 2 === 0)
    const units = asOne ? [annotations] : unitsOf(annotations)
    const changes = units.flatMap((unit) => {
      const box = annotationsBoundingBox(unit, { flush: true })
      if (!box) return []
      const mirror = (isAcross ? flipHorizontalMatrix : flipVerticalMatrix)(rectCenter(box))
      return unit.map((before) => ({ before, after: transformAnnotation(before, mirror) }))
    })
    return replace(pageKey, changes)
  }

export type AlignEdge = 'left' | 'right' | 'top' | 'bottom' | 'centerX' | 'centerY'

function distanceToEdge(edge: AlignEdge, box: EdgeRect, target: EdgeRect): [dx: number, dy: number] {
  const [from, to] = [rectCenter(box), rectCenter(target)]
  if (edge === 'centerX') return [to.x - from.x, 0]
  if (edge === 'centerY') return [0, to.y - from.y]
  const distance = target[edge] - box[edge]
  return edge === 'left' || edge === 'right' ? [distance, 0] : [0, distance]
}

/** Moves markups to a common edge, as the page is seen. Those that can't be moved stay: the others come to them. */
export const alignAnnotations =
  (pageKey: PageKey, ids: Ids, edge: AlignEdge): PageThunk =>
  (_dispatch, getCurrentState) => {
    const state = getCurrentState()
    const dimensions = getPageById(pageKey.pageId)(state)?.dimensions
    const annotations = onPage(state, pageKey, ids)
    const moved = movable(state, pageKey, annotations)
    const fixed = annotations.filter((annotation) => !moved.includes(annotation))
    const reference = annotationsBoundingBox(fixed.length > 0 ? fixed : annotations)
    if (!dimensions || !reference) return null

    const target = transformRect(reference, dimensions.matrix)
    const [a, b, c, d] = dimensions.inverseMatrix
    const changes = unitsOf(moved).flatMap((unit) => {
      const box = annotationsBoundingBox(unit)
      if (!box) return []
      const [dx, dy] = distanceToEdge(edge, transformRect(box, dimensions.matrix), target)
      const { x, y } = transformXY(dx, dy, [a, b, c, d, 0, 0])
      return x === 0 && y === 0
        ? []
        : unit.map((before) => ({ before, after: transformAnnotation(before, translationMatrix(x, y)) }))
    })
    return replace(pageKey, changes)
  }

// ---- grouping ----

/** Changes markups of a page and selects them, but for those that the present view keeps from being selected. */
export async function applyChangesAndSelect(
  pageKey: PageKey,
  changes: readonly RecordChange[],
  extraIds: Ids = [],
): Promise<void> {
  const result = await canvasPageAnnotationsReplaceNoSelect(pageKey, changes)
  const { add = [], update = [] } = result?.changes ?? {}
  const options = getVisibilityOptions(getState(), pageKey)
  const changed = [...add, ...update].filter((record) => isAnnotationSelectable(record, options))
  canvasPageSelectionSet(pageKey, [...changed.map(({ id }) => id), ...extraIds])
}

/** Joins markups of a page to one new group. A stamp among them is taken apart: its parts join in its place. */
export async function groupAnnotations(
  pageKey: PageKey,
  ids: Ids,
  { select = true }: { readonly select?: boolean } = {},
): Promise<void> {
  const groupId = newId()
  const changes: RecordChange[] = []
  const leftOut: string[] = []
  for (const annotation of onPage(getState(), pageKey, ids)) {
    const { childAnnotations } = annotation
    if (childAnnotations?.length) {
      changes.push(...takeStampApart(annotation, (part) => ({ ...part, groupId })))
    } else if (canJoinGroup(annotation)) {
      changes.push({ before: annotation, after: { ...annotation, groupId } })
    } else {
      leftOut.push(annotation.id)
    }
  }
  if (select) await applyChangesAndSelect(pageKey, changes, leftOut)
  else await canvasPageAnnotationsReplaceNoSelect(pageKey, changes)
}
