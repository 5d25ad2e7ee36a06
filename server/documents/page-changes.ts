import { sql } from 'kysely'
import { hasFields, isListOf, isNumber, isOneOf } from '@/core/values/checks'
import type { Queries } from '../database/database'
import { toJson } from '../database/json'
import { claimFiles } from '../files/file-rights'
import { forDocument, MAX_PAGES_BODY, type Routes, readBody } from '../http/call'
import { isId, maybe } from '../http/field-checks'
import { changeDocument } from './changes'
import type { NewEvent } from './events'
import { insertPages, isPageRecord, type PageRecord, pageItem } from './page-records'

interface PageCommand {
  readonly PageId: string
  readonly CommandType: 'AddPage' | 'UpdatePage' | 'DeletePage'
  readonly Page?: PageRecord
  readonly CurrentRevision?: number
}

const isCommand = hasFields({
  PageId: isId,
  CommandType: isOneOf('AddPage', 'UpdatePage', 'DeletePage'),
  Page: maybe(isPageRecord),
  CurrentRevision: maybe(isNumber),
})

/** One refused command: nothing of the request is done. */
class Refused extends Error {
  constructor(readonly place: number) {
    super()
  }
}

async function deletePage(db: Queries, documentId: string, pageId: string): Promise<void> {
  await db.deleteFrom('pages').where('document_id', '=', documentId).where('id', '=', pageId).execute()
  await db
    .deleteFrom('file_uses')
    .where('document_id', '=', documentId)
    .where(sql<boolean>`(item = ${pageItem(pageId)} or starts_with(item, ${`markup/${pageId}/`}))`)
    .execute()
}

async function carryOut(
  db: Queries,
  documentId: string,
  userId: string,
  { PageId: pageId, CommandType: type, Page: page, CurrentRevision: seen }: PageCommand,
): Promise<NewEvent | 'known' | null> {
  const tell = (payload: object): NewEvent => ({
    target: 'ReceivePageData',
    audience: { to: 'listeners' },
    payload: { documentId, ...payload },
  })
  const stored = await db
    .selectFrom('pages')
    .select(['revision', 'resource_id'])
    .where('document_id', '=', documentId)
    .where('id', '=', pageId)
    .executeTakeFirst()
  if (type === 'DeletePage') {
    if (!stored) return 'known'
    if (stored.revision !== seen) return null
    await deletePage(db, documentId, pageId)
    return tell({ actionPerformed: 'PageRemoved', pageId })
  }
  if (!page || page.id !== pageId) return null
  if (type === 'AddPage') {
    if (stored) return 'known'
    await insertPages(db, documentId, userId, [page])
    return tell({ actionPerformed: 'PageAdded', page: { ...page, pageId, revision: 1 } })
  }
  if (!stored || stored.revision !== seen) return null
  if (page.resourceId !== stored.resource_id) {
    const item = pageItem(pageId)
    await db.deleteFrom('file_uses').where('document_id', '=', documentId).where('item', '=', item).execute()
    await claimFiles(db, userId, [{ documentId, item, files: [page.resourceId] }])
  }
  const revision = stored.revision + 1
  await db
    .updateTable('pages')
    .set({
      position: page.index,
      resource_id: page.resourceId,
      revision,
      record: toJson({ ...page, pageId, revision: undefined }),
    })
    .where('document_id', '=', documentId)
    .where('id', '=', pageId)
    .execute()
  return tell({ actionPerformed: 'PageUpdated', page: { ...page, pageId, revision } })
}

export const pageRoutes: Routes = {
  'POST /api/v1/documents/:documentId/pages': forDocument('Admin', async (call) => {
    const { commands } = await readBody<{ commands: PageCommand[] }>(
      call,
      hasFields({ commands: isListOf(isCommand) }),
      MAX_PAGES_BODY,
    )
    try {
      await changeDocument(call.db, call.access, async (db) => {
        const events: NewEvent[] = []
        for (const [place, command] of commands.entries()) {
          const event = await carryOut(db, call.access.documentId, call.caller.id, command)
          if (!event) throw new Refused(place)
          if (event !== 'known') events.push(event)
        }
        return { result: undefined, events }
      })
    } catch (failure) {
      if (!(failure instanceof Refused)) throw failure
      return { pages: commands.map((_, place) => ({ success: place !== failure.place })) }
    }
    return { pages: commands.map(() => ({ success: true })) }
  }),
}
