interface Options {
  readonly most: number
  /** How much of it for one person at a time */
  readonly share: number
}

/** Does so much at a time, in the order in which it came, but for whoever has their share already. */
export function createFairQueue({ most, share }: Options) {
  const waiting: { readonly person: string; readonly start: () => void }[] = []
  const working = new Map<string, number>()
  let free = most

  function goOn(): void {
    const place = waiting.findIndex(({ person }) => (working.get(person) ?? 0) < share)
    if (free === 0 || place < 0) return
    const [next] = waiting.splice(place, 1)
    if (!next) return
    free--
    working.set(next.person, (working.get(next.person) ?? 0) + 1)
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
    }
  }
}
