import { inject, vi } from 'vitest'

declare module 'vitest' {
  interface ProvidedContext {
    longestWait: number
  }
}

declare global {
  /** Set since the first test file of this process */
  var testTimers: Set<NodeJS.Timeout> | undefined
}

/** Somebody who sends again every ten seconds would do so for ever, and also in the clock that a later test makes up. */
function endEarlierTimers(): void {
  for (const timer of globalThis.testTimers ?? []) clearTimeout(timer)
  globalThis.testTimers?.clear()
  if (globalThis.testTimers) return
  const timers = new Set<NodeJS.Timeout>()
  globalThis.testTimers = timers
  for (const name of ['setTimeout', 'setInterval'] as const) {
    const start = globalThis[name]
    const startNoted = (...args: [() => void, number?]) => {
      const timer = start(...args)
      timers.add(timer)
      return timer
    }
    Object.assign(globalThis, { [name]: Object.assign(startNoted, start) })
  }
}

// Test files that run in Node share a process, for starting one takes longer than most tests. They share no module, and
// nothing that one of them put in place.
vi.resetModules()
vi.useRealTimers()
vi.unstubAllGlobals()
if (!globalThis.document) endEarlierTimers()

const { waitFor } = vi

/** The usual second is too short where many tests share a machine; what works is found just as soon. */
vi.waitFor = (callback, options) =>
  waitFor(callback, typeof options === 'number' ? options : { timeout: inject('longestWait'), ...options })
