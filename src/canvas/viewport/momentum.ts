import type { Point } from '@/core/geometry/points'

/** So many of the latest speeds are averaged. */
const SAMPLE_COUNT = 3
/** A hand that rested so long before it let go throws nothing. */
const STALE_MS = 150
/** Pixels a second that are no throw yet */
const MIN_SPEED = 300

/** Pixels a second along one axis, from the speeds of the last steps */
export function throwSpeed(speeds: readonly number[]): number {
  if (speeds.length === 0) return 0
  const mean = speeds.reduce((sum, speed) => sum + speed, 0) / speeds.length
  // The hand was still speeding up in a single step.
  const speed = speeds.length === 1 ? mean * 1.666 : mean
  if (Math.abs(speed) <= MIN_SPEED) return 0
  return speed * 1.2 * Math.exp(Math.min(Math.abs(speed), 5000) / 4500)
}

/** Like paper on a table: a steady friction, and one that grows with the speed */
function slowDown(speed: number, seconds: number): number {
  const slower = Math.abs(speed) - (200 + Math.abs(speed) * 2) * seconds
  return slower > 0 ? Math.sign(speed) * slower : 0
}

/** Carries the view on when a hand throws it. */
export class Momentum {
  #steps: Point[] = []
  #lastTime = 0
  #startFrame = 0
  #glideFrame = 0
  readonly #move: (dx: number, dy: number) => boolean

  /** `move` says whether the view could still go on. */
  constructor(move: (dx: number, dy: number) => boolean) {
    this.#move = move
  }

  /** A hand takes hold of the view. */
  grab(time: number): void {
    this.stop()
    this.#steps = []
    this.#lastTime = time
  }

  /** It has moved by so many pixels since the last time. */
  follow(dx: number, dy: number, time: number): void {
    const seconds = (time - this.#lastTime) / 1000
    if (seconds <= 0) return
    this.#lastTime = time
    this.#steps = [...this.#steps.slice(1 - SAMPLE_COUNT), { x: dx / seconds, y: dy / seconds }]
  }

  /** It lets go. Its last moves may still wait for the next frame. */
  release(time: number): void {
    this.stop()
    this.#startFrame = requestAnimationFrame((now) => {
      const steps = time - this.#lastTime > STALE_MS ? [] : this.#steps
      this.#steps = []
      this.#glide(throwSpeed(steps.map(({ x }) => x)), throwSpeed(steps.map(({ y }) => y)), now)
    })
  }

  #glide(x: number, y: number, last: number) {
    if (x === 0 && y === 0) return
    this.#glideFrame = requestAnimationFrame((now) => {
      const seconds = (now - last) / 1000
      if (seconds > 0 && !this.#move(x * seconds, y * seconds)) return
      this.#glide(slowDown(x, seconds), slowDown(y, seconds), now)
    })
  }

  /** Something else moves the view. What a hand has just thrown is still to come. */
  giveWay(): void {
    cancelAnimationFrame(this.#glideFrame)
  }

  stop(): void {
    this.giveWay()
    cancelAnimationFrame(this.#startFrame)
  }
}
