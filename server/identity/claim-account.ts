import { sql } from 'kysely'
import { share } from '../access/people-routes'
import type { Database } from '../database/database'
import { documentEvent, raiseVersion } from '../documents/changes'
import { recordDocumentEvents } from '../documents/events'
import { notFound } from '../http/failures'

/** What somebody did before they signed in becomes theirs. */
export async function claimAccount(
  db: Database,
  anonymousId: string,
  secretHash: Buffer,
  userId: string,
): Promise<void> {
  await db.transaction().execute(async (transaction) => {
    const account = await transaction
      .selectFrom('users')
      .select(['id', 'secret'])
      .where('id', '=', anonymousId)
      .forUpdate()
      .executeTakeFirst()
    if (!account?.secret?.equals(secretHash)) throw notFound()
    const shared = await transaction
      .selectFrom('document_users')
      .select(['document_id', 'role'])
      .where('user_id', '=', anonymousId)
      .orderBy('document_id')
      .execute()
    for (const { document_id: documentId, role } of shared) {
      await share(transaction, documentId, userId, role)
      await sql`update markups set revision = revision + 1,
          author_id = ${userId}, private_to = case when private_to is null then null else ${userId} end
        where document_id = ${documentId} and author_id = ${anonymousId}`.execute(transaction)
      await recordDocumentEvents(transaction, documentId, [
        documentEvent(documentId, 'Shared', { actionUser: userId }),
        await raiseVersion(transaction, documentId, userId),
      ])
    }
    await sql`insert into file_readers select file_id, ${userId} from file_readers where user_id = ${anonymousId}
      on conflict do nothing`.execute(transaction)
    await sql`update files set sender_id = ${userId} where sender_id = ${anonymousId}`.execute(transaction)
    await sql`update file_uses set user_id = ${userId} where user_id = ${anonymousId}`.execute(transaction)
    await sql`update file_uses set waits_for = ${userId} where waits_for = ${anonymousId}`.execute(transaction)
    await transaction.deleteFrom('users').where('id', '=', anonymousId).execute()
  })
}
