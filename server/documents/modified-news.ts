import { changeAlone } from '../database/change-alone'
import type { Database, Queries } from '../database/database'
import { documentEvent } from './changes'
import { type NewEvent, recordDocumentEvents } from './events'

/** How often others hear that a document was modified while people draw in it */
const TELL_EVERY = 10_000

/** Notes who has drawn in a document, and tells the others now and then. */
export function createModifiedNews(db: Database) {
  /** Documents of whose change others have just heard */
  const told = new Map<string, NodeJS.Timeout>()

  async function tellLast(documentId: string): Promise<void> {
    try {
      await changeAlone(db, documentId, async (transaction) => {
        const document = await transaction
          .selectFrom('documents')
          .select(['version', 'modified'])
          .where('id', '=', documentId)
          .forNoKeyUpdate()
          .executeTakeFirst()
        if (!document) return
        const { version, modified } = document
        const people = await transaction
          .selectFrom('document_users')
          .select('user_id')
          .where('document_id', '=', documentId)
          .where('modified', '=', modified)
          .execute()
        const actionUsers = people.map(({ user_id }) => user_id)
        const more = { version, lastModified: modified.toISOString(), actionUsers }
        await recordDocumentEvents(transaction, documentId, [documentEvent(documentId, 'DocumentModified', more)])
      })
    } catch (failure) {
      console.error('Others were not told of a change:', failure)
    }
  }

  async function note(queries: Queries, documentId: string, people: readonly string[]): Promise<NewEvent[]> {
    if (people.length === 0) return []
    const now = new Date()
    const { version } = await queries
      .with('people', (own) =>
        own
          .updateTable('document_users')
          .set({ modified: now })
          .where('document_id', '=', documentId)
          .where('user_id', 'in', people),
      )
      .updateTable('documents')
      .set({ modified: now })
      .where('id', '=', documentId)
      .returning('version')
      .executeTakeFirstOrThrow()
    const event = documentEvent(documentId, 'DocumentModified', {
      version,
      lastModified: now.toISOString(),
      actionUsers: people,
    })
    if (told.has(documentId)) return []
    // Once more at the end, for whoever heard of the first change only.
    const timer = setTimeout(() => {
      told.delete(documentId)
      void tellLast(documentId)
    }, TELL_EVERY)
    told.set(documentId, timer.unref())
    return [event]
  }

  return {
    note,
    /** Tells at once what was still to be told: others may be at another server. */
    async stop(): Promise<void> {
      const left = [...told]
      told.clear()
      for (const [, timer] of left) clearTimeout(timer)
      await Promise.all(left.map(([documentId]) => tellLast(documentId)))
    },
  }
}

export type ModifiedNews = ReturnType<typeof createModifiedNews>
