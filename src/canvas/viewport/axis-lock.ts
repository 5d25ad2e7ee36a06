export type Axis = 'vertical' | 'horizontal' | 'free'

export interface AxisLockOptions {
  /** Movement along one axis below this part of that along the other one counts as a slip of the hand. */
  readonly snapRatio: number
  /** Movement above this part sets the view free. */
  readonly freeRatio: number
  /** Pixels before anything is decided */
  readonly minTravel: number
}

export const WHEEL_SNAP_OPTIONS: AxisLockOptions = { snapRatio: 0.4, freeRatio: 0.6, minTravel: 4 }
export const DRAG_SNAP_OPTIONS: AxisLockOptions = { snapRatio: 0.2, freeRatio: 0.3, minTravel: 2 }

/** Part of the earlier travel that still counts at the next step */
const TRAVEL_DECAY = 0.82
const RESET_MS = 80

/** Keeps scrolling straight: whoever reads downwards doesn't drift sideways. */
export class AxisLock {
  axis: Axis = 'vertical'
  #x = 0
  #y = 0
  #lastTime = Number.NEGATIVE_INFINITY

  /** Takes the next step of a movement into account. After a pause, a new movement begins locked to the vertical. */
  update(dx: number, dy: number, { snapRatio, freeRatio, minTravel }: AxisLockOptions, time: number): void {
    if (time - this.#lastTime > RESET_MS) this.reset()
    this.#lastTime = time
    this.#x = this.#x * TRAVEL_DECAY + Math.abs(dx)
    this.#y = this.#y * TRAVEL_DECAY + Math.abs(dy)
    if (Math.max(this.#x, this.#y) < minTravel) return
    if (this.axis === 'vertical' && this.#x > this.#y * freeRatio) this.axis = 'free'
    if (this.axis === 'horizontal' && this.#y > this.#x * freeRatio) this.axis = 'free'
    if (this.axis !== 'free') return
    if (this.#x < this.#y * snapRatio) this.axis = 'vertical'
    else if (this.#y < this.#x * snapRatio) this.axis = 'horizontal'
  }

  reset(): void {
    this.axis = 'vertical'
    this.#x = 0
    this.#y = 0
  }
}
