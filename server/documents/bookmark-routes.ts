/*
 * Serves the bookmarks of a document: readers get the stored records as one list, collaborators
 * send a batch of additions, updates and deletions. A batch is carried out in the order in which
 * it came, inside one `changeContents` call, so the document is locked and the access asked about
 * again before the first command. Listeners then get one event for each command that was carried
 * out, and the document's version stays as it is.
 */
import { sql } from 'kysely'
import { hasFields, isListOf, isNumber, isOneOf, isText } from '@/core/values/checks'
import type { Queries } from '../database/database'
import { toJson } from '../database/json'
import { readRecords } from '../database/portions'
import { forDocument, type Routes, readBody } from '../http/call'
import { invalid } from '../http/failures'
import { isId, isShortRecord, isShortText, maybe, withChange } from '../http/field-checks'
import { answerList, textOf } from '../http/long-answers'
import { changeContents } from './changes'

interface Bookmark {
  readonly id: string
  readonly parent?: string | null
  readonly index: number
}

interface BookmarkCommand {
  readonly bookmarkAction: 'Add' | 'Update' | 'Delete'
  readonly bookmark: Partial<Bookmark> & Pick<Bookmark, 'id'>
}

/**
 * Only the id is checked here. An update may bring just a few fields, so the rest is checked
 * against `isBookmark` once it is joined with the stored record.
 */
const isCommand = hasFields({ bookmarkAction: isOneOf('Add', 'Update', 'Delete'), bookmark: hasFields({ id: isId }) })
const isBookmark = isShortRecord(
  hasFields({
    id: isId,
    parent: maybe(isText),
    index: isNumber,
    title: isShortText(255),
    targetPage: isText,
  }),
)

/** The command with the bookmark as it is now. There is none if somebody has deleted what was to be changed. */
async function carryOut(
  db: Queries,
  documentId: string,
  command: BookmarkCommand,
): Promise<BookmarkCommand | undefined> {
  const { bookmarkAction, bookmark: change } = command
  const { id } = change
  // Deleting a bookmark that isn't there is no failure: the command still counts as carried out
  // and is told.
  if (bookmarkAction === 'Delete') {
    await db.deleteFrom('bookmarks').where('document_id', '=', documentId).where('id', '=', id).execute()
    return command
  }
  const stored = await db
    .selectFrom('bookmarks')
    .select('record')
    .where('document_id', '=', documentId)
    .where('id', '=', id)
    .executeTakeFirst()
  // An update never brings back a deleted bookmark. An 'Add' with a known id goes on and changes
  // the stored one.
  if (!stored && bookmarkAction === 'Update') return undefined
  const bookmark = { parent: null, ...withChange<Bookmark>(stored?.record, change, isBookmark) }
  // Parent and position are columns as well as parts of the record; both come from the same
  // object, so they agree.
  const row = { parent: bookmark.parent, position: bookmark.index, record: toJson(bookmark) }
  await db
    .insertInto('bookmarks')
    .values({ document_id: documentId, id, ...row })
    .onConflict((conflict) => conflict.columns(['document_id', 'id']).doUpdateSet(row))
    .execute()
  return { bookmarkAction, bookmark }
}

export const bookmarkRoutes: Routes = {
  'GET /api/v1/documents/:documentId/data/bookmarks': forDocument('Reader', (call) => {
    const which = sql`document_id = ${call.access.documentId}`
    const bookmarks = readRecords(call.db, { table: 'bookmarks', which, order: ['position', 'id'] })
    return answerList(call, '{"bookmarks":[', bookmarks, ']}', textOf)
  }),
  'POST /api/v1/documents/:documentId/data/bookmarks': forDocument('Collaborator', async (call) => {
    const { documentId } = call.access
    const commands = await readBody<BookmarkCommand[]>(call, isListOf(isCommand))
    if (commands.length > 200) throw invalid('At most 200 bookmarks go together.')
    await changeContents(call.db, call.access, async (db) => {
      const done: BookmarkCommand[] = []
      for (const command of commands) {
        const carriedOut = await carryOut(db, documentId, command)
        if (carriedOut) done.push(carriedOut)
      }
      // After an addition or update the event carries the whole joined bookmark, not only the
      // fields that were sent.
      const events = done.map(({ bookmarkAction, bookmark }) => ({
        target: 'ReceivePageData' as const,
        audience: { to: 'listeners' as const },
        payload: { documentId, bookmarkAction, id: bookmark.id, bookmark },
      }))
      return { result: undefined, events }
    })
  }),
}
