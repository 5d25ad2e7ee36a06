import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { type AnnotationRecord, isReferenceAnnotation } from '@/annotations/records'
import { clipperDifference, clipperInflate, clipperUnion } from '@/core/geometry/clipper'
import { composeMatrices, invertMatrix, type Matrix2D, multiplyMatrices } from '@/core/geometry/matrices'
import { pathBounds, transformPathRaw } from '@/core/geometry/path-commands'
import { FIXED_POINT_SCALE, type Polygons, polygonsToPath } from '@/core/geometry/polygons'
import { deepEqual } from '@/core/values/deep-equal'
import { pick } from '@/core/values/records'
import type { MarkupCommand } from '@/documents/annotations/change-intents'
import { joinEdit } from './changed-fields'

type Markup = AnnotationRecord

/** A stroke from which something was rubbed out is drawn as an area. */
const INK = ['geometry', 'fill', 'fillOpacity', 'stroke', 'strokeOpacity', 'strokeWidth'] as const

/** Of the fields that an edit changes, those from which it follows where a markup lies, and what is left of a stroke */
export const shapeOf = (record: Markup, changed: readonly string[]): Partial<Markup> => ({
  ...(changed.includes('matrix') && { matrix: record.matrix }),
  ...(record.type === 'ink' && changed.includes('geometry') && pick(record, INK)),
})

const isSamePlace = (a: Matrix2D, b: Matrix2D) => a.every((value, index) => Math.abs(value - (b[index] ?? 0)) < 0.01)

/** Where the edit puts the markup. If somebody else has moved it since, both moves stand. */
function joinMoves(now: Matrix2D, before: Matrix2D, after: Matrix2D): Matrix2D {
  return isSamePlace(now, before) ? after : composeMatrices(now, invertMatrix(before), after)
}

/** At most so wide are the splinters that rounding leaves between areas with a common edge. */
const SPLINTER = FIXED_POINT_SCALE / 50
const withoutSplinters = (rings: Polygons): Polygons => clipperInflate(clipperInflate(rings, -SPLINTER), SPLINTER)

/** Takes away from the stroke what the edit took away, and gives back what it gave back. */
function joinCuts(now: Markup, before: Markup, after: Markup): Partial<Markup> {
  const { matrix } = before
  const areaOf = (record: Markup) => getAnnotationGeometry({ ...record, matrix }).polygon()
  const [old, mine] = [areaOf(before), areaOf(after)]
  const [gone, back] = [clipperDifference(old, mine), clipperDifference(mine, old)].map(withoutSplinters)
  const rest = clipperUnion(clipperDifference(areaOf(now), gone ?? []), back)
  if (rest.length === 0) return {}
  const geometry = transformPathRaw(polygonsToPath(rest), invertMatrix(matrix))
  return { ...pick(after.strokeOpacity ? now : after, INK), geometry, bounds: pathBounds(geometry) }
}

/** What an edit makes of the shape that others have given a markup since: two moves both stand, and so do two cuts. */
export function joinShapes(now: Markup, before: Markup, after: Markup, changed: readonly string[]): Partial<Markup> {
  const isCut = after.type === 'ink' && changed.includes('geometry') && !deepEqual(now.geometry, before.geometry)
  return {
    ...(changed.includes('matrix') && { matrix: joinMoves(now.matrix, before.matrix, after.matrix) }),
    ...(isCut && joinCuts(now, before, after)),
  }
}

/**
 * Two have changed the same markup of the file. Whoever only moves one leaves it what it is, while another change makes one
 * of ours of it: then that is moved as well.
 */
function joinMoveOfFile(now: Markup, edited: Markup): Markup {
  const [ours, moved] = isReferenceAnnotation(now) ? [edited, now] : [now, edited]
  return { ...ours, id: now.id, revision: now.revision, matrix: multiplyMatrices(ours.matrix, moved.matrix) }
}

/** Does to a markup that others have changed what an edit did to it before. It must not have that edit yet. */
export function joinWithOthers(now: Markup, edit: Omit<MarkupCommand, 'type'>): ReturnType<typeof joinEdit> {
  const { annotation: edited, changed, shapeBefore } = edit
  if (isReferenceAnnotation(now) !== isReferenceAnnotation(edited))
    return { annotation: joinMoveOfFile(now, edited), lost: [] }
  const { annotation, lost } = joinEdit(now, edit)
  const after = { ...now, ...edited }
  if (!changed || !shapeBefore) return { annotation, lost }
  return { annotation: { ...annotation, ...joinShapes(now, { ...after, ...shapeBefore }, after, changed) }, lost }
}
