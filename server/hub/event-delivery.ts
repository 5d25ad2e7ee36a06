import { uniqueValues } from '@/core/values/lists'
import type { Database } from '../database/database'
import type { Audience } from '../database/tables'

export interface Receiver {
  readonly userId: string
  tell(target: string, message: object): void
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

const ENDS_ACCESS = new Set(['Delete', 'PermanentlyDeleted', 'ShareRemoved', 'AccessRevoked'])

/** Passes on what was written into the table of events, in its order. A notice only says where to look. */
export function createDelivery(db: Database, audiences: Audiences) {
  const passed = new Map<string, number>()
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
    const people = await db
      .selectFrom('document_users')
      .select('user_id')
      .where('document_id', '=', documentId)
      .where('user_id', 'in', connected)
      .execute()
    return audiences.accounts(uniqueValues([...people.map(({ user_id }) => user_id), ...(audience.also ?? [])]))
  }

  async function deliver(channel: string, first: number): Promise<void> {
    const after = passed.get(channel) ?? first - 1
    const events = await db
      .selectFrom('events')
      .select(['number', 'target', 'audience', 'payload'])
      .where('channel', '=', channel)
      .where('number', '>', after)
      .orderBy('number')
      .limit(5000)
      .execute()
    for (const { number, target, audience, payload } of events) {
      for (const receiver of await receiversOf(channel, audience)) receiver.tell(target, { payload })
      passed.set(channel, number)
      if (ENDS_ACCESS.has(String(payload.actionPerformed)))
        await audiences.accessChanged(String(payload.documentId ?? channel))
    }
    // Without listeners, the next notice says by itself where to begin.
    if ([...audiences.listeners(channel)].length === 0) passed.delete(channel)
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
