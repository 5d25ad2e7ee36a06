const caches: (() => Promise<unknown>)[] = []

/** Takes a function that deletes what can be had again, such as pictures of pages. What is missed least comes first. */
export const addDiskCache = (clear: () => Promise<unknown>) => void caches.push(clear)

/** A disk that fills up while the browser writes is an unknown error to it, which names the cause in its text. */
export function isFullDisk(failure: unknown): boolean {
  const { name, message = '' } = (failure ?? {}) as Partial<Error>
  return name === 'QuotaExceededError' || message.includes('NO_SPACE')
}

/** What the user made comes before all that can be had again: when the disk is full, that goes until there is room. */
export async function withRoomOnDisk<T>(write: () => Promise<T>): Promise<T> {
  for (const clear of caches) {
    try {
      return await write()
    } catch (failure) {
      if (!isFullDisk(failure)) throw failure
      await clear().catch((problem) => console.warn('Making room on this device failed', problem))
    }
  }
  return write()
}
