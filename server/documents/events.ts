import { sql } from 'kysely'
import type { Queries } from '../database/database'
import { toJson } from '../database/json'
import type { Audience } from '../database/tables'

export const EVENTS_CHANNEL = 'events'

export interface NewEvent {
  readonly target: 'ReceiveDocument' | 'ReceivePageData' | 'ReceiveLayerData' | 'ReceiveSelf'
  readonly audience: Audience
  readonly payload: Readonly<Record<string, unknown>>
}

const accountChannel = (userId: string) => `@${userId}`

/**
 * Writes events in the transaction that makes the change: they are passed on after it, in its order, or not at all.
 * Whoever writes them has locked the document or account by raising its number.
 */
async function write(db: Queries, channel: string, last: number, events: readonly NewEvent[]): Promise<void> {
  const first = last - events.length + 1
  await db
    .insertInto('events')
    .values(
      events.map(({ target, audience, payload }, index) => ({
        channel,
        number: first + index,
        target,
        audience: toJson(audience),
        payload: toJson(payload),
      })),
    )
    .execute()
  // Processes where nobody has the document open needn't look at what is for its listeners alone.
  const isForListeners = events.every(({ audience }) => audience.to === 'listeners')
  await sql`select pg_notify(${EVENTS_CHANNEL}, ${`${channel} ${first} ${last} ${isForListeners ? 'listeners' : 'all'}`})`.execute(
    db,
  )
}

export async function recordDocumentEvents(
  db: Queries,
  documentId: string,
  events: readonly NewEvent[],
): Promise<void> {
  if (events.length === 0) return
  const { last_event } = await db
    .updateTable('documents')
    .set((row) => ({ last_event: row('last_event', '+', events.length) }))
    .where('id', '=', documentId)
    .returning('last_event')
    .executeTakeFirstOrThrow()
  await write(db, documentId, last_event, events)
}

/** For all connections of one account */
export async function recordAccountEvent(
  db: Queries,
  userId: string,
  payload: Readonly<Record<string, unknown>>,
  target: NewEvent['target'] = 'ReceiveSelf',
): Promise<void> {
  const user = await db
    .updateTable('users')
    .set((row) => ({ last_event: row('last_event', '+', 1) }))
    .where('id', '=', userId)
    .returning('last_event')
    .executeTakeFirst()
  const event = { target, audience: { to: 'accounts', only: [userId] }, payload } as const
  if (user) await write(db, accountChannel(userId), user.last_event, [event])
}
