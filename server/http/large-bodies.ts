/** In bytes, of all that wait in memory for their end or their answer: reading them takes several times as much. */
const MOST = 400 * 2 ** 20
/** Of one person, unless it is a single one */
const SHARE = MOST / 4

const held = new Map<Request, { readonly person: string; readonly bytes: number }>()

/** Counts what has come of a large body. False if there is no room for it now: too many at once would end the server. */
export function holdBody(request: Request, person: string, bytes: number): boolean {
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

export const forgetBody = (request: Request): void => void held.delete(request)
