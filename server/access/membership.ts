import type { Updateable } from 'kysely'
import type { Queries } from '../database/database'
import type { Role, Tables } from '../database/tables'
import type { Access } from './access'

/** One person's place in one document */
type Membership = Pick<Access, 'documentId' | 'userId'>

/** None for whoever has no access */
export async function findRole(db: Queries, { documentId, userId }: Membership): Promise<Role | undefined> {
  const row = await db
    .selectFrom('document_users')
    .select('role')
    .where('document_id', '=', documentId)
    .where('user_id', '=', userId)
    .executeTakeFirst()
  return row?.role
}

export const changeMembership = (
  db: Queries,
  { documentId, userId }: Membership,
  values: Updateable<Tables['document_users']>,
) =>
  db
    .updateTable('document_users')
    .set(values)
    .where('document_id', '=', documentId)
    .where('user_id', '=', userId)
    .execute()

export const endMembership = (db: Queries, { documentId, userId }: Membership) =>
  db.deleteFrom('document_users').where('document_id', '=', documentId).where('user_id', '=', userId).execute()
