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
 * Raising the number of the last one locks the document or account.
 */
async function write(
  db: Queries,
  owner: 'documents' | 'users',
  id: string,
  events: readonly NewEvent[],
): Promise<boolean> {
  const channel = owner === 'users' ? accountChannel(id) : id
  const rows = events.map(({ target, audience, payload }, place) => ({ place, target, audience, payload }))
  // Processes where nobody has the document open needn't look at what is for its listeners alone.
  const who = events.every(({ audience }) => audience.to === 'listeners') ? 'listeners' : 'all'
  const { rows: told } = await sql`
    with raised as (
      update ${sql.table(owner)} set last_event = last_event + ${events.length}::integer where id = ${id}
      returning last_event as last, last_event - ${events.length}::integer + 1 as first
    ), written as (
      insert into events (channel, number, target, audience, payload)
      select ${channel}, first + place, target, audience, payload
      from raised, jsonb_to_recordset(${toJson(rows)}::jsonb)
        as event (place integer, target text, audience jsonb, payload jsonb)
    )
    select pg_notify(${EVENTS_CHANNEL}, concat_ws(' ', ${channel}::text, first, last, ${who}::text)) from raised`.execute(
    db,
  )
  return told.length > 0
}

export async function recordDocumentEvents(
  db: Queries,
  documentId: string,
  events: readonly NewEvent[],
): Promise<void> {
  if (events.length === 0) return
  if (!(await write(db, 'documents', documentId, events))) throw new Error('The document is gone.')
}

/** For all connections of one account */
export async function recordAccountEvent(
  db: Queries,
  userId: string,
  payload: Readonly<Record<string, unknown>>,
  target: NewEvent['target'] = 'ReceiveSelf',
): Promise<void> {
  await write(db, 'users', userId, [{ target, audience: { to: 'accounts', only: [userId] }, payload }])
}

/** Tells somebody, and all who share a document with them, what they are called and look like by now. */
export async function recordPerson(db: Queries, id: string): Promise<void> {
  const person = await db
    .selectFrom('users')
    .select(['id', 'given_name as firstName', 'family_name as lastName', 'avatar'])
    .where('id', '=', id)
    .executeTakeFirstOrThrow()
  const fullName = `${person.firstName} ${person.lastName}`.trim()
  const payload = { actionPerformed: 'PersonChanged', ...person, fullName }
  await write(db, 'users', id, [{ target: 'ReceiveSelf', audience: { to: 'colleagues', of: id }, payload }])
}
