import { sql } from 'kysely'
import { uniqueValues } from '@/core/values/lists'
import type { Database } from '../database/database'
import { readRows } from '../database/portions'
import type { Audience } from '../database/tables'
import { writeEvent } from './messages'

export interface Receiver {
  readonly userId: string
  pass(bytes: Buffer): void
}

interface Audiences {
  /** Connections that have the document open */
  listeners(documentId: string): Iterable<Receiver>
  /** All connections of these accounts */
  accounts(userIds: readonly string[]): Iterable<Receiver>
  connectedUsers(): readonly string[]
  /** Somebody may have lost a document. */
  accessChanged(documentId: string): Promise<void>
}

const MOST_REMEMBERED = 10_000

const ENDS_ACCESS = new Set(['Delete', 'PermanentlyDeleted', 'ShareRemoved', 'AccessRevoked'])

interface EventRow {
  readonly number: number
  readonly target: string
  readonly audience: Audience
  /** As JSON */
  readonly payload: string
  readonly action: string | null
  readonly document_id: string | null
}

/** What is read at once goes out at once, to everybody: somebody may change a thousand long markups in one step. */
const readEvents = (db: Database, channel: string, after: number) =>
  readRows<EventRow>(db, {
    columns: sql`number, target, audience, payload::text, payload->>'actionPerformed' as action,
      payload->>'documentId' as document_id`,
    rows: sql`events where channel = ${channel} and number > ${after}`,
    order: sql`number`,
    long: sql`payload`,
    most: 5000,
  })

/** Passes on what was written into the table of events, in its order. A notice only says where to look. */
export function createDelivery(db: Database, audiences: Audiences) {
  /** The last event of what somebody listens to; nothing after it may be missed. */
  const passed = new Map<string, number>()
  /** The last one of others: by now, the notice of an event may still be on its way. */
  const lately = new Map<string, number>()
  const queues = new Map<string, Promise<void>>()

  async function receiversOf(documentId: string, audience: Audience): Promise<Iterable<Receiver>> {
    if (audience.to === 'accounts') return audiences.accounts(audience.only)
    if (audience.to === 'listeners') {
      const { only, except } = audience
      return [...audiences.listeners(documentId)].filter(
        ({ userId }) => (!only || only.includes(userId)) && !except?.includes(userId),
      )
    }
    const connected = audiences.connectedUsers()
    if (connected.length === 0) return []
    if (audience.to === 'colleagues') {
      const colleagues = await db
        .selectFrom('document_users as own')
        .innerJoin('document_users as other', 'other.document_id', 'own.document_id')
        .select('other.user_id')
        .distinct()
        .where('own.user_id', '=', audience.of)
        .where('other.user_id', 'in', connected)
        .execute()
      return audiences.accounts(colleagues.map(({ user_id }) => user_id))
    }
    const people = await db
      .selectFrom('document_users')
      .select('user_id')
      .where('document_id', '=', documentId)
      .where('user_id', 'in', connected)
      .execute()
    return audiences.accounts(uniqueValues([...people.map(({ user_id }) => user_id), ...(audience.also ?? [])]))
  }

  async function deliver(channel: string, first: number): Promise<void> {
    let after = passed.get(channel) ?? Math.max(first - 1, lately.get(channel) ?? 0)
    for (let isLast = false; !isLast; ) {
      const events = await readEvents(db, channel, after)
      for (const { number, target, audience, payload, action, document_id } of events) {
        const bytes = writeEvent(target, payload)
        for (const receiver of await receiversOf(channel, audience)) receiver.pass(bytes)
        after = number
        passed.set(channel, number)
        if (ENDS_ACCESS.has(action ?? '')) await audiences.accessChanged(document_id ?? channel)
      }
      isLast = events.at(-1)?.is_last ?? true
    }
    if ([...audiences.listeners(channel)].length > 0) return
    passed.delete(channel)
    lately.delete(channel)
    lately.set(channel, after)
    const [oldest = ''] = lately.keys()
    if (lately.size > MOST_REMEMBERED) lately.delete(oldest)
  }

  const inTurn = (channel: string, work: () => Promise<void>) => {
    const next = (queues.get(channel) ?? Promise.resolve())
      .then(work)
      .catch((failure: unknown) => console.error(failure))
    queues.set(channel, next)
    void next.then(() => queues.get(channel) === next && queues.delete(channel))
    return next
  }

  return {
    notice(text: string): void {
      const [channel = '', first = '', , who] = text.split(' ')
      if (who === 'listeners' && [...audiences.listeners(channel)].length === 0) return
      if (audiences.connectedUsers().length === 0) return
      void inTurn(channel, () => deliver(channel, Number(first)))
    },
    /** From here on, nothing of a document is missed. */
    async follow(documentId: string): Promise<void> {
      await inTurn(documentId, async () => {
        if (passed.has(documentId)) return
        const row = await db
          .selectFrom('documents')
          .select('last_event')
          .where('id', '=', documentId)
          .executeTakeFirst()
        if (row) passed.set(documentId, row.last_event)
      })
    },
    catchUp(): void {
      for (const channel of passed.keys()) void inTurn(channel, () => deliver(channel, 0))
    },
  }
}
