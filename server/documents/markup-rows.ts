/*
 * Loads what a set of markup commands touches and writes back what became of it. `readSituation`
 * gathers roles, earlier answers, pages, markups and personal layers in one query and turns them
 * into maps and sets for lookup by key. `writeMarkups` stores or deletes the markups that came
 * out, and `writeUses` brings the recorded file uses in line with them. Nothing is kept between
 * calls; the functions work on whatever connection or transaction they are given.
 */
import { type Selectable, sql } from 'kysely'
import { jsonArrayFrom } from 'kysely/helpers/postgres'
import { SHARED_COMMAND } from '@/core/platform/server-word'
import { uniqueValues } from '@/core/values/lists'
import type { Queries } from '../database/database'
import { toJson } from '../database/json'
import type { Role, Tables } from '../database/tables'
import { endFileUses, writeFileUses } from '../files/file-rights'
import { type Annotation, type Command, referencesOf, type StoredMarkup } from './markup-records'
import { type CommandResult, markupKey, type Outcome, type SentCommand, type Situation } from './markup-rules'

interface Found extends Situation {
  /** Of those who sent the commands */
  readonly roles: ReadonlyMap<string, Role>
  /** What commands were answered before, by their keys */
  readonly answers: ReadonlyMap<string, CommandResult>
}

/**
 * Ids chosen by clients count per sender: `c1` from u1 and from u2 become `u1 c1` and `u2 c1`, so
 * neither is taken for a repeat of the other. Ids with the shared prefix stand alone, whoever
 * sends them.
 */
export const commandKey = (userId: string, { id }: Pick<Command, 'id'>) =>
  id.startsWith(SHARED_COMMAND) ? id : `${userId} ${id}`

/** What the commands touch, as it stands: in one question, for each one costs everybody who waits its way there. */
export async function readSituation(db: Queries, documentId: string, commands: readonly SentCommand[]): Promise<Found> {
  // There has to be at least one command: an empty list would become `in ()`, which PostgreSQL
  // rejects.
  const userIds = uniqueValues(commands.map(({ userId }) => userId))
  const pageIds = uniqueValues(commands.map(({ pageId }) => pageId))
  const markupIds = uniqueValues(commands.map(({ command }) => command.annotId))
  const ids = uniqueValues(commands.map(({ command }) => command.id))
  // Pages and ids are matched separately, so commands for p1/m1 and p2/m2 also load p1/m2 if it
  // exists. Answers are likewise found by command id for any sender. The keys built below tell
  // them apart.
  const { roles, answers, pages, markups, layers } = await db
    .selectNoFrom(({ selectFrom }) => [
      jsonArrayFrom(
        selectFrom('document_users')
          .select(['user_id', 'role'])
          .where('document_id', '=', documentId)
          .where('user_id', 'in', userIds),
      ).as('roles'),
      jsonArrayFrom(
        selectFrom('commands')
          .select(['id', 'user_id', 'answer'])
          .where('document_id', '=', documentId)
          .where('id', 'in', ids),
      ).as('answers'),
      jsonArrayFrom(
        selectFrom('pages').select('id').where('document_id', '=', documentId).where('id', 'in', pageIds),
      ).as('pages'),
      jsonArrayFrom(
        selectFrom('markups')
          .selectAll()
          .where('document_id', '=', documentId)
          .where('page_id', 'in', pageIds)
          .where('id', 'in', markupIds),
      ).as('markups'),
      jsonArrayFrom(
        selectFrom('layers')
          .select(['id', 'owner_id'])
          .where('document_id', '=', documentId)
          .where('is_personal', '=', true),
      ).as('layers'),
    ])
    .executeTakeFirstOrThrow()
  // What isn't in these maps and sets wasn't found: a sender without a role, a command not
  // answered before, a page or markup that doesn't exist. `personalLayers` holds those of the
  // whole document, not just the ones named in commands.
  return {
    documentId,
    roles: new Map(roles.map(({ user_id, role }) => [user_id, role])),
    answers: new Map(answers.map((row) => [commandKey(row.user_id, row), row.answer as unknown as CommandResult])),
    pages: new Set(pages.map(({ id }) => id)),
    markups: new Map(markups.map((row) => [markupKey(row.page_id, row.id), toMarkup(row)])),
    personalLayers: new Map(layers.map(({ id, owner_id }) => [id, owner_id])),
  }
}

export type MarkupRow = Selectable<Tables['markups']>

export const toMarkup = (row: MarkupRow): StoredMarkup => ({
  pageId: row.page_id,
  id: row.id,
  revision: row.revision,
  authorId: row.author_id,
  layerId: row.layer_id,
  privateTo: row.private_to,
  record: row.record as unknown as Annotation,
})

/**
 * File uses are ended, deleted and written under this name, so it must come out the same for a
 * markup before and after a change.
 */
const markupItem = ({ pageId, id }: Pick<StoredMarkup, 'pageId' | 'id'>) => `markup/${pageId}/${id}`

/**
 * An entry with a markup is inserted or overwritten; one whose value is undefined is deleted by
 * its key.
 */
export async function writeMarkups(
  db: Queries,
  documentId: string,
  touched: ReadonlyMap<string, StoredMarkup | undefined>,
) {
  const stay = [...touched.values()].filter((markup) => markup !== undefined)
  const gone = [...touched].filter(([, markup]) => !markup).map(([key]) => key)
  // The keys have the form page, slash, id: `p1/m4` is deleted on page p1. The second condition
  // follows from the first and lets the database narrow the search by a plain column. It takes the
  // part before the first slash, so page ids must not contain one.
  if (gone.length > 0)
    await sql`delete from markups where document_id = ${documentId} and page_id || '/' || id = any(${gone})
      and page_id = any(${uniqueValues(gone.map((key) => key.split('/')[0]))})`.execute(db)
  // One statement stores new and changed markups alike; `excluded` is the row that was about to be
  // inserted. PostgreSQL refuses to update a row twice in one such statement, so a markup may
  // occur once in the list, which the map's keys provide for.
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

/**
 * `userId` is whose change it is, which may differ from the person a markup is private to.
 */
export type Changed = { readonly userId: string; readonly change: NonNullable<Outcome['change']> }

/** Which files the markups show, for the right to read them */
export async function writeUses(db: Queries, documentId: string, changes: readonly Changed[]): Promise<void> {
  // The state before counts too: an update that drops the last file leaves none in `after`, yet
  // the old use must still be ended.
  const withFiles = changes.filter(({ change: { before, after } }) =>
    [before, after].some((markup) => markup && referencesOf(markup.record).length > 0),
  )
  if (withFiles.length === 0) return
  // After a deletion there is no `after`, so the name comes from `before`. The list keeps the
  // order of `withFiles`, which the map further down relies on.
  const items = withFiles.map(({ change: { before, after } }) => markupItem((after ?? before) as StoredMarkup))
  await endFileUses(db).where('document_id', '=', documentId).where('item', 'in', items).execute()
  // Markups that were shared and are private now. Their uses without a user, which count for
  // everybody, are deleted outright.
  const hidden = withFiles.flatMap(({ change: { before, after } }) =>
    after?.privateTo && before && !before.privateTo ? [markupItem(after)] : [],
  )
  if (hidden.length > 0)
    await db
      .deleteFrom('file_uses')
      .where('document_id', '=', documentId)
      .where('item', 'in', hidden)
      .where('user_id', 'is', null)
      .execute()
  // If one markup changed several times, the last change wins: three changes to `markup/p1/m1`
  // leave one entry, and only its final state is written.
  const last = new Map(withFiles.map((changed, place) => [items[place], changed]))
  for (const { userId, change } of last.values()) {
    const { after } = change
    // The markup ended up deleted. Its uses were ended above, and there is nothing new to record.
    if (!after) continue
    // A null user makes the use a shared one; otherwise it belongs to the person the markup is
    // private to. This has to come after the old uses were ended, or the new ones would be ended
    // with them.
    const use = { documentId, userId: after.privateTo, item: markupItem(after), files: referencesOf(after.record) }
    await writeFileUses(db, userId, [use])
  }
}
