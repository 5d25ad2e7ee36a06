import { sql } from 'kysely'
import type { Database, Queries } from '../database/database'
import { toJson } from '../database/json'
import type { Role } from '../database/tables'
import { findForeign, writeFileUses } from '../files/file-rights'
import { documentEvent, lockDocument } from './changes'
import { type NewEvent, recordDocumentEvents } from './events'
import { type Annotation, type Command, referencesOf, type StoredMarkup } from './markup-records'
import { type CommandResult, carryOut, eventsOf, markupKey, type Outcome, type Situation } from './markup-rules'

export interface PageCommands {
  readonly pageId: string
  readonly commands: readonly Command[]
}

interface Post {
  readonly userId: string
  readonly pages: readonly PageCommands[]
  readonly answer: (results: CommandResult[][]) => void
  readonly fail: (failure: unknown) => void
}

const MOST_COMMANDS = 1000
/** How often others hear that a document was modified while people draw in it */
const TELL_EVERY = 10_000

const commandsOf = (posts: readonly Post[]) =>
  posts.flatMap(({ userId, pages }) =>
    pages.flatMap(({ pageId, commands }) => commands.map((command) => ({ userId, pageId, command }))),
  )

async function readSituation(
  db: Queries,
  documentId: string,
  commands: ReturnType<typeof commandsOf>,
): Promise<Situation> {
  const pageIds = [...new Set(commands.map(({ pageId }) => pageId))]
  const markupIds = [...new Set(commands.map(({ command }) => command.annotId))]
  const [pages, markups, layers] = await Promise.all([
    db.selectFrom('pages').select('id').where('document_id', '=', documentId).where('id', 'in', pageIds).execute(),
    db
      .selectFrom('markups')
      .selectAll()
      .where('document_id', '=', documentId)
      .where('page_id', 'in', pageIds)
      .where('id', 'in', markupIds)
      .execute(),
    db
      .selectFrom('layers')
      .select(['id', 'owner_id'])
      .where('document_id', '=', documentId)
      .where('is_personal', '=', true)
      .execute(),
  ])
  return {
    documentId,
    pages: new Set(pages.map(({ id }) => id)),
    markups: new Map(markups.map((row) => [markupKey(row.page_id, row.id), toMarkup(row)])),
    personalLayers: new Map(layers.map(({ id, owner_id }) => [id, owner_id])),
  }
}

interface MarkupRow {
  page_id: string
  id: string
  revision: number
  author_id: string
  layer_id: string | null
  private_to: string | null
  record: Record<string, unknown>
}

export const toMarkup = (row: MarkupRow): StoredMarkup => ({
  pageId: row.page_id,
  id: row.id,
  revision: row.revision,
  authorId: row.author_id,
  layerId: row.layer_id,
  privateTo: row.private_to,
  record: row.record as unknown as Annotation,
})

const markupItem = ({ pageId, id }: Pick<StoredMarkup, 'pageId' | 'id'>) => `markup/${pageId}/${id}`

async function writeMarkups(db: Queries, documentId: string, touched: ReadonlyMap<string, StoredMarkup | undefined>) {
  const stay = [...touched.values()].filter((markup) => markup !== undefined)
  const gone = [...touched].filter(([, markup]) => !markup).map(([key]) => key)
  if (gone.length > 0)
    await sql`delete from markups where document_id = ${documentId} and page_id || '/' || id = any(${gone})
      and page_id = any(${[...new Set(gone.map((key) => key.split('/')[0]))]})`.execute(db)
  if (stay.length > 0)
    await db
      .insertInto('markups')
      .values(
        stay.map((markup) => ({
          document_id: documentId,
          page_id: markup.pageId,
          id: markup.id,
          revision: markup.revision,
          author_id: markup.authorId,
          layer_id: markup.layerId,
          private_to: markup.privateTo,
          record: toJson(markup.record),
        })),
      )
      .onConflict((conflict) =>
        conflict.columns(['document_id', 'page_id', 'id']).doUpdateSet((row) => ({
          revision: row.ref('excluded.revision'),
          author_id: row.ref('excluded.author_id'),
          layer_id: row.ref('excluded.layer_id'),
          private_to: row.ref('excluded.private_to'),
          record: row.ref('excluded.record'),
        })),
      )
      .execute()
}

type Changed = { readonly userId: string; readonly change: NonNullable<Outcome['change']> }

async function writeUses(db: Queries, documentId: string, changes: readonly Changed[]): Promise<void> {
  const withFiles = changes.filter(({ change: { before, after } }) =>
    [before, after].some((markup) => markup && referencesOf(markup.record).length > 0),
  )
  if (withFiles.length === 0) return
  const items = withFiles.map(({ change: { before, after } }) => markupItem((after ?? before) as StoredMarkup))
  await db.deleteFrom('file_uses').where('document_id', '=', documentId).where('item', 'in', items).execute()
  const last = new Map(withFiles.map((changed, place) => [items[place], changed]))
  for (const { userId, change } of last.values()) {
    const { after } = change
    if (!after) continue
    const use = { documentId, userId: after.privateTo, item: markupItem(after), files: referencesOf(after.record) }
    await writeFileUses(db, userId, [use])
  }
}

/**
 * Writes markups. What arrives for a document while its last transaction runs goes together into the next one:
 * a document takes as many people as its disk takes transactions, each for all of them.
 */
export function createMarkupWriter(db: Database) {
  const waiting = new Map<string, Post[]>()
  const told = new Map<string, number>()

  async function write(documentId: string, posts: readonly Post[]): Promise<CommandResult[][][]> {
    const commands = commandsOf(posts)
    const users = [...new Set(posts.map(({ userId }) => userId))]
    return db.transaction().execute(async (transaction) => {
      await lockDocument(transaction, documentId)
      const roles = await transaction
        .selectFrom('document_users')
        .select(['user_id', 'role'])
        .where('document_id', '=', documentId)
        .where('user_id', 'in', users)
        .execute()
      const roleOf = new Map<string, Role>(roles.map(({ user_id, role }) => [user_id, role]))
      const answers = await transaction
        .selectFrom('commands')
        .select(['id', 'user_id', 'answer'])
        .where('document_id', '=', documentId)
        .where('id', 'in', [...new Set(commands.map(({ command }) => command.id))])
        .execute()
      const answerOf = new Map(
        answers.map((row) => [`${row.user_id} ${row.id}`, row.answer as unknown as CommandResult]),
      )
      const situation = await readSituation(transaction, documentId, commands)
      const foreignFor = new Map<string, ReadonlySet<string>>()
      for (const userId of users) {
        const own = commands.filter((entry) => entry.userId === userId)
        const files = own.flatMap(({ command }) => (command.annotation ? referencesOf(command.annotation) : []))
        foreignFor.set(userId, await findForeign(transaction, userId, [...new Set(files)]))
      }

      const changes: Changed[] = []
      const settled: { id: string; user_id: string; answer: string; document_id: string }[] = []
      const results = posts.map(({ userId, pages }) => {
        const sender = { userId, role: roleOf.get(userId), foreignFiles: foreignFor.get(userId) ?? new Set<string>() }
        return pages.map((page) =>
          page.commands.map((command) => {
            const key = `${userId} ${command.id}`
            const known = answerOf.get(key)
            if (known) return known
            const { result, change } = carryOut(situation, sender, page.pageId, command)
            if (change) changes.push({ userId, change })
            if (result.isSuccess) {
              answerOf.set(key, result)
              settled.push({ id: command.id, user_id: userId, answer: toJson(result), document_id: documentId })
            }
            return result
          }),
        )
      })
      if (settled.length > 0) await transaction.insertInto('commands').values(settled).execute()
      if (changes.length > 0) {
        const touched = new Map(
          changes.map(({ change: { before, after } }) => {
            const { pageId, id } = (after ?? before) as StoredMarkup
            return [markupKey(pageId, id), after]
          }),
        )
        await writeMarkups(transaction, documentId, touched)
        await writeUses(transaction, documentId, changes)
        const events = changes.flatMap(({ change }) => eventsOf(documentId, change))
        await recordDocumentEvents(transaction, documentId, [
          ...events,
          ...(await noteModified(transaction, documentId, changes)),
        ])
      }
      return results
    })
  }

  /** Private markups leave no trace in what others see. */
  async function noteModified(queries: Queries, documentId: string, changes: readonly Changed[]): Promise<NewEvent[]> {
    const open = changes.filter(({ change: { before, after } }) =>
      [before, after].some((markup) => markup?.privateTo === null),
    )
    if (open.length === 0) return []
    const [now, people] = [new Date(), [...new Set(open.map(({ userId }) => userId))]]
    const { version } = await queries
      .updateTable('documents')
      .set({ modified: now })
      .where('id', '=', documentId)
      .returning('version')
      .executeTakeFirstOrThrow()
    await queries
      .updateTable('document_users')
      .set({ modified: now })
      .where('document_id', '=', documentId)
      .where('user_id', 'in', people)
      .execute()
    const event = documentEvent(documentId, 'DocumentModified', {
      version,
      lastModified: now.toISOString(),
      actionUsers: people,
    })
    const last = told.get(documentId)
    if (last !== undefined && now.getTime() - last < TELL_EVERY) return []
    told.set(documentId, now.getTime())
    // Once more at the end, for whoever heard of the first change only.
    setTimeout(() => {
      told.delete(documentId)
      void tellLast(documentId)
    }, TELL_EVERY).unref()
    return [event]
  }

  async function tellLast(documentId: string): Promise<void> {
    try {
      await db.transaction().execute(async (transaction) => {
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

  async function run(documentId: string): Promise<void> {
    for (let posts = waiting.get(documentId); posts?.length; posts = waiting.get(documentId)) {
      let count = 0
      const fitting = posts.findIndex((post) => {
        count += commandsOf([post]).length
        return count > MOST_COMMANDS
      })
      const now = posts.splice(0, fitting < 0 ? posts.length : Math.max(1, fitting))
      try {
        const results = await write(documentId, now)
        for (const [place, post] of now.entries()) post.answer(results[place] ?? [])
      } catch (failure) {
        for (const post of now) post.fail(failure)
      }
    }
    waiting.delete(documentId)
  }

  /** Results in the order of the commands, page by page */
  return (documentId: string, userId: string, pages: readonly PageCommands[]) =>
    new Promise<CommandResult[][]>((answer, fail) => {
      const post = { userId, pages, answer, fail }
      const others = waiting.get(documentId)
      if (others) others.push(post)
      else {
        waiting.set(documentId, [post])
        void run(documentId)
      }
    })
}

export type MarkupWriter = ReturnType<typeof createMarkupWriter>
