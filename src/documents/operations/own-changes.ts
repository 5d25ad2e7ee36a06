/** By then, the news of a change has come, or got lost with a connection. */
const NEWS_MS = 10_000

/** When this window has sent changes of a document, of which the server still has to tell everybody */
const untold = new Map<string, readonly number[]>()
const waitingFor = (documentId: string) =>
  (untold.get(documentId) ?? []).filter((sentAt) => Date.now() - sentAt < NEWS_MS)

/** Whether this news is the echo of what this window has sent itself. Each change has one. */
export function takeEcho(documentId: string): boolean {
  const [own, ...others] = waitingFor(documentId)
  if (others.length > 0) untold.set(documentId, others)
  else untold.delete(documentId)
  return own !== undefined
}

/** Sends a change that is known here. The user's other devices hear of it in the same way as this window. */
export async function sendOwnChange(documentId: string, send: () => Promise<unknown>): Promise<void> {
  untold.set(documentId, [...waitingFor(documentId), Date.now()])
  try {
    await send()
  } catch (failure) {
    takeEcho(documentId)
    throw failure
  }
}
