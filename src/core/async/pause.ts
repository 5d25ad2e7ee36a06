/** Ends early when the connection is back, or with the signal. */
export function pause(ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(end, ms)
    function end() {
      clearTimeout(timer)
      signal?.removeEventListener('abort', end)
      globalThis.removeEventListener?.('online', end)
      resolve()
    }
    signal?.addEventListener('abort', end)
    globalThis.addEventListener?.('online', end)
  })
}
