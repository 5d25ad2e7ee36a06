/** Milliseconds after which a third of the way is still to go */
const LAG_MS = 45
const FRAME_MS = 1000 / 60
/** What is less isn't seen. */
const SMALLEST_REST = 0.5

/**
 * Wheels and held keys move the view step by step. Between two steps it glides: pages that leap are hard to follow with
 * the eyes.
 */
export class StepGlide {
  #x = 0
  #y = 0
  #last = 0
  #frame = 0
  readonly #move: (x: number, y: number) => boolean

  /** `move` says whether the view could still go on. */
  constructor(move: (x: number, y: number) => boolean) {
    this.#move = move
  }

  get isMoving(): boolean {
    return this.#frame !== 0
  }

  /** Begins at once, and catches up within some frames. */
  add(x: number, y: number): void {
    this.#x += x
    this.#y += y
    if (this.#frame) return
    const now = performance.now()
    this.#last = now - FRAME_MS
    this.#step(now)
  }

  readonly #step = (now: number): void => {
    this.#frame = 0
    const rest = Math.exp(Math.min(0, this.#last - now) / LAG_MS)
    const isEnd = Math.max(Math.abs(this.#x), Math.abs(this.#y)) * rest < SMALLEST_REST
    const part = isEnd ? 1 : 1 - rest
    const [x, y] = [this.#x * part, this.#y * part]
    this.#x -= x
    this.#y -= y
    this.#last = now
    // A frame that comes late bears a time before the last one: nothing moves then, and that is no end.
    const isStuck = part > 0 && !this.#move(x, y)
    if (isStuck || isEnd) this.stop()
    else this.#frame = requestAnimationFrame(this.#step)
  }

  stop(): void {
    cancelAnimationFrame(this.#frame)
    this.#frame = 0
    this.#x = 0
    this.#y = 0
  }
}
