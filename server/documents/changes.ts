import { sql } from 'kysely'
import { type Access, requireAccess } from '../access/access'
import { changeMembership, type Membership } from '../access/membership'
import { changeAlone } from '../database/change-alone'
import type { Database, Queries } from '../database/database'
import { notFound } from '../http/failures'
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

/**
 * One writer at a time: what others see of a document has one order. Several are locked in the order of their ids, and
 * people after them, so that two never wait for each other.
 */
export const lockDocuments = (db: Queries, ids: readonly string[]) =>
  db
    .selectFrom('documents')
    .select('id')
    .where('id', '=', sql<string>`any(${ids})`)
    .orderBy('id')
    .forNoKeyUpdate()
    .execute()

export const lockDocument = async (db: Queries, documentId: string) => (await lockDocuments(db, [documentId]))[0]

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

interface Change<T> {
  readonly result: T
  readonly events: readonly NewEvent[]
}

/**
 * A change of what lies in a document and has its own way to others, with what is told of it: the version stays. Whoever has
 * an `Access` is asked about again: it may have been taken away while the call was still coming in.
 */
export const changeContents = <T>(
  db: Database,
  { documentId, userId, wanted }: Membership & Partial<Access>,
  change: (db: Queries) => Promise<Change<T>>,
): Promise<T> =>
  changeAlone(
    db,
    documentId,
    async (transaction) => {
      if (!(await lockDocument(transaction, documentId))) throw notFound()
      if (wanted) await requireAccess(transaction, documentId, userId, wanted)
      const { result, events } = await change(transaction)
      await recordDocumentEvents(transaction, documentId, events)
      return result
    },
    userId,
  )

/** A change of the document itself */
export const changeDocument = <T>(
  db: Database,
  access: Membership & Partial<Access>,
  change: (db: Queries) => Promise<Change<T>>,
): Promise<T> =>
  changeContents(db, access, async (transaction) => {
    const { result, events } = await change(transaction)
    const modified = await raiseVersion(transaction, access.documentId, access.userId)
    return { result, events: [...events, modified] }
  })
