import type { IncomingMessage } from 'node:http'
import type { Settings } from '../settings'

/** Whose a request is. A proxy writes that behind all that the request itself claimed. */
export function clientAddress(
  request: Pick<IncomingMessage, 'headers' | 'socket'>,
  { isBehindProxy }: Pick<Settings, 'isBehindProxy'>,
): string {
  const told = isBehindProxy ? String(request.headers['x-forwarded-for'] ?? '').split(',') : []
  return told.at(-1)?.trim() || (request.socket.remoteAddress ?? '')
}
