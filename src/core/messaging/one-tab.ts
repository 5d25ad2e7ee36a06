import { sharedName } from './visit'

/** Does something while no other window does the same. Only pages that came over a safe connection know of the others. */
export const whileNoOtherTab = <T>(name: string, run: () => Promise<T>): Promise<T> =>
  globalThis.navigator?.locks ? navigator.locks.request(sharedName(name), run) : run()

/**
 * Runs in one tab at a time: the one that the user looked at last, for browsers slow the others down or stop them. When
 * it is closed or crashes, the next takes over. The function hears by the signal that it has to end. Returns what ends it.
 */
export function runInOneTab(name: string, run: (signal: AbortSignal) => Promise<void>): () => void {
  const tabs = globalThis.navigator?.locks
  let current = new AbortController()
  let isEnded = false
  let isHere = false

  function start(isTaken: boolean): void {
    current.abort()
    const turn = new AbortController()
    current = turn
    const { signal } = turn
    const work = async () => {
      isHere = true
      await run(signal)
    }
    // Only pages that came over a safe connection have locks. The others do the same work twice.
    const running = tabs ? tabs.request(sharedName(name), isTaken ? { steal: true } : { signal }, work) : work()
    running.catch((failure) => {
      if (isEnded || current !== turn) return
      isHere = false
      // Another tab has taken it; this one is ready to go on.
      if (failure instanceof DOMException && failure.name === 'AbortError') start(false)
      else console.error(`${name} has ended`, failure)
    })
  }

  const takeOver = () => {
    if (!isHere && globalThis.document?.visibilityState === 'visible') start(true)
  }
  start(false)
  if (tabs) globalThis.document?.addEventListener('visibilitychange', takeOver)
  return () => {
    isEnded = true
    current.abort()
    globalThis.document?.removeEventListener('visibilitychange', takeOver)
  }
}
