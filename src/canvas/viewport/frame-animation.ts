import { clamp } from '@/core/values/numbers'

/** From the part of the time that has passed to the part of the way that is done. */
export type Easing = (t: number) => number

export const easeOutCubic: Easing = (t) => (t - 1) ** 3 + 1

export const easeInOutCubic: Easing = (t) => (t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2)

export interface FrameAnimation {
  /** Milliseconds */
  readonly duration?: number
  readonly easing?: Easing
  readonly done?: () => void
}

/** Calls `step` with the eased progress at every frame until the time is up. Returns what stops it; `done` isn't called then. */
export function animateFrames(step: (progress: number) => void, settings: number | FrameAnimation = {}): () => void {
  const {
    duration = 200,
    easing = (t) => t,
    done,
  }: FrameAnimation = typeof settings === 'number' ? { duration: settings } : settings
  const start = performance.now()
  let frame = requestAnimationFrame(function run(now) {
    // The first frame can bear a time before the start.
    const progress = duration > 0 ? clamp((now - start) / duration, 0, 1) : 1
    if (progress < 1) frame = requestAnimationFrame(run)
    if (progress > 0) step(easing(progress))
    if (progress === 1) done?.()
  })
  return () => cancelAnimationFrame(frame)
}
