export interface FrameScheduler {
  (): void
  cancel(): void
  /** Runs `fn` at the next frame, unless something waits for it already. */
  next(fn: () => void): void
  ping(fn: () => void): void
}

export function createFrameScheduler(): FrameScheduler {
  let frame: number | undefined
  const cancel = () => {
    if (frame !== undefined) cancelAnimationFrame(frame)
    frame = undefined
  }
  const next = (fn: () => void) => {
    frame ??= requestAnimationFrame(() => {
      try {
        fn()
      } finally {
        frame = undefined
      }
    })
  }
  return Object.assign(() => cancel(), { cancel, next, ping: next })
}
