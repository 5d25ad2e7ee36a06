import { sql } from 'kysely'
import type { Queries } from '../database/database'
import type { Role } from '../database/tables'
import { forbidden, notFound } from '../http/failures'

const RANKS: Readonly<Record<Role, number>> = { Reader: 0, Collaborator: 1, Admin: 2, Owner: 3 }

export const ROLES = Object.keys(RANKS) as readonly Role[]
export const isAtLeast = (role: Role, wanted: Role): boolean => RANKS[role] >= RANKS[wanted]

/** Clients write "reader", too. */
export function parseRole(text: unknown): Role | undefined {
  return typeof text === 'string' ? ROLES.find((role) => role.toLowerCase() === text.toLowerCase()) : undefined
}

declare const asked: unique symbol

/** One person's right to one document. Only this module makes it, so whoever has one has asked. */
export interface Access {
  readonly documentId: string
  readonly userId: string
  readonly role: Role
  readonly [asked]: true
}

const make = (documentId: string, userId: string, role: Role) => ({ documentId, userId, role }) as Access

/** The person's right, now. Whoever has none gets 404 for what never was, and 403 for what is somebody else's. */
export async function requireAccess(db: Queries, documentId: string, userId: string, wanted: Role): Promise<Access> {
  const document = await db
    .selectFrom('documents')
    .leftJoin('document_users', (join) =>
      join.onRef('document_users.document_id', '=', 'documents.id').on('document_users.user_id', '=', userId),
    )
    .select(['document_users.role', 'documents.deleted'])
    .where('documents.id', '=', documentId)
    .executeTakeFirst()
  // The trash is its owner's alone.
  if (!document) throw notFound()
  // Whoever has work for it should keep that: the document may come back.
  if (document.deleted && document.role !== 'Owner') throw notFound(document.role ? { errorCode: 'InTrash' } : {})
  if (!document.role || !isAtLeast(document.role, wanted)) throw forbidden()
  return make(documentId, userId, document.role)
}

/** What lies on private layers is there for its author alone. */
export const visibleTo = (userId: string) => sql<boolean>`(private_to is null or private_to = ${userId})`
