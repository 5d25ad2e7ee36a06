import type { Point } from '@/core/geometry/points'

/** So many of the latest speeds are averaged. */
const SAMPLE_COUNT = 3
/** A hand that rested so long before it let go throws nothing. */
const STALE_MS = 150
/** Pixels a second that are no throw yet */
const MIN_SPEED = 300

/** Pixels a second, from the averages of the latest steps */
function throwSpeed(sum: number, count: number): number {
  // A single step says little and is always too slow: the hand was still speeding up.
  const speed = (sum / count) * (count === 1 ? 1.666 : 1)
  if (Math.abs(speed) <= MIN_SPEED) return 0
  return speed * 1.2 * Math.exp(Math.min(Math.abs(speed), 5000) / 4500)
}

/** Like paper on a table: a steady friction, and one that grows with the speed */
function slowDown(speed: number, seconds: number): number {
  const slower = Math.abs(speed) - (200 + Math.abs(speed) * 2) * seconds
  return Math.sign(speed) * Math.max(0, slower)
}

/** Carries the view on when a hand throws it. */
export class Momentum {
  #samples: Point[] = []
  #lastTime = 0
  #frame = 0
  readonly #move: (dx: number, dy: number) => boolean

  /** `move` says whether the view could still go on. */
  constructor(move: (dx: number, dy: number) => boolean) {
    this.#move = move
  }

  /** A hand takes hold of the view. */
  grab(time: number): void {
    this.stop()
    this.#samples = []
    this.#lastTime = time
  }

  /** It has moved by so many pixels since the last time. */
  follow(dx: number, dy: number, time: number): void {
    const seconds = (time - this.#lastTime) / 1000
    if (!(seconds > 0)) return
    this.#lastTime = time
    this.#samples = [...this.#samples.slice(1 - SAMPLE_COUNT), { x: dx / seconds, y: dy / seconds }]
  }

  /** It lets go. The last moves may still wait for the next frame. */
  release(time: number): void {
    this.stop()
    this.#frame = requestAnimationFrame((start) => {
      const samples = time - this.#lastTime > STALE_MS ? [] : this.#samples
      this.#samples = []
      if (!samples.length) return
      let x = throwSpeed(
        samples.reduce((sum, sample) => sum + sample.x, 0),
        samples.length,
      )
      let y = throwSpeed(
        samples.reduce((sum, sample) => sum + sample.y, 0),
        samples.length,
      )
      let last = start
      const run = (now: number) => {
        const seconds = (now - last) / 1000
        last = now
        const canGoOn = seconds === 0 || this.#move(x * seconds, y * seconds)
        x = slowDown(x, seconds)
        y = slowDown(y, seconds)
        if (canGoOn && (x || y)) this.#frame = requestAnimationFrame(run)
      }
      if (x || y) this.#frame = requestAnimationFrame(run)
    })
  }

  stop(): void {
    cancelAnimationFrame(this.#frame)
  }
}
