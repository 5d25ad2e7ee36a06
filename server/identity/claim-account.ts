import { sql } from 'kysely'
import { share } from '../access/people-routes'
import { changeAlone } from '../database/change-alone'
import type { Queries } from '../database/database'
import { documentEvent, lockDocuments, raiseVersion } from '../documents/changes'
import { recordDocumentEvents } from '../documents/events'
import type { AccountCall } from '../http/call'
import { notFound } from '../http/failures'
import { lockAccounts } from './account-changes'
import { isAnonymousAccount } from './anonymous-accounts'
import { hashSecret } from './secrets'

/** So long, the call may be sent again after its answer was lost. */
const REMEMBERED = 30 * 24 * 3_600_000

const readShared = (db: Queries, userId: string) =>
  db.selectFrom('document_users').select(['document_id', 'role', 'by_link']).where('user_id', '=', userId).execute()

/** What somebody did before they signed in becomes theirs. */
export async function claimAccount(
  { db, settings, caller: { id: userId } }: AccountCall,
  anonymous: { readonly userId: string; readonly secret: string },
): Promise<void> {
  const { userId: anonymousId, secret } = anonymous
  const claim = { token_hash: hashSecret(secret), kind: 'claim', user_id: userId } as const
  await changeAlone(db, `@${userId}`, async (transaction) => {
    const known = await readShared(transaction, anonymousId)
    await lockDocuments(
      transaction,
      known.map(({ document_id }) => document_id),
    )
    await lockAccounts(transaction, [anonymousId, userId])
    if (!(await isAnonymousAccount(transaction, settings, anonymous))) {
      const { token_hash, kind } = claim
      const isDone = await transaction
        .selectFrom('tickets')
        .select('kind')
        .where('token_hash', '=', token_hash)
        .where('kind', '=', kind)
        .where('user_id', '=', userId)
        .executeTakeFirst()
      if (isDone) return
      throw notFound()
    }
    for (const { document_id: documentId, role, by_link } of await readShared(transaction, anonymousId)) {
      await share(transaction, documentId, userId, role, by_link)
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
    await transaction
      .insertInto('tickets')
      .values({ ...claim, expires: new Date(Date.now() + REMEMBERED) })
      .execute()
  })
}
