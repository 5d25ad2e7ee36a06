import { randomUUID } from 'node:crypto'
import { setTimeout as delay } from 'node:timers/promises'
import { sql } from 'kysely'
import pg from 'pg'
import type { Queries } from '../database/database'
import { EVENTS_CHANNEL } from '../documents/events'

const LIVE_CHANNEL = 'live'
/** PostgreSQL takes no longer ones. */
const MOST_BYTES = 7900
const GATHER = 50

/** Passing things that every process hears at once; what must not be lost stands in the events. */
export type LiveNotice = Readonly<Record<string, unknown>> & { readonly kind: string }

export const tellProcesses = (db: Queries, ...notices: readonly LiveNotice[]) =>
  sql`select pg_notify(${LIVE_CHANNEL}, ${JSON.stringify({ from: '', notices })})`.execute(db)

interface Listeners {
  event(notice: string): void
  live(notice: LiveNotice, from: string): void
  /** After a lost connection: something may have been missed. */
  again(): void
}

/** What the processes of one server tell each other, through the database */
export function openNotices(databaseUrl: string, db: Queries, listeners: Listeners) {
  const self = randomUUID()
  let client: pg.Client | undefined
  let isStopped = false
  let gathered: string[] = []

  async function listen(): Promise<void> {
    for (let wait = 100; !isStopped; wait = Math.min(wait * 2, 5000)) {
      const next = new pg.Client({ connectionString: databaseUrl, keepAlive: true })
      try {
        const ended = new Promise((resolve) => next.once('end', resolve))
        next.on('error', () => undefined)
        next.on('notification', ({ channel, payload = '' }) => {
          if (channel === EVENTS_CHANNEL) return listeners.event(payload)
          const { from, notices } = JSON.parse(payload) as { from: string; notices: LiveNotice[] }
          if (from !== self) for (const notice of notices) listeners.live(notice, from)
        })
        await next.connect()
        await next.query(`listen ${EVENTS_CHANNEL}; listen ${LIVE_CHANNEL}`)
        client = next
        wait = 100
        // Stopped while it was connecting: nobody else ends it.
        if (isStopped) await next.end()
        else listeners.again()
        await ended
      } catch {
        // Tried again below.
      }
      if (!isStopped) await delay(wait)
    }
  }

  const send = async () => {
    const all = gathered
    gathered = []
    for (let from = 0; from < all.length; ) {
      let [size, to] = [100, from]
      while (to < all.length && (to === from || size + Buffer.byteLength(all[to] ?? '') < MOST_BYTES))
        size += Buffer.byteLength(all[to++] ?? '') + 1
      const text = `{"from":"${self}","notices":[${all.slice(from, to).join(',')}]}`
      from = to
      await sql`select pg_notify(${LIVE_CHANNEL}, ${text})`.execute(db).catch(() => undefined)
    }
  }

  const running = listen()
  return {
    tell(notice: LiveNotice): void {
      const text = JSON.stringify(notice)
      // A large view is followed in the same process only; the next one is smaller.
      if (Buffer.byteLength(text) > MOST_BYTES - 100) return
      if (gathered.length === 0) setTimeout(() => void send(), GATHER)
      gathered.push(text)
    },
    async stop(): Promise<void> {
      isStopped = true
      await send()
      await client?.end().catch(() => undefined)
      await running
    },
  }
}
