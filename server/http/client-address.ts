import type { IncomingMessage } from 'node:http'
import type { Settings } from '../settings'

/** Whose a request is; empty where nobody knows. */
export function clientAddress(
  { headers, socket }: Pick<IncomingMessage, 'headers' | 'socket'>,
  { isBehindProxy, publicUrl }: Pick<Settings, 'isBehindProxy' | 'publicUrl'>,
): string {
  // A proxy writes it behind all that the request itself claimed.
  if (isBehindProxy)
    return (
      String(headers['x-forwarded-for'] ?? '')
        .split(',')
        .at(-1)
        ?.trim() ?? ''
    )
  // Encrypted connections end at a proxy, too: its own address would make one person of all people.
  return publicUrl.startsWith('https:') ? '' : (socket.remoteAddress ?? '')
}
