import { kindOf } from '@/annotations/kinds'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { type AnnotationRecord, unwrapReference, withoutReference } from '@/annotations/records'
import {
  type Degrees,
  degreesToRadians,
  quarterTurnsToRadians,
  type Radians,
  radiansToNormalizedDegrees,
} from '@/core/geometry/angles'
import {
  composeMatrices,
  IDENTITY_MATRIX,
  invertMatrix,
  type Matrix2D,
  matrixRotation,
  multiplyMatrices,
  rotationMatrix,
  scaleMatrix,
  transformPoint,
  transformXY,
  translationMatrix,
} from '@/core/geometry/matrices'
import type { PagePoint } from '@/core/geometry/points'
import {
  type Quad,
  quadCenter,
  quadInsetsBetween,
  quadToPoints,
  quadToRect,
  rectToQuad,
  transformQuad,
  transformRectToQuad,
} from '@/core/geometry/quads'
import { type EdgeRect, rectCenter, rectHeight, rectWidth, ZERO_RECT } from '@/core/geometry/rectangles'
import { roundTo } from '@/core/values/numbers'
import type { EditionTransform } from '@/documents/annotations/collection'
import { annotationsBoundingBox } from '../renderers/annotation-bounds'

type Annotations = readonly AnnotationRecord[]

export type ScaleName = 'scaleTC' | 'scaleBC' | 'scaleRC' | 'scaleLC' | 'scaleTL' | 'scaleTR' | 'scaleBL' | 'scaleBR'
/** What is done to a selection. Scales are named after where their grippers are seen on an upright page. */
export type GripperName = 'translate' | 'rotate' | ScaleName

// Page space is y-up: the edge that quads call `top` has the smallest y and is seen at the bottom of an upright page.

// ---- the rotation that markups share ----

/** A markup of the file is turned by what it holds and by its own wrapper. */
function annotationRotation(annotation: AnnotationRecord): Radians {
  const inner = unwrapReference(annotation)
  if (!inner || inner === annotation) return matrixRotation(annotation.matrix)
  return matrixRotation(multiplyMatrices(inner.matrix ?? IDENTITY_MATRIX, annotation.matrix ?? IDENTITY_MATRIX))
}

/** Markups that were turned together may differ in the last digits. Degrees. */
const SAME_ROTATION = 1e-9

const sameRotation = (a: Radians, b: Radians) => {
  const difference = Math.abs(radiansToNormalizedDegrees(a) - radiansToNormalizedDegrees(b))
  return Math.min(difference, 360 - difference) < SAME_ROTATION
}

const sharedRotations = new WeakMap<Annotations, Radians | null>()

/** Null where markups are turned differently, and for none. */
export function sharedAnnotationRotation(annotations: Annotations): Radians | null {
  const known = sharedRotations.get(annotations)
  if (known !== undefined) return known
  const [first, ...others] = annotations
  const rotation = first ? annotationRotation(first) : null
  const isShared = rotation !== null && others.every((other) => sameRotation(annotationRotation(other), rotation))
  const shared = isShared ? rotation : null
  sharedRotations.set(annotations, shared)
  return shared
}

// ---- the frame around a selection ----

/** Turned with the markups where all are turned alike. The corners lie close to their shapes, without the lines' width. */
export interface SelectionBounds extends Quad<'page'> {
  /** The same box around all that is drawn. */
  readonly base: Quad<'page'>
  /** How far `base` reaches beyond the corners: top, right, bottom, left of the upright frame. */
  readonly offset: readonly [top: number, right: number, bottom: number, left: number]
  readonly rotation: Radians | null
  readonly center: PagePoint
}

const boxOf = (annotations: Annotations, flush: boolean): EdgeRect<'page'> =>
  annotationsBoundingBox(annotations, { flush }) ?? ZERO_RECT

function frameOf(annotations: Annotations, rotation: Radians | null, flush: boolean): Quad<'page'> {
  const box = boxOf(annotations, flush)
  if (!rotation) return rectToQuad(box)
  const turn: Matrix2D<'page', 'page'> = rotationMatrix(rotation, rectCenter(box))
  const back = invertMatrix(turn)
  const upright = annotations.map((annotation) => ({
    ...annotation,
    matrix: multiplyMatrices(annotation.matrix ?? IDENTITY_MATRIX, back),
  }))
  return transformRectToQuad(boxOf(upright, flush), turn)
}

export function rotatedSelectionBounds(annotations: Annotations): SelectionBounds {
  const rotation = sharedAnnotationRotation(annotations)
  const shown = annotations.map(withoutReference)
  const flush = frameOf(shown, rotation, true)
  const base = frameOf(shown, rotation, false)
  return { ...flush, base, offset: quadInsetsBetween(flush, base), rotation, center: quadCenter(flush) }
}

export const singleAnnotationBounds = (annotation: AnnotationRecord): SelectionBounds =>
  rotatedSelectionBounds([annotation])

// ---- position, size and rotation as numbers ----

/** People turn clockwise, page space counter-clockwise. Its own inverse. */
export const clockwiseDegrees = (degrees: Degrees): Degrees => (360 - degrees) % 360

type PageView = Pick<PageDimensions, 'turns' | 'matrix'>

const hasUpperSide = (annotation: AnnotationRecord): boolean => {
  const { type, subtype } = unwrapReference(annotation) ?? {}
  return type === 'text' || type === 'image' || type === 'snapshot' || subtype === 'signature'
}

/**
 * The rotation with which the frame of a selection stands upright before the reader. Words and pictures are turned as
 * their page is; lines are drawn there as they are seen.
 */
export const uprightRotation = (annotations: Annotations, { turns }: Pick<PageView, 'turns'>): Radians =>
  sharedAnnotationRotation(annotations) !== null && annotations.some(hasUpperSide) ? quarterTurnsToRadians(turns) : 0

/** `x`, `y`, `width` and `height` are those of the displayed page, the rest belongs to page space. */
export interface SelectionGeometry {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  /** Clockwise from upright; null where markups are turned differently. */
  readonly rotation: Degrees | null
  /** Undoes the shared rotation, and `rotationMatrix` brings it back. */
  readonly upMatrix: Matrix2D<'page', 'page'>
  readonly rotationMatrix: Matrix2D<'page', 'page'>
  /** The corner of the upright frame that is seen at its top left: it stays when the size changes. */
  readonly anchor: PagePoint
  readonly center: PagePoint
  /** The page lies on its side: what is seen as width is a height. */
  readonly swapAxes: boolean
}

export function selectionGeometry(annotations: Annotations, page: PageView): SelectionGeometry | null {
  if (annotations.length === 0) return null
  const bounds = rotatedSelectionBounds(annotations)
  const { center } = bounds
  const rotation = bounds.rotation === null ? null : bounds.rotation - uprightRotation(annotations, page)
  const turn: Matrix2D<'page', 'page'> = rotationMatrix(rotation ?? 0, center)
  const upMatrix = invertMatrix(turn)
  const upright = transformQuad(bounds, upMatrix)
  const turnedBox = quadToRect(transformQuad(bounds, page.matrix))
  const uprightBox = quadToRect(transformQuad(upright, page.matrix))
  const fromTopLeft = (corner: PagePoint) => {
    const { x, y } = transformPoint(corner, page.matrix)
    return x + y
  }
  const anchor = quadToPoints(upright).reduce((a, b) => (fromTopLeft(b) < fromTopLeft(a) ? b : a))
  return {
    x: turnedBox.left,
    y: turnedBox.top,
    width: rectWidth(uprightBox),
    height: rectHeight(uprightBox),
    // What is a hair's breadth from upright has no 360 degrees.
    rotation: rotation === null ? null : clockwiseDegrees(roundTo(radiansToNormalizedDegrees(rotation), 1e9)),
    upMatrix,
    rotationMatrix: turn,
    anchor,
    center,
    swapAxes: page.turns % 2 !== 0,
  }
}

/** Smaller sizes than this can't be typed: nothing could be seen or enlarged again. */
export const MIN_SELECTION_SIZE = 1

/** Moves the selection to a typed coordinate. */
export function moveSelectionTransform(
  geometry: SelectionGeometry,
  page: PageView,
  axis: 'x' | 'y',
  value: number,
): EditionTransform {
  const distance = value - geometry[axis]
  const [a, b, c, d] = invertMatrix(page.matrix)
  const { x, y } = transformXY(axis === 'x' ? distance : 0, axis === 'y' ? distance : 0, [a, b, c, d, 0, 0])
  return { name: 'translate', matrix: translationMatrix(x, y) }
}

/** Gives the selection a typed width or height. One without any extent can't be enlarged. */
export function resizeSelectionTransform(
  geometry: SelectionGeometry,
  dimension: 'width' | 'height',
  value: number,
): EditionTransform | null {
  const size = geometry[dimension]
  if (size === 0) return null
  const factor = Math.max(value, MIN_SELECTION_SIZE) / size
  const isAlongX = (dimension === 'width') !== geometry.swapAxes
  const scale = scaleMatrix(isAlongX ? factor : 1, isAlongX ? 1 : factor, geometry.anchor)
  return {
    name: dimension === 'width' ? 'scaleRC' : 'scaleBC',
    matrix: composeMatrices(geometry.upMatrix, scale, geometry.rotationMatrix),
  }
}

type OwnRotation = readonly [id: string, { readonly rotation: Degrees; readonly center: PagePoint }]

export const perAnnotationRotations = (annotations: Annotations, page: PageView): OwnRotation[] =>
  annotations.flatMap((annotation) => {
    const { rotation = null, center } = selectionGeometry([annotation], page) ?? {}
    return rotation === null || !center ? [] : [[annotation.id, { rotation, center }] as const]
  })

const turnTo = (typed: Degrees, current: Degrees, center: PagePoint): Matrix2D =>
  rotationMatrix(degreesToRadians(clockwiseDegrees(typed)) - degreesToRadians(clockwiseDegrees(current)), center)

/** Turns the selection to a typed angle. Markups that are turned differently all end there, each in its place. */
export function rotateSelectionTransform(
  { rotation, center }: SelectionGeometry,
  rotations: readonly OwnRotation[],
  degrees: Degrees,
): EditionTransform | null {
  if (rotation !== null) return { name: 'rotate', matrix: turnTo(degrees, rotation, center) }
  if (rotations.length === 0) return null
  const matrices = rotations.map(([id, own]) => [id, turnTo(degrees, own.rotation, own.center)] as const)
  return { name: 'rotate', matrices: Object.fromEntries(matrices) }
}

// ---- what may be moved, turned and scaled ----

export type TransformKind = 'translate' | 'rotate' | 'scale'

export const isTransformableAnnotation = ({ isLocked, isHidden }: AnnotationRecord) => !isLocked && !isHidden

export function annotationCanTransform(annotation: AnnotationRecord, kind: TransformKind): boolean {
  const frame = kindOf(unwrapReference(annotation)?.type)?.frame
  return isTransformableAnnotation(annotation) && Boolean(frame?.[kind])
}

export const canTransformAll = (annotations: Annotations, kind: TransformKind): boolean =>
  annotations.length > 0 && annotations.every((annotation) => annotationCanTransform(annotation, kind))
