import type { IncomingMessage } from 'node:http'
import { finished } from 'node:stream/promises'

/** In bytes, of all that wait in memory for their end or their reader: working with them takes several times as much. */
const MOST = 400 * 2 ** 20
/** Of one person, unless it is a single one */
const SHARE = MOST / 4

const held = new Map<object, { readonly person: string; readonly bytes: number }>()

/** Counts what has come of a large body, or is left of a large answer. False if there is no room for it now: too many at once would end the server. */
export function holdBody(request: object, person: string, bytes: number): boolean {
  let [all, own] = [bytes, bytes]
  for (const [other, { person: sender, bytes: size }] of held) {
    if (other === request) continue
    all += size
    if (sender === person) own += size
  }
  const hasRoom = all <= MOST && (own <= SHARE || own === bytes)
  if (hasRoom) held.set(request, { person, bytes })
  else held.delete(request)
  return hasRoom
}

export const forgetBody = (request: object): void => void held.delete(request)

const LONGEST_REST = 30_000

/**
 * Takes and forgets what still comes of a body that nobody wants. Many clients listen only when they have sent all of it:
 * were the connection closed before, they would lose the answer.
 */
export async function forgetRest(incoming: IncomingMessage): Promise<void> {
  if (incoming.complete || incoming.destroyed) return
  incoming.resume()
  await finished(incoming, { signal: AbortSignal.timeout(LONGEST_REST) }).catch(() => undefined)
}
