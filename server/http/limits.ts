import { ApiFailure } from './failures'

interface Window {
  count: number
  readonly end: number
}

/** So many of something in some time. Each process counts for itself: what it is for is to slow attackers down. */
export function createLimit(most: number, seconds: number, errorMessage?: string) {
  const windows = new Map<string, Window>()
  return {
    /** Counts one more, or several that belong together, and refuses what is too much. */
    take(key: string, amount = 1): void {
      // Nobody knows whose it is: a limit for all together would let one person lock out the others.
      if (!key) return
      const now = Date.now()
      const known = windows.get(key)
      const current = known && known.end > now ? known : { count: 0, end: now + seconds * 1000 }
      if (windows.size > 10_000) for (const [old, { end }] of windows) if (end <= now) windows.delete(old)
      windows.set(key, current)
      if (current.count + amount > most)
        throw new ApiFailure(429, { ...(errorMessage && { errorMessage }) }, { retryAfter: (current.end - now) / 1000 })
      current.count += amount
    },
    /** What it counted was none of those. */
    giveBack(key: string): void {
      const current = windows.get(key)
      if (current && current.count > 0) current.count--
    },
    forget(key: string): void {
      windows.delete(key)
    },
  }
}
