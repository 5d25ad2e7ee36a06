interface Options {
  readonly most: number
  /** How much of it for one person at a time */
  readonly share: number
}

/** So many people's last turns */
const REMEMBERED = 1000

/**
 * Does so much at a time, but for whoever has their share already. Next comes whose last turn is the longest ago, or who
 * had none yet: somebody's pile of work makes nobody wait for more than what is being done.
 */
export function createFairQueue({ most, share }: Options) {
  /** By person, in the order of their coming: one pile may hold thousands. */
  const waiting = new Map<string, (() => void)[]>()
  const working = new Map<string, number>()
  /** In their order */
  const lastTurns = new Map<string, number>()
  let [free, turns] = [most, 0]

  function findNext(): string | undefined {
    let next: string | undefined
    for (const person of waiting.keys()) {
      if ((working.get(person) ?? 0) >= share) continue
      if (next === undefined || (lastTurns.get(person) ?? 0) < (lastTurns.get(next) ?? 0)) next = person
    }
    return next
  }

  function goOn(): void {
    const next = free > 0 ? findNext() : undefined
    if (next === undefined) return
    const starts = waiting.get(next) ?? []
    const start = starts.shift()
    if (starts.length === 0) waiting.delete(next)
    free--
    working.set(next, (working.get(next) ?? 0) + 1)
    lastTurns.delete(next)
    lastTurns.set(next, ++turns)
    // Theirs was so long ago that they come first anyway.
    const [oldest = ''] = lastTurns.keys()
    if (lastTurns.size > REMEMBERED) lastTurns.delete(oldest)
    start?.()
  }

  return async <T>(person: string, work: () => Promise<T>): Promise<T> => {
    await new Promise<void>((start) => {
      const starts = waiting.get(person)
      if (starts) starts.push(start)
      else waiting.set(person, [start])
      goOn()
    })
    try {
      return await work()
    } finally {
      free++
      const left = (working.get(person) ?? 1) - 1
      if (left > 0) working.set(person, left)
      else working.delete(person)
      goOn()
    }
  }
}
