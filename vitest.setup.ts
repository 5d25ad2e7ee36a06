import { inject, vi } from 'vitest'

declare module 'vitest' {
  interface ProvidedContext {
    longestWait: number
  }
}

// Test files that run in Node share a process, for starting one takes longer than most tests. They share no module, and
// nothing that one of them put in place.
vi.resetModules()
vi.useRealTimers()
vi.unstubAllGlobals()

const { waitFor } = vi

/** The usual second is too short where many tests share a machine; what works is found just as soon. */
vi.waitFor = (callback, options) =>
  waitFor(callback, typeof options === 'number' ? options : { timeout: inject('longestWait'), ...options })
