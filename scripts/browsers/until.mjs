import { setTimeout as wait } from 'node:timers/promises'

/** On a busy machine, too */
const PATIENCE_MS = 60_000

/** Looks again and again, until there is an answer. What fails meanwhile may just not be there yet. */
export async function until(what, look) {
  let failure
  for (const end = Date.now() + PATIENCE_MS; Date.now() < end; await wait(50)) {
    try {
      const found = await look()
      if (found) return found
      failure = undefined
    } catch (error) {
      failure = error
    }
  }
  throw new Error(`${what} didn't come`, { cause: failure })
}
