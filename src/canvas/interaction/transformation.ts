import { IDENTITY_MATRIX } from '@/core/geometry/matrices'
import type { PagePoint } from '@/core/geometry/points'
import type { GripperMatrix, HeldModifiers } from './gripper-transforms'
import type { GripperName } from './selection-geometry'

/** What is being done to the selection of a page. It is shown at once, and written when it ends. */
export interface TransformationState {
  /** "scaleC" scales about the centre, by the keyboard. */
  readonly name: GripperName | 'scaleC' | ''
  /** The keys that are held, as they came with the pointer. */
  readonly modifiers: HeldModifiers
  /** The identity itself while nothing is done: compare with `===`. */
  readonly matrix: GripperMatrix
  /** Where the drag began. */
  readonly initialPoint?: PagePoint | undefined
}

const NO_MODIFIERS: HeldModifiers = {}

export const IDLE_TRANSFORMATION: TransformationState = Object.freeze({
  name: '',
  modifiers: NO_MODIFIERS,
  matrix: IDENTITY_MATRIX,
})

export const isIdle = ({ matrix }: TransformationState): boolean => matrix === IDENTITY_MATRIX
