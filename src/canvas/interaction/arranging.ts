import { drawClass, sortAnnotations, Z_ORDER_STEP } from '@/annotations/drawing-order'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { hitAnnotations } from '@/annotations/geometry/hit-test'
import type { AnnotationRecord } from '@/annotations/records'
import { rectToFixedPolygons } from '@/core/geometry/polygons'
import type { Thunk } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import type { PageKey } from '@/core/values/document-keys'
import type { PageResult } from '@/documents/annotations/change-intents'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { isOfThisDevice } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { canvasPageAnnotationsReplace } from '@/sync/annotation-intents/page-intents'

type Annotations = readonly AnnotationRecord[]
type NonEmpty = readonly [AnnotationRecord, ...AnnotationRecord[]]
/** The new z-order of each markup that is moved, given those that lie over or under it; both in drawing order. */
type Rule = (own: NonEmpty, others: NonEmpty) => readonly number[]

const zOrderOf = ({ zOrder }: AnnotationRecord): number => zOrder ?? 0
const lastOf = ([first, ...rest]: NonEmpty): AnnotationRecord => rest.at(-1) ?? first
const hasSome = (annotations: Annotations): annotations is NonEmpty => annotations.length > 0

const above = (zOrder: number, count: number, step = Z_ORDER_STEP) =>
  Array.from({ length: count }, (_, index) => zOrder + (index + 1) * step)

const below = (zOrder: number, count: number, step = Z_ORDER_STEP) =>
  Array.from({ length: count }, (_, index) => zOrder - (count - index) * step)

const toFront: Rule = (own, others) => above(zOrderOf(lastOf(others)), own.length)
const toBack: Rule = (own, others) => below(zOrderOf(others[0]), own.length)

/** Into the gap above the next one: nothing is numbered anew, so orders may become fractions. */
const forward: Rule = (own, others) => {
  const top = zOrderOf(lastOf(own))
  const passed = zOrderOf(others.find((other) => zOrderOf(other) > top) ?? lastOf(others))
  const next = others.map(zOrderOf).find((zOrder) => zOrder > passed) ?? Number.POSITIVE_INFINITY
  return above(passed, own.length, Math.min((next - passed) / (own.length + 1), Z_ORDER_STEP))
}

const backward: Rule = (own, others) => {
  const bottom = zOrderOf(own[0])
  const passed = zOrderOf(others.findLast((other) => zOrderOf(other) <= bottom) ?? others[0])
  const next = others.map(zOrderOf).findLast((zOrder) => zOrder < passed) ?? Number.NEGATIVE_INFINITY
  return below(passed, own.length, Math.min((passed - next) / (own.length + 1), Z_ORDER_STEP))
}

/** The area that a markup covers; its box where it has no outline. */
function coveredArea(annotation: AnnotationRecord) {
  const geometry = getAnnotationGeometry(annotation)
  const polygon = geometry.polygon()
  const box = polygon.length === 0 && geometry.boundingBox()
  return box ? rectToFixedPolygons(box) : polygon
}

function overlapping(own: Annotations, others: Annotations): Annotations {
  const hit = new Set(own.flatMap((annotation) => hitAnnotations(coveredArea(annotation))(others)))
  return others.filter((other) => hit.has(other))
}

const arrange =
  (chooseRule: (others: Annotations) => Rule) =>
  (pageKey: PageKey, ids: readonly string[]): Thunk<Promise<PageResult | undefined> | null> =>
  (_dispatch, getState) => {
    const userId = getCurrentUserId(getState())
    const wanted = new Set(ids)
    // What is only on this device is everybody's here: whoever signs in goes on with what a guest has drawn.
    const isOfDevice = isOfThisDevice(getDocumentById(pageKey.documentId)(getState()))
    const isOwn = ({ id, userId: author, isLocked }: AnnotationRecord) =>
      wanted.has(id) && (isOfDevice || author === userId) && !isLocked
    const annotations = sortAnnotations(Object.values(getPageAnnotationMap(getState(), pageKey) ?? {}))
    const own = annotations.filter(isOwn)
    // Markups of the file always lie under our own, whatever their z-order says.
    const classes = new Set(own.map(drawClass))
    const others = overlapping(
      own,
      annotations.filter((annotation) => !isOwn(annotation) && classes.has(drawClass(annotation))),
    )
    if (!hasSome(own) || !hasSome(others)) return null
    const zOrders = chooseRule(others)(own, others)
    const changes = own
      .map((before, index) => ({ before, after: { ...before, zOrder: zOrders[index] ?? before.zOrder } }))
      .filter(({ before, after }) => before.zOrder !== after.zOrder)
    return changes.length > 0 ? canvasPageAnnotationsReplace(pageKey, changes) : null
  }

export const bringAnnotationsToFront = arrange(() => toFront)
export const sendAnnotationsToBack = arrange(() => toBack)
export const bringAnnotationsForward = arrange((others) => (others.length === 1 ? toFront : forward))
export const sendAnnotationsBackward = arrange((others) => (others.length === 1 ? toBack : backward))
