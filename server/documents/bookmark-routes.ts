import { type Check, hasFields, isListOf, isNumber, isOneOf, isText } from '@/core/values/checks'
import { toJson } from '../database/json'
import { forDocument, type Routes, readBody } from '../http/call'
import { invalid } from '../http/failures'
import { isId, isShortText, maybe } from '../http/field-checks'
import { recordDocumentEvents } from './events'

interface BookmarkCommand {
  readonly bookmarkAction: 'Add' | 'Update' | 'Delete'
  readonly bookmark: { readonly id: string; readonly parent?: string | null; readonly index?: number }
}

const isCommand: Check = (value) => {
  const { bookmarkAction } = (value ?? {}) as Partial<BookmarkCommand>
  const fields = { id: isId, parent: maybe(isText), index: maybe(isNumber) }
  const isWhole = { ...fields, title: isShortText(255), targetPage: isText, index: isNumber }
  return hasFields({
    bookmarkAction: isOneOf('Add', 'Update', 'Delete'),
    bookmark: hasFields(bookmarkAction === 'Delete' ? fields : isWhole),
  })(value)
}

export const bookmarkRoutes: Routes = {
  'GET /api/v1/documents/:documentId/data/bookmarks': forDocument('Reader', async ({ db, access }) => {
    const rows = await db
      .selectFrom('bookmarks')
      .select('record')
      .where('document_id', '=', access.documentId)
      .orderBy('position')
      .orderBy('id')
      .execute()
    return { bookmarks: rows.map(({ record }) => record) }
  }),
  'POST /api/v1/documents/:documentId/data/bookmarks': forDocument('Collaborator', async (call) => {
    const { documentId } = call.access
    const commands = await readBody<BookmarkCommand[]>(call, isListOf(isCommand))
    if (commands.length > 200) throw invalid('At most 200 bookmarks go together.')
    await call.db.transaction().execute(async (db) => {
      for (const { bookmarkAction, bookmark } of commands) {
        const { id, parent = null, index = 0 } = bookmark
        if (bookmarkAction === 'Delete') {
          await db.deleteFrom('bookmarks').where('document_id', '=', documentId).where('id', '=', id).execute()
          continue
        }
        const row = { parent, position: index, record: toJson(bookmark) }
        await db
          .insertInto('bookmarks')
          .values({ document_id: documentId, id, ...row })
          .onConflict((conflict) => conflict.columns(['document_id', 'id']).doUpdateSet(row))
          .execute()
      }
      const events = commands.map(({ bookmarkAction, bookmark }) => ({
        target: 'ReceivePageData' as const,
        audience: { to: 'listeners' as const },
        payload: { documentId, bookmarkAction, id: bookmark.id, bookmark },
      }))
      await recordDocumentEvents(db, documentId, events)
    })
  }),
}
