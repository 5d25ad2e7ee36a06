import type { IncomingMessage, Server } from 'node:http'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import { type Caller, type Routes, withoutToken } from '../http/call'
import { ApiFailure } from '../http/failures'
import type { Settings } from '../settings'
import { createTickets, type Ticket } from './tickets'

const MOST_BYTES = 256 * 1024

const bearerOf = (header: string | null | undefined) => /^Bearer (\S+)$/.exec(header ?? '')?.[1] ?? ''

/** Whoever is refused may keep their end open for ever: ours is closed once the answer is out. */
function refuse(socket: Duplex, status: string): void {
  socket.once('finish', () => socket.destroy())
  socket.end(`HTTP/1.1 ${status}\r\nConnection: close\r\n\r\n`)
}

export interface Door {
  /** The address to go on with, and a ticket for one connection */
  invite(caller: Pick<Caller, 'id' | 'sessionId'>): { readonly url: string; readonly accessToken: string }
  readonly routes: Routes
  readonly path: string
  open(query: URLSearchParams, request: IncomingMessage, socket: Duplex, head: Buffer): void
  close(): void
}

interface Host {
  /** For one more connection of this account, or of this address */
  hasRoom(person: string): boolean
  welcome(socket: WebSocket, ticket: Ticket): void
}

/** The way into a hub: with a ticket, never with the access token, for addresses are written down everywhere. */
export function createDoor(settings: Settings, hub: string, { hasRoom, welcome }: Host): Door {
  const path = `${hub}/connection`
  const tickets = createTickets(settings.key(`${hub} tickets`))
  const sockets = new WebSocketServer({ noServer: true, maxPayload: MOST_BYTES })
  return {
    invite(caller) {
      if (!hasRoom(caller.id || caller.sessionId)) throw new ApiFailure(429)
      return { url: `${settings.publicUrl}${path}`, accessToken: tickets.make(caller) }
    },
    path,
    routes: {
      [`POST ${path}/negotiate`]: withoutToken(async ({ request }) => {
        const read = tickets.read(bearerOf(request.headers.get('Authorization')))
        if (!read) throw new ApiFailure(401)
        const availableTransports = [{ transport: 'WebSockets', transferFormats: ['Text'] }]
        const { connectionId } = read
        return { negotiateVersion: 1, connectionId, connectionToken: connectionId, availableTransports }
      }),
    },
    open(query, request, socket, head) {
      // Only programs outside a browser can send it in a header.
      const ticket = tickets.use(query.get('access_token') ?? bearerOf(request.headers.authorization))
      if (!ticket) return refuse(socket, '401 Unauthorized')
      // Thousands of tickets may have been gathered before the first connection.
      if (!hasRoom(ticket.userId || ticket.sessionId)) return refuse(socket, '429 Too Many Requests')
      sockets.handleUpgrade(request, socket, head, (connection) => welcome(connection, ticket))
    },
    close: () => sockets.close(),
  }
}

export function attachDoors(http: Server, doors: readonly Door[]): void {
  http.on('upgrade', (request: IncomingMessage, socket, head) => {
    // The server has stopped listening for its faults, and a broken connection must harm nobody else.
    socket.on('error', () => socket.destroy())
    // Anything may stand here, also what is no address.
    const [path, query] = (request.url ?? '').split('?', 2)
    const door = doors.find((one) => one.path === path)
    if (door) door.open(new URLSearchParams(query), request, socket, head)
    else refuse(socket, '404 Not Found')
  })
}
