import { isAreaType, kindOf } from '@/annotations/kinds'
import type { AnnotationRecord } from '@/annotations/records'
import { invertMatrix, type Matrix2D, transformPoint } from '@/core/geometry/matrices'
import { type Path, pointsToPath } from '@/core/geometry/path-commands'
import { type PagePoint, type Point, roundPoint } from '@/core/geometry/points'
import { hasPositiveArea, isSelfIntersecting } from '@/core/geometry/polygons'
import { rectContainsPoint, rectEdges, rectFromPoints } from '@/core/geometry/rectangles'
import { segmentsCross } from '@/core/geometry/segments'
import { hasModifiers } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import type { HeldModifiers, PointerPoint } from './gripper-transforms'

/** A vertex of one markup in the middle of a drag. */
export interface VertexEditState {
  readonly annotation: AnnotationRecord
  readonly index: number
  /** From page space to the markup's own. */
  readonly matrix: Matrix2D<'page', 'own'>
  /** All vertices on the page, as the drag found them. */
  readonly points: readonly PagePoint[]
  /** The same in the markup's own space. */
  readonly vertices: readonly Point<'own'>[]
  /** The drag puts a new vertex beside the old one. */
  readonly duplicate: boolean
  /** The new vertex comes before the old one. */
  readonly alternate: boolean
  /** Where the pointer is; absent until it moves. */
  readonly point?: PointerPoint
  /** The markup's geometry with the vertex there. */
  readonly path?: Path
  /** The shape would cross itself: it can't be left like this. */
  readonly isInvalid?: boolean
}

const acceptsVertices = ({ type, geometry }: AnnotationRecord): boolean =>
  Boolean(geometry?.length) && kindOf(type)?.vertices === 'free'

const isClosed = (path: Path | undefined) => path?.at(-1)?.type === 'Z'

const toOwnSpace = (point: Point, matrix: Matrix2D<string, 'own'>): Point<'own'> =>
  roundPoint(transformPoint(point, matrix))

/**
 * A callout lists the tip of its arrow, the knee and all four corners of its box, each followed by the one opposite; two
 * opposite corners are kept.
 */
const CALLOUT_POINTS = 4

/** The markup's path through changed vertices; `index` is the one that was changed. */
function geometryThrough(annotation: AnnotationRecord, vertices: readonly Point[], index: number): Path {
  if (annotation.type !== 'callout') return pointsToPath(vertices, isClosed(annotation.geometry))
  const isFirstPair = index < CALLOUT_POINTS
  return pointsToPath(
    isFirstPair ? vertices.slice(0, CALLOUT_POINTS) : [...vertices.slice(0, 2), ...vertices.slice(-2)],
  )
}

/** The tip must stay outside of the box, and the arrow must not run through it. */
function isValidCallout([tip, knee, corner, opposite]: readonly Point[]): boolean {
  if (!tip || !knee || !corner || !opposite) return false
  const box = rectFromPoints(corner, opposite)
  return !rectContainsPoint(box, tip) && !rectEdges(box).some((edge) => segmentsCross(edge, [tip, knee]))
}

function isValidGeometry({ type }: AnnotationRecord, path: Path): boolean {
  const points = path.flatMap((command) => (command.type === 'Z' ? [] : command))
  if (type === 'callout') return isValidCallout(points)
  // Nobody could say how large an area is that crosses itself.
  return !isAreaType(type) || !isSelfIntersecting(points)
}

export function setupVertex(
  annotation: AnnotationRecord,
  points: readonly PagePoint[],
  index: number,
  held: HeldModifiers,
): VertexEditState {
  const matrix: Matrix2D<'page', 'own'> = invertMatrix(annotation.matrix)
  const isShiftHeld = Boolean(held.shiftKey)
  return {
    annotation,
    index,
    matrix,
    points,
    vertices: points.map((point) => toOwnSpace(point, matrix)),
    duplicate: acceptsVertices(annotation) && hasModifiers(held, keyboardShortcuts.alternateSnapKeyModifiers),
    // On the same side of the corner, whichever way round the shape runs.
    alternate: hasPositiveArea(points) ? isShiftHeld : !isShiftHeld,
  }
}

/** The markup's geometry with the dragged vertex at a point of the page. */
function geometryWithVertexAt(edit: VertexEditState, point: PagePoint): Path {
  const { annotation, vertices, index, duplicate, alternate, matrix } = edit
  const vertex = toOwnSpace(point, matrix)
  const changed = duplicate
    ? vertices.toSpliced(alternate ? index : index + 1, 0, vertex)
    : vertices.with(index, vertex)
  return geometryThrough(annotation, changed, index)
}

export function moveVertex(edit: VertexEditState, point: PointerPoint): VertexEditState {
  const path = geometryWithVertexAt(edit, point)
  return { ...edit, point, path, isInvalid: !isValidGeometry(edit.annotation, path) }
}

/** The vertices from which lines lead to the dragged one */
export function neighboursOf({ annotation, points, index, duplicate }: VertexEditState): PagePoint[] {
  const joined = duplicate ? [index - 1, index, index + 1] : [index - 1, index + 1]
  return joined.flatMap(
    (other) => (isClosed(annotation.geometry) ? points.at(other % points.length) : points[other]) ?? [],
  )
}

/** With one corner moved, a rectangle is none any more. */
export function asFreeShape(annotation: AnnotationRecord): AnnotationRecord {
  if (annotation.type === 'rectangle') return { ...annotation, type: 'polygon' }
  return annotation.type === 'rectangleArea' ? { ...annotation, type: 'area' } : annotation
}

/** Nothing where the markup can't do without the vertex. */
export function withoutVertex(
  annotation: AnnotationRecord,
  points: readonly PagePoint[],
  index: number,
): AnnotationRecord | null {
  const least = isClosed(annotation.geometry) ? 3 : 2
  if (!acceptsVertices(annotation) || points.length <= least) return null
  const matrix: Matrix2D<'page', 'own'> = invertMatrix(annotation.matrix)
  const vertices = points.toSpliced(index, 1).map((point) => toOwnSpace(point, matrix))
  const geometry = geometryThrough(annotation, vertices, index)
  return isValidGeometry(annotation, geometry) ? asFreeShape({ ...annotation, geometry }) : null
}
