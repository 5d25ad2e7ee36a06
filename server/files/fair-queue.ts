interface Options {
  readonly most: number
  /** How much of it for one person at a time */
  readonly share: number
}

/**
 * Does so much at a time, but for whoever has their share already. Next comes whose last turn is the longest ago, or who
 * had none yet: somebody's pile of work makes nobody wait for more than what is being done.
 */
export function createFairQueue({ most, share }: Options) {
  const waiting: { readonly person: string; readonly start: () => void }[] = []
  const working = new Map<string, number>()
  /** In their order */
  const lastTurns = new Map<string, number>()
  let [free, turns] = [most, 0]

  function goOn(): void {
    if (free === 0) return
    const ready = waiting.filter(({ person }) => (working.get(person) ?? 0) < share)
    const [next] = ready.sort((a, b) => (lastTurns.get(a.person) ?? 0) - (lastTurns.get(b.person) ?? 0))
    if (!next) return
    waiting.splice(waiting.indexOf(next), 1)
    free--
    working.set(next.person, (working.get(next.person) ?? 0) + 1)
    lastTurns.set(next.person, ++turns)
    next.start()
  }

  return async <T>(person: string, work: () => Promise<T>): Promise<T> => {
    await new Promise<void>((start) => {
      waiting.push({ person, start })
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
      if (working.size === 0) lastTurns.clear()
    }
  }
}
