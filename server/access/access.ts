import { sql } from 'kysely'
import type { Queries } from '../database/database'
import type { Role } from '../database/tables'
import { askTogether } from '../database/together'
import { forbidden, notFound } from '../http/failures'
import { isId } from '../http/field-checks'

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
  /** The least that was asked for */
  readonly wanted: Role
  readonly [asked]: true
}

interface Right {
  readonly role: Role | null
  readonly deleted: Date | null
}

type Question = Readonly<Record<'documentId' | 'userId', string>>

const readRight = askTogether(async (db, asked: readonly Question[]): Promise<(Right | undefined)[]> => {
  const [documentIds, userIds] = [asked.map(({ documentId }) => documentId), asked.map(({ userId }) => userId)]
  const { rows } = await sql<Right & { place: number }>`
    select place, role, deleted
    from unnest(${documentIds}::text[], ${userIds}::text[]) with ordinality as asked (document, person, place)
    join documents on documents.id = document
    left join document_users on document_id = document and user_id = person`.execute(db)
  const found = new Map(rows.map((row) => [row.place - 1, row]))
  return asked.map((_, index) => found.get(index))
})

/** The person's right, now. Whoever has none gets 404 for what never was, and 403 for what is somebody else's. */
export async function requireAccess(db: Queries, documentId: string, userId: string, wanted: Role): Promise<Access> {
  const right = isId(documentId) ? await readRight(db, { documentId, userId }) : undefined
  if (!right) throw notFound()
  const { role, deleted } = right
  // The trash is its owner's alone. Others keep the work that they have for it: the document may come back.
  if (deleted && role !== 'Owner') throw notFound(role ? { errorCode: 'InTrash' } : {})
  if (!role || !isAtLeast(role, wanted)) throw forbidden()
  return { documentId, userId, role, wanted } as Access
}

/** What lies on private layers is there for its author alone. */
export const visibleTo = (userId: string) => sql<boolean>`(private_to is null or private_to = ${userId})`
