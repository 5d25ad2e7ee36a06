import { sql, type Updateable } from 'kysely'
import type { Queries } from '../database/database'
import type { Role, Tables } from '../database/tables'
import { type Access, isAtLeast, ROLES } from './access'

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

const invitationsTo = (documentId: string) => sql`kind = 'invitation' and document_id = ${documentId}`
/** Used by this person, or mailed to them and not opened yet */
const isFor = (userId: string) =>
  sql`(used_by = ${userId} or lower(email) = (select lower(email) from users where id = ${userId}))`

/** Somebody decided what this person may: no earlier invitation gives more. */
export async function setRole(db: Queries, { documentId, userId }: Membership, role: Role): Promise<void> {
  await changeMembership(db, { documentId, userId }, { role })
  const higher = ROLES.filter((other) => !isAtLeast(role, other))
  await sql`update tickets set role = ${role}
    where ${invitationsTo(documentId)} and ${isFor(userId)} and role = any(${higher})`.execute(db)
  if (!isAtLeast(role, 'Admin'))
    await sql`delete from tickets where ${invitationsTo(documentId)} and created_by = ${userId}`.execute(db)
}

/** Whoever is out finds no way back by an invitation, nor by one that they wrote themselves. */
export async function endMembership(db: Queries, { documentId, userId }: Membership): Promise<void> {
  await db.deleteFrom('document_users').where('document_id', '=', documentId).where('user_id', '=', userId).execute()
  await sql`delete from tickets
    where ${invitationsTo(documentId)} and (created_by = ${userId} or ${isFor(userId)})`.execute(db)
}
