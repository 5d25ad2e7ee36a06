/*
 * Makes and checks short-lived signed tickets that carry a person's ids, so nothing is stored when
 * one is made. `read` checks signature and end and may be repeated, while `use` also remembers the
 * connection id and takes each ticket once.
 */
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import type { Caller } from '../http/call'

const SECONDS = 30

export interface Ticket {
  readonly userId: string
  readonly sessionId: string
  readonly connectionId: string
}

/** Let one connection in, for half a minute: they stand in an address, where a token must not. */
export function createTickets(key: Buffer) {
  const used = new Map<string, number>()
  const sign = (text: string) => createHmac('sha256', key).update(text).digest('base64url')

  return {
    make({ id: userId, sessionId }: Pick<Caller, 'id' | 'sessionId'>): string {
      const connectionId = randomBytes(16).toString('base64url')
      const text = JSON.stringify([userId, sessionId, connectionId, Date.now() + SECONDS * 1000])
      const content = Buffer.from(text).toString('base64url')
      return `${content}.${sign(content)}`
    },
    read(ticket: string): Ticket | null {
      const [content = '', signature = ''] = ticket.split('.')
      // `timingSafeEqual` throws on buffers of different length, so the lengths are compared
      // first. The content is parsed only once the signature fits.
      const [given, expected] = [Buffer.from(signature), Buffer.from(sign(content))]
      if (given.length !== expected.length || !timingSafeEqual(given, expected)) return null
      const [userId, sessionId, connectionId, end] = JSON.parse(String(Buffer.from(content, 'base64url'))) as [
        string,
        string,
        string,
        number,
      ]
      return end > Date.now() ? { userId, sessionId, connectionId } : null
    },
    /** Once */
    use(ticket: string): Ticket | null {
      const now = Date.now()
      for (const [old, end] of used) if (end < now) used.delete(old)
      const read = this.read(ticket)
      if (!read || used.has(read.connectionId)) return null
      // Outlasts the ticket: made at second 0 and used at 10, it ends at 30 but is remembered
      // until 40.
      used.set(read.connectionId, now + SECONDS * 1000)
      return read
    },
  }
}
