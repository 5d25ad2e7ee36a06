import { kindOf } from '@/annotations/kinds'
import { type AnnotationRecord, getAnnotationType, unwrapReference } from '@/annotations/records'
import {
  angleBetween,
  type Degrees,
  degreesToRadians,
  normalizeRadians,
  type Radians,
  radiansToDegrees,
  roundToStep,
} from '@/core/geometry/angles'
import {
  composeMatrices,
  invertMatrix,
  type Matrix2D,
  rotationMatrix,
  scaleMatrix,
  transformPoint,
  translationFromPoint,
} from '@/core/geometry/matrices'
import { type PagePoint, scalePoint, subtractPoints } from '@/core/geometry/points'
import { type Quad, quadEdgeMidpoints, quadHeight, quadWidth, transformQuad } from '@/core/geometry/quads'
import { hasModifiers, type ModifierEvent } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { type GripperName, type ScaleName, type SelectionBounds, sharedAnnotationRotation } from './selection-geometry'

type Annotations = readonly AnnotationRecord[]

/** The keys that were held; the modifiers of a gesture travel with its points. */
export type HeldModifiers = Partial<ModifierEvent>
/** Where the pointer is on the page, with the keys that are held. */
export type PointerPoint = PagePoint & HeldModifiers

/** What a scale adds, for snapping to follow it. */
export interface ScaleAxes {
  /** The point that stays, in the upright frame of the selection. */
  readonly origin: PagePoint
  /** The only axis that is scaled; null for corners. */
  readonly axis: 'x' | 'y' | null
}
export type GripperMatrix = Matrix2D<'page', 'page'> & Partial<ScaleAxes>

// ---- keeping the aspect ratio ----

/** A text box can be made wider by its sides; everything else would stretch its letters. */
const WIDENS_TEXT: readonly string[] = ['scaleRC', 'scaleLC']

interface NamedGesture {
  readonly modifiers?: HeldModifiers | '' | null | undefined
  readonly name: string
}

const hasLockedRatio = (annotation: AnnotationRecord, name: string): boolean => {
  // Handwriting looks wrong when it is stretched.
  if (unwrapReference(annotation)?.subtype === 'signature') return true
  const scale = kindOf(getAnnotationType(annotation))?.frame.scale
  if (scale === 'evenly' || (scale === 'asText' && !WIDENS_TEXT.includes(name))) return true
  return Boolean(annotation.childAnnotations?.some((child) => hasLockedRatio(child, name)))
}

export const keepsAspectRatio = (annotations: Annotations, { modifiers, name }: NamedGesture): boolean =>
  hasModifiers(modifiers || {}, keyboardShortcuts.scalePreservingRatioModifiers) ||
  annotations.some((annotation) => hasLockedRatio(annotation, name))

// ---- scaling ----

interface ScaleFactors extends ScaleAxes {
  readonly sx: number
  readonly sy: number
}

/** For the upright frame and the movement of the pointer in it. */
type FactorFunction = (frame: Quad<'page'>, movement: PagePoint) => ScaleFactors

/** A frame without extent would be scaled by infinity. */
const widthOf = (frame: Quad) => Math.max(quadWidth(frame), 1)
const heightOf = (frame: Quad) => Math.max(quadHeight(frame), 1)

const toRight = (frame: Quad, { x }: PagePoint) => (widthOf(frame) + x) / widthOf(frame)
const toLeft = (frame: Quad, { x }: PagePoint) => (widthOf(frame) - x) / widthOf(frame)
const toTop = (frame: Quad, { y }: PagePoint) => (heightOf(frame) + y) / heightOf(frame)
const toBottom = (frame: Quad, { y }: PagePoint) => (heightOf(frame) - y) / heightOf(frame)

type Factor = (frame: Quad, movement: PagePoint) => number

const byCorner =
  (corner: keyof Quad, x: Factor, y: Factor): FactorFunction =>
  (frame, by) => ({ sx: x(frame, by), sy: y(frame, by), origin: frame[corner], axis: null })

/** The fixed point lies opposite to where the gripper is seen; page space is y-up. */
const scaleByGripper: Readonly<Record<ScaleName, FactorFunction>> = {
  scaleTC: (frame, by) => ({ sx: 1, sy: toTop(frame, by), origin: quadEdgeMidpoints(frame).top, axis: 'y' }),
  scaleBC: (frame, by) => ({ sx: 1, sy: toBottom(frame, by), origin: quadEdgeMidpoints(frame).bottom, axis: 'y' }),
  scaleRC: (frame, by) => ({ sx: toRight(frame, by), sy: 1, origin: quadEdgeMidpoints(frame).left, axis: 'x' }),
  scaleLC: (frame, by) => ({ sx: toLeft(frame, by), sy: 1, origin: quadEdgeMidpoints(frame).right, axis: 'x' }),
  scaleTL: byCorner('topRight', toLeft, toTop),
  scaleTR: byCorner('topLeft', toRight, toTop),
  scaleBL: byCorner('bottomRight', toLeft, toBottom),
  scaleBR: byCorner('bottomLeft', toRight, toBottom),
}

const uniformScaleFactor = (sx: number, sy: number): number => (Math.abs(sy) > Math.abs(sx) ? sy : sx)

interface GestureProps {
  readonly selectedAnnotations: Annotations
}

type GripperTransform = (
  bounds: SelectionBounds,
  pointer: PointerPoint,
  initialPoint: PagePoint,
  props: GestureProps,
) => GripperMatrix

/** Past the fixed point the factor is negative: the markups are mirrored. */
const scaleTransform =
  (name: ScaleName): GripperTransform =>
  (bounds, pointer, initialPoint, { selectedAnnotations }) => {
    const { center } = bounds
    const turn: Matrix2D<'page', 'page'> = rotationMatrix(sharedAnnotationRotation(selectedAnnotations) ?? 0, center)
    const toUpright = invertMatrix(turn)
    const isFromCenter = hasModifiers(pointer, keyboardShortcuts.scaleFromCenterModifiers)
    const movement = subtractPoints(transformPoint(pointer, toUpright), transformPoint(initialPoint, toUpright))
    const { sx, sy, origin, axis } = scaleByGripper[name](
      transformQuad(bounds, toUpright),
      isFromCenter ? scalePoint(movement, 2) : movement,
    )
    const fixed = isFromCenter ? center : origin
    const uniform = keepsAspectRatio(selectedAnnotations, { modifiers: pointer, name }) && uniformScaleFactor(sx, sy)
    const scale = uniform === false ? scaleMatrix(sx, sy, fixed) : scaleMatrix(uniform, uniform, fixed)
    return Object.assign(composeMatrices<'page', 'page'>(toUpright, scale, turn), { origin: fixed, axis })
  }

// ---- turning ----

const ROTATION_SNAP_STEP: Degrees = 5
const RIGHT_ANGLE_WINDOW: Degrees = 2 * ROTATION_SNAP_STEP
const WHOLE_DEGREE: Degrees = 1

const roundDegrees = (angle: Radians, step: Degrees): Radians =>
  degreesToRadians(roundToStep(radiansToDegrees(angle), step))

/** Upright and level are what people mean when they come close to it. */
function snapToRightAngle(angle: Radians): Radians {
  const degrees = radiansToDegrees(angle)
  const rightAngle = Math.floor((degrees + RIGHT_ANGLE_WINDOW) / 90) * 90
  return degrees < rightAngle + RIGHT_ANGLE_WINDOW ? degreesToRadians(rightAngle) : angle
}

const {
  rotateFreeModifiers: free,
  snapToggleModifiers: noRightAngle,
  rotateSnapToAngleModifiers: inSteps,
} = keyboardShortcuts

/** For the angle of a caption, between 0 and a full turn. */
export function snapAngleByModifiers(angle: Radians, held: HeldModifiers): Radians {
  const isFree = hasModifiers(held, free)
  const isInSteps = hasModifiers(held, inSteps)
  const rounded = isFree ? angle : roundDegrees(angle, WHOLE_DEGREE)
  const sticks = !isFree && !isInSteps && !hasModifiers(held, noRightAngle)
  const snapped = sticks ? snapToRightAngle(rounded) : rounded
  return isInSteps ? roundDegrees(snapped, ROTATION_SNAP_STEP) : snapped
}

/** Snaps how the selection lies on the page, not how far it was turned. */
const rotationByPointer: GripperTransform = (bounds, pointer, initialPoint) => {
  const { center } = bounds
  const before = angleBetween(center, quadEdgeMidpoints(bounds).top)
  const dragged = normalizeRadians(angleBetween(center, pointer) + before - angleBetween(center, initialPoint))
  const isFree = hasModifiers(pointer, free)
  const rounded = isFree ? dragged : roundDegrees(dragged, WHOLE_DEGREE)
  const snapped = isFree || hasModifiers(pointer, noRightAngle) ? rounded : snapToRightAngle(rounded)
  const after = hasModifiers(pointer, inSteps) ? roundDegrees(snapped, ROTATION_SNAP_STEP) : snapped
  return rotationMatrix(after - before, center)
}

const GRIPPER_TRANSFORMS: Readonly<Record<GripperName, GripperTransform>> = {
  translate: (_bounds, pointer, initialPoint) => translationFromPoint(subtractPoints(pointer, initialPoint)),
  rotate: rotationByPointer,
  scaleTC: scaleTransform('scaleTC'),
  scaleBC: scaleTransform('scaleBC'),
  scaleRC: scaleTransform('scaleRC'),
  scaleLC: scaleTransform('scaleLC'),
  scaleTL: scaleTransform('scaleTL'),
  scaleTR: scaleTransform('scaleTR'),
  scaleBL: scaleTransform('scaleBL'),
  scaleBR: scaleTransform('scaleBR'),
}

/** What a gripper does to the selection while it is dragged from one point of the page to another. */
export const gripperTransformMatrix = (
  name: GripperName,
  bounds: SelectionBounds,
  pointer: PointerPoint,
  initialPoint: PagePoint,
  props: GestureProps,
): GripperMatrix => GRIPPER_TRANSFORMS[name](bounds, pointer, initialPoint, props)
