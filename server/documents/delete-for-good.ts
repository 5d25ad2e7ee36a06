/*
 * Removes documents within the caller's transaction and records an event for each former member.
 * Documents are locked before accounts, and the members are read before the deletion.
 */
import type { Queries } from '../database/database'
import { lockAccounts } from '../identity/account-changes'
import { lockDocuments, ownEvent } from './changes'
import { recordAccountEvent } from './events'

/** Everybody who had them hears it; files that nothing else refers to are swept up later. */
export async function deleteForGood(db: Queries, ids: readonly string[]): Promise<void> {
  // An empty `in ()` is a syntax error in PostgreSQL.
  if (ids.length === 0) return
  await lockDocuments(db, ids)
  const people = await db
    .selectFrom('document_users')
    .select(['document_id', 'user_id'])
    .where('document_id', 'in', ids)
    .execute()
  await lockAccounts(
    db,
    people.map(({ user_id }) => user_id),
  )
  await db.deleteFrom('documents').where('id', 'in', ids).execute()
  for (const { document_id, user_id } of people) {
    // Recorded with the account, as the document no longer exists.
    const { target, payload } = ownEvent(document_id, user_id, 'PermanentlyDeleted')
    await recordAccountEvent(db, user_id, payload, target)
  }
}
