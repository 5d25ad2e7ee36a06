import { sql, type Updateable } from 'kysely'
import type { Queries } from '../database/database'
import type { Role, Tables } from '../database/tables'
import { hashSecret, newSecret } from '../identity/secrets'
import { type Access, isAtLeast, ROLES } from './access'

/** One person's place in one document */
export type Membership = Pick<Access, 'documentId' | 'userId'>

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

/** How long an invitation holds */
export const INVITATION_TIME = 30 * 24 * 3_600_000

/** What is decided about somebody outweighs all earlier invitations, whichever of their addresses these went to. */
const noteDecision = (db: Queries, { documentId, userId }: Membership) =>
  db
    .insertInto('tickets')
    .values({
      token_hash: hashSecret(newSecret()),
      kind: 'decision',
      document_id: documentId,
      user_id: userId,
      expires: new Date(Date.now() + INVITATION_TIME),
    })
    .execute()

/** Whether anything was decided about somebody after the invitation that ends then */
export async function isDecidedSince(db: Queries, { documentId, userId }: Membership, end: Date): Promise<boolean> {
  const decision = await db
    .selectFrom('tickets')
    .select('expires')
    .where('kind', '=', 'decision')
    .where('document_id', '=', documentId)
    .where('user_id', '=', userId)
    .where('expires', '>=', end)
    .executeTakeFirst()
  return decision !== undefined
}

/** The way in stays, by the mail that somebody has kept, while they have the document. It gives them nothing new. */
export const isWayIn = sql<boolean>`(tickets.kind = 'invitation' and exists (select from document_users
  where document_users.document_id = tickets.document_id and user_id = tickets.used_by))`

const invitationsTo = (documentId: string) => sql`kind = 'invitation' and document_id = ${documentId}`
/** Somebody may open their mails with another account, too. */
const isMailedTo = (userId: string) => sql`lower(email) = (select lower(email) from users where id = ${userId})`
/** Whoever has come by one that this person wrote keeps it. */
const isOpenOneBy = (userId: string) => sql`created_by = ${userId} and coalesce(used_by, ${userId}) = ${userId}`

/** Somebody decided what this person may: no earlier invitation gives more. */
export async function setRole(db: Queries, { documentId, userId }: Membership, role: Role): Promise<void> {
  await changeMembership(db, { documentId, userId }, { role })
  await noteDecision(db, { documentId, userId })
  const higher = ROLES.filter((other) => !isAtLeast(role, other))
  await sql`update tickets set role = ${role}
    where ${invitationsTo(documentId)} and ${isMailedTo(userId)} and role = any(${higher})`.execute(db)
  if (!isAtLeast(role, 'Admin'))
    await sql`delete from tickets where ${invitationsTo(documentId)} and ${isOpenOneBy(userId)}`.execute(db)
}

/** Whoever is out finds no way back by an invitation, nor by one that they wrote themselves. */
export async function endMembership(db: Queries, { documentId, userId }: Membership): Promise<void> {
  await db.deleteFrom('document_users').where('document_id', '=', documentId).where('user_id', '=', userId).execute()
  await noteDecision(db, { documentId, userId })
  await sql`delete from tickets
    where ${invitationsTo(documentId)} and (${isOpenOneBy(userId)} or ${isMailedTo(userId)})`.execute(db)
}
