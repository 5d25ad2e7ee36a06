import type { IncomingMessage, Server } from 'node:http'

const PATIENCE = 60_000
/** Much less than the slowest phone sends in a minute */
const LEAST_BYTES = 2 ** 14

/** A large file may take hours, as long as it comes. What drips would hold its connection for ever. */
export function endSlowRequests(http: Server): void {
  const coming = new Map<IncomingMessage, { bytes: number; since: number }>()
  http.on('request', (request: IncomingMessage) => {
    coming.set(request, { bytes: request.socket.bytesRead, since: Date.now() })
    request.once('close', () => coming.delete(request))
  })
  const look = setInterval(() => {
    const now = Date.now()
    for (const [request, { bytes, since }] of coming) {
      const { bytesRead } = request.socket
      if (request.complete) coming.delete(request)
      else if (now - since < PATIENCE) continue
      else if (bytesRead - bytes < LEAST_BYTES) request.socket.destroy()
      else coming.set(request, { bytes: bytesRead, since: now })
    }
  }, PATIENCE / 4)
  http.on('close', () => clearInterval(look))
}
