const caches: (() => Promise<unknown>)[] = []

/** Takes the function that empties a store of what can be made again, such as pictures of pages. */
export const addDiskCache = (clear: () => Promise<unknown>) => void caches.push(clear)

/** A disk that fills up while the browser writes is an unknown error to it, which names the cause in its text. */
export function isFullDisk(failure: unknown): boolean {
  const { name, message = '' } = (failure ?? {}) as Partial<Error>
  return name === 'QuotaExceededError' || message.includes('NO_SPACE')
}

/** What the user made comes before all that is kept for speed: that goes when the disk is full. */
export async function withRoomOnDisk<T>(write: () => Promise<T>): Promise<T> {
  try {
    return await write()
  } catch (failure) {
    if (!isFullDisk(failure)) throw failure
    await Promise.allSettled(caches.map((clear) => clear()))
    return write()
  }
}
