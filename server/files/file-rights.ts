import { sql } from 'kysely'
import { uniqueValues } from '@/core/values/lists'
import type { Queries } from '../database/database'
import { forbidden } from '../http/failures'

/** Those of the files that a person may read: sent before, in a document that is shared with them, or kept. */
export async function findReadable(db: Queries, userId: string, ids: readonly string[]): Promise<ReadonlySet<string>> {
  if (ids.length === 0) return new Set()
  const { rows } = await sql<{ id: string }>`
    select id from files where id = any(${ids}) and (
      exists (select from file_readers where file_id = files.id and user_id = ${userId})
      or exists (
        select from file_uses left join documents on documents.id = file_uses.document_id
        where file_id = files.id and waits_for is null and (file_uses.user_id is null or file_uses.user_id = ${userId})
          and (file_uses.document_id is null or exists (
            select from document_users
            where document_users.document_id = file_uses.document_id and document_users.user_id = ${userId}
              and (documents.deleted is null or documents.owner_id = ${userId})
          ))
      ))`.execute(db)
  return new Set(rows.map(({ id }) => id))
}

interface FileUse {
  readonly documentId?: string
  /** Of a private markup, or of what somebody keeps */
  readonly userId?: string | null
  /** What it is there: "page/1", "markup/1/2", "signature/3" */
  readonly item: string
  readonly files: readonly string[]
}

/** Those that exist, but aren't the person's to read: nobody opens a foreign file by naming it. */
export async function findForeign(db: Queries, userId: string, ids: readonly string[]): Promise<ReadonlySet<string>> {
  if (ids.length === 0) return new Set()
  const readable = await findReadable(db, userId, ids)
  const existing = await db.selectFrom('files').select('id').where('id', 'in', ids).execute()
  return new Set(existing.map(({ id }) => id).filter((id) => !readable.has(id)))
}

/** Notes what uses which files. One that nobody has sent yet counts once the same person sends it. */
export async function writeFileUses(db: Queries, by: string, uses: readonly FileUse[]): Promise<void> {
  const ids = uniqueValues(uses.flatMap(({ files }) => files))
  if (ids.length === 0) return
  const existing = new Set(
    (await db.selectFrom('files').select('id').where('id', 'in', ids).execute()).map(({ id }) => id),
  )
  const rows = uses.flatMap(({ documentId, userId, item, files }) =>
    uniqueValues(files).map((file) => ({
      file_id: file,
      document_id: documentId ?? null,
      user_id: userId ?? null,
      item,
      waits_for: existing.has(file) ? null : by,
    })),
  )
  for (let from = 0; from < rows.length; from += 5000)
    await db
      .insertInto('file_uses')
      .values(rows.slice(from, from + 5000))
      .onConflict((conflict) =>
        conflict
          .columns(['file_id', 'document_id', 'user_id', 'item'])
          .doUpdateSet((row) => ({ waits_for: row.ref('excluded.waits_for'), ended: null })),
      )
      .execute()
}

/**
 * What no longer shows a file keeps the right to it for a day: somebody may take that back, or has it in the clipboard.
 * The caller says which uses.
 */
export const endFileUses = (db: Queries) =>
  db.updateTable('file_uses').set({ ended: new Date() }).where('ended', 'is', null)

/** The same, refused if a file is somebody else's */
export async function claimFiles(db: Queries, by: string, uses: readonly FileUse[]): Promise<void> {
  const ids = uniqueValues(uses.flatMap(({ files }) => files))
  if ((await findForeign(db, by, ids)).size > 0) throw forbidden()
  await writeFileUses(db, by, uses)
}
