import { sortAnnotations } from '@/annotations/drawing-order'
import { type AnnotationRecord, flattenIfReference, normalizeAnnotation, unwrapReference } from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { normalizeQuarterTurns } from '@/core/geometry/angles'
import { quarterTurnMatrix } from '@/core/geometry/matrices'
import type { PagePoint } from '@/core/geometry/points'
import { getState, type Thunk } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { getPageById } from '@/documents/store/pages-slice'
import { canvasPageAnnotationsReplace } from '@/sync/annotation-intents/page-intents'
import { withComputedBounds } from '../renderers/annotation-bounds'
import { setCurrentTool } from '../toolbox/current-tool'
import { withStampWords } from '../toolbox/stamp-words'
import { canvasStampsCreate, type StampEntry } from '../toolbox/stamps'
import { canJoinGroup, isGroupableType } from './group-rules'
import { placeUpright } from './placing'

type Annotations = readonly AnnotationRecord[]

/** Whether a markup looks the same on any page, and as a part of something else */
export function canJoinStamp(annotation: AnnotationRecord): boolean {
  const plain = unwrapReference(annotation)
  return plain !== undefined && isGroupableType(plain.type) && canJoinGroup(plain)
}

/** Layer, group and lock are those of the stamp. */
const asPart = (annotation: AnnotationRecord): AnnotationRecord => ({
  ...flattenIfReference(annotation),
  layerId: null,
  groupId: null,
  isLocked: false,
})

/**
 * The parts of a stamp on the page of the markup that is to show them, which keeps its own fields. They lie upright, and
 * say what holds there today.
 */
export function fillStamp(stamp: AnnotationRecord, parts: Annotations): AnnotationRecord {
  const { pageId, userId, turns } = stamp
  const filled = parts.map(withStampWords(getState(), pageId))
  return { ...stamp, childAnnotations: filled.map((part) => ({ ...part, pageId, userId, turns })) }
}

/** Puts an upright stamp with its centre on the point, as the page is turned. Nothing where it shows nothing. */
export const placeStamp = (stamp: AnnotationRecord, at: PagePoint): AnnotationRecord | null =>
  placeUpright([stamp], { at, turns: stamp.turns })?.[0] ?? null

/** Saves markups of a page as a stamp, takes it in hand, and puts it in their place. When it can't be saved, they stay. */
export const groupAsStamp =
  (pageKey: PageKey, annotations: Annotations, userId: string): Thunk<Promise<StampEntry | undefined>> =>
  async (dispatch, getState) => {
    const turns = getPageById(pageKey.pageId)(getState())?.dimensions?.turns
    if (turns === undefined || annotations.length === 0) return undefined

    const { pageId } = pageKey
    const base = { type: 'stamp', userId, pageId, turns } as const
    const uprightOf = (parts: Annotations): AnnotationRecord => {
      const onPage = normalizeAnnotation({ ...base, childAnnotations: sortAnnotations(parts).map(asPart) })
      const upright = transformAnnotation(onPage, quarterTurnMatrix(normalizeQuarterTurns(-turns)))
      return withComputedBounds({ ...upright, turns: 0 })
    }
    const entry = await canvasStampsCreate(uprightOf(annotations))
    dispatch(setCurrentTool('stamp', { stampId: entry.id }))

    // The stamp on the page is made of what its parts are by now, for that took a while.
    const current = getPageAnnotationMap(getState(), pageKey) ?? {}
    const parts = sortAnnotations(annotations.flatMap(({ id }) => current[id] ?? []))
    const top = parts.at(-1)
    if (!top) return entry
    const { layerId, zOrder } = top
    const stamp = normalizeAnnotation({ ...uprightOf(parts), ...base, id: newId(), layerId, zOrder })
    const after = transformAnnotation(fillStamp(stamp, stamp.childAnnotations), quarterTurnMatrix(turns))
    await canvasPageAnnotationsReplace(pageKey, [
      ...parts.map((before) => ({ before })),
      { after: withComputedBounds(after) },
    ])
    return entry
  }
