import type { IncomingMessage } from 'node:http'
import { isIPv6 } from 'node:net'
import type { Settings } from '../settings'

/** Whoever has an IPv6 line has 2^64 addresses, which share their first half: "2001:db8::7" is one of "2001:db8:0:0". */
function lineOf(address: string): string {
  // This machine, and IPv4 in the dress of IPv6
  if (!isIPv6(address) || address.startsWith('::')) return address
  const [start = [], end = []] = address.split('::').map((part) => part.split(':'))
  const zeros = Array.from({ length: 8 - start.length - end.length }, () => '0')
  return [...start, ...zeros, ...end].slice(0, 4).join(':')
}

/** Whose a request is; empty where nobody knows. */
export function clientAddress(
  { headers, socket }: Pick<IncomingMessage, 'headers' | 'socket'>,
  { isBehindProxy, publicUrl }: Pick<Settings, 'isBehindProxy' | 'publicUrl'>,
): string {
  // A proxy writes it behind all that the request itself claimed.
  if (isBehindProxy) {
    const [added = ''] = String(headers['x-forwarded-for'] ?? '')
      .split(',')
      .slice(-1)
    // Some add the port, too, which is another one for each connection.
    return lineOf(added.trim().replace(/^\[(.+)\].*$|^([\d.]+):\d+$/, '$1$2'))
  }
  // Encrypted connections end at a proxy, too: its own address would make one person of all people.
  return publicUrl.startsWith('https:') ? '' : lineOf(socket.remoteAddress ?? '')
}
