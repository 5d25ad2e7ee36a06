import { degreesToRadians } from '@/core/geometry/angles'
import {
  IDENTITY_MATRIX,
  type Matrix2D,
  multiplyMatrices,
  rotateVectorQuarterTurns,
  rotationMatrix,
  transformPoint,
  translationFromPoint,
  uniformScaleMatrix,
} from '@/core/geometry/matrices'
import { hasModifiers, KEY_CODES, type ModifierEvent } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import type { PageInteraction } from './gestures/page-interaction'
import type { TransformKind } from './selection-geometry'
import type { TransformationState } from './transformation'

const { arrowLeft, arrowUp, arrowRight, arrowDown } = KEY_CODES

/** Towards where each key moves the selection on an upright page, whose space is y-up */
const DIRECTIONS: ReadonlyMap<number, readonly [x: number, y: number]> = new Map([
  [arrowLeft, [-1, 0]],
  [arrowUp, [0, 1]],
  [arrowRight, [1, 0]],
  [arrowDown, [0, -1]],
])

export const isArrowKey = ({ keyCode }: Pick<KeyboardEvent, 'keyCode'>): boolean => DIRECTIONS.has(keyCode)

const REPEAT_DELAY = 150
const LARGE_STEP = 5
const SCALE_STEP = 0.01
const { arrowTransformStepModifiers: large, scaleArrow } = keyboardShortcuts

/** Moves the selection with the arrow keys, for as long as they are held; with a further key, it is scaled and turned. */
export class KeyboardNudging {
  readonly #interaction: PageInteraction
  readonly #held = new Set<number>()
  #keys: ModifierEvent | undefined
  #timer: ReturnType<typeof setInterval> | undefined
  #shown: TransformationState | undefined

  constructor(interaction: PageInteraction) {
    this.#interaction = interaction
  }

  /** Whether the key is used here */
  press(event: KeyboardEvent): boolean {
    const { markups } = this.#interaction.state
    if (markups.selectedAnnotations.length === 0 || !markups.canEdit) return false
    this.#keys = event
    this.#held.add(event.keyCode)
    if (this.#timer !== undefined) return true
    this.#shown = undefined
    this.#step()
    this.#timer = setInterval(() => this.#step(), REPEAT_DELAY)
    return true
  }

  release({ keyCode }: Pick<KeyboardEvent, 'keyCode'>): void {
    if (this.#held.delete(keyCode) && this.#held.size === 0) this.finish()
  }

  /** Writes the way so far: keys that are released in another window are never reported. */
  readonly finish = (): void => {
    if (this.#timer === undefined) return
    const wasCancelled = this.#isCancelled()
    this.#stop()
    if (!wasCancelled) this.#interaction.transform.save()
  }

  #stop(): void {
    clearInterval(this.#timer)
    this.#timer = undefined
    this.#held.clear()
  }

  /** Escape has brought the selection back. */
  #isCancelled() {
    return this.#shown !== undefined && this.#interaction.transform.preview.transformation !== this.#shown
  }

  #step(): void {
    if (this.#isCancelled()) return void this.#stop()
    for (const keyCode of [...this.#held].sort((a, b) => a - b)) this.#apply(keyCode)
  }

  #apply(keyCode: number): void {
    const { transform } = this.#interaction
    const keys = this.#keys
    const [x, y] = DIRECTIONS.get(keyCode) ?? [0, 0]
    if (!keys) return
    const matrix = this.#shown?.matrix ?? IDENTITY_MATRIX
    const { name, kind, step } = this.#stepOf(x, y, keys, matrix)
    if (!this.#interaction.canTransform(kind)) return
    this.#shown = { name, modifiers: keys, matrix: multiplyMatrices(matrix, step) }
    transform.setTransformation(this.#shown)
  }

  #stepOf(x: number, y: number, keys: ModifierEvent, matrix: Matrix2D): Step {
    const { state, transform } = this.#interaction
    const size = hasModifiers(keys, large) ? LARGE_STEP : 1
    const scale = state.viewport?.getScale() || 1
    if (!hasModifiers(keys, scaleArrow)) {
      const way = rotateVectorQuarterTurns(state.dimensions.turns, (x * size) / scale, (y * size) / scale)
      return { name: 'translate', kind: 'translate', step: translationFromPoint(way) }
    }
    const center = transformPoint<string, string>(transform.bounds.center, matrix)
    if (x !== 0) return { name: 'rotate', kind: 'rotate', step: rotationMatrix(degreesToRadians(-x * size), center) }
    return { name: 'scaleC', kind: 'scale', step: uniformScaleMatrix(1 + (y * SCALE_STEP * size) / scale, center) }
  }
}

interface Step {
  readonly name: TransformationState['name']
  readonly kind: TransformKind
  readonly step: Matrix2D
}
