import { ApiFailure } from './failures'

interface Window {
  count: number
  readonly end: number
}

/** So many of something in some time. Each process counts for itself: what it is for is to slow attackers down. */
export function createLimit(most: number, seconds: number) {
  const windows = new Map<string, Window>()
  return {
    /** Counts one more, and refuses what is too much. */
    take(key: string): void {
      const now = Date.now()
      const known = windows.get(key)
      const current = known && known.end > now ? known : { count: 0, end: now + seconds * 1000 }
      if (windows.size > 10_000) for (const [old, { end }] of windows) if (end <= now) windows.delete(old)
      windows.set(key, current)
      current.count++
      if (current.count > most) throw new ApiFailure(429, {}, { retryAfter: (current.end - now) / 1000 })
    },
    forget(key: string): void {
      windows.delete(key)
    },
  }
}
