import type { Access } from '../access/access'
import { changeMembership } from '../access/membership'
import type { Database, Queries } from '../database/database'
import { type NewEvent, recordDocumentEvents } from './events'

/** Told to everybody who has the document */
export const documentEvent = (
  documentId: string,
  actionPerformed: string,
  more: Readonly<Record<string, unknown>> = {},
  also: readonly string[] = [],
): NewEvent => ({
  target: 'ReceiveDocument',
  audience: { to: 'people', ...(also.length > 0 && { also }) },
  payload: { actionPerformed, documentId, ...more },
})

/** Told to one account */
export const ownEvent = (
  documentId: string,
  userId: string,
  actionPerformed: string,
  more: Readonly<Record<string, unknown>> = {},
): NewEvent => ({
  target: 'ReceiveDocument',
  audience: { to: 'accounts', only: [userId] },
  payload: { actionPerformed, documentId, ...more },
})

/** One writer at a time: what others see of a document has one order. */
export const lockDocument = (db: Queries, documentId: string) =>
  db.selectFrom('documents').select('id').where('id', '=', documentId).forNoKeyUpdate().executeTakeFirst()

/** Raises the version, by which everybody knows that there is something new to fetch. */
export async function raiseVersion(db: Queries, documentId: string, userId: string): Promise<NewEvent> {
  const now = new Date()
  const { version } = await db
    .updateTable('documents')
    .set((row) => ({ version: row('version', '+', 1), modified: now }))
    .where('id', '=', documentId)
    .returning('version')
    .executeTakeFirstOrThrow()
  await changeMembership(db, { documentId, userId }, { modified: now })
  return documentEvent(documentId, 'DocumentModified', {
    version,
    lastModified: now.toISOString(),
    actionUsers: [userId],
  })
}

/** A change of the document itself, with what is told of it */
export function changeDocument<T>(
  db: Database,
  { documentId, userId }: Pick<Access, 'documentId' | 'userId'>,
  change: (db: Queries) => Promise<{ readonly result: T; readonly events: readonly NewEvent[] }>,
): Promise<T> {
  return db.transaction().execute(async (transaction) => {
    await lockDocument(transaction, documentId)
    const { result, events } = await change(transaction)
    const modified = await raiseVersion(transaction, documentId, userId)
    await recordDocumentEvents(transaction, documentId, [...events, modified])
    return result
  })
}
