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

/** How far apart pages lie that have room */
const PAGE_STEP = 1024

/**
 * Several people may put a page at the same place at the same moment. The last of them goes right behind: else open windows
 * would show another order than those that come later. Gives the page as it lies now.
 */
async function withOwnPlace(db: Queries, documentId: string, page: PageRecord): Promise<PageRecord> {
  const [nearest, next] = await db
    .selectFrom('pages')
    .select('position')
    .distinct()
    .where('document_id', '=', documentId)
    .where('id', '!=', page.id)
    .where('position', '>=', page.index)
    .orderBy('position')
    .limit(2)
    .execute()
  if (nearest?.position !== page.index) return page
  const index = next ? (page.index + next.position) / 2 : page.index + PAGE_STEP
  const placed = { ...page, index }
  await db
    .updateTable('pages')
    .set({ position: index, record: toJson({ ...placed, revision: undefined }) })
    .where('document_id', '=', documentId)
    .where('id', '=', page.id)
    .execute()
  return placed
}

/** What became of a page */
interface PageNews {
  readonly actionPerformed: 'PageAdded' | 'PageUpdated' | 'PageRemoved'
  readonly pageId?: string
  readonly page?: PageRecord
  readonly isPlaced?: boolean
}

async function carryOut(
  db: Queries,
  documentId: string,
  userId: string,
  { PageId: pageId, CommandType: type, Page: page, CurrentRevision: seen }: PageCommand,
): Promise<PageNews | 'known' | null> {
  const stored = await db
    .selectFrom('pages')
    .select(['revision', 'resource_id', 'position'])
    .where('document_id', '=', documentId)
    .where('id', '=', pageId)
    .executeTakeFirst()
  if (type === 'DeletePage') {
    if (!stored) return 'known'
    if (stored.revision !== seen) return null
    await deletePage(db, documentId, pageId)
    return { actionPerformed: 'PageRemoved', pageId }
  }
  if (!page || page.id !== pageId) return null
  if (type === 'AddPage') {
    if (stored) return 'known'
    await insertPages(db, documentId, userId, [page])
    return { actionPerformed: 'PageAdded', page: { ...page, pageId, revision: 1 }, isPlaced: true }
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
  const isPlaced = page.index !== stored.position
  return { actionPerformed: 'PageUpdated', page: { ...page, pageId, revision }, isPlaced }
}

async function toEvent(db: Queries, documentId: string, { isPlaced, page, ...news }: PageNews): Promise<NewEvent> {
  const placed = page && isPlaced ? await withOwnPlace(db, documentId, page) : page
  return {
    target: 'ReceivePageData',
    audience: { to: 'listeners' },
    payload: { documentId, ...news, ...(placed && { page: placed }) },
  }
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
        const { documentId } = call.access
        const done: PageNews[] = []
        for (const [place, command] of commands.entries()) {
          const news = await carryOut(db, documentId, call.caller.id, command)
          if (!news) throw new Refused(place)
          if (news !== 'known') done.push(news)
        }
        // Only now: two pages that are exchanged have the same place for a moment.
        const events: NewEvent[] = []
        for (const news of done) events.push(await toEvent(db, documentId, news))
        return { result: undefined, events }
      })
    } catch (failure) {
      if (!(failure instanceof Refused)) throw failure
      return { pages: commands.map((_, place) => ({ success: place !== failure.place })) }
    }
    return { pages: commands.map(() => ({ success: true })) }
  }),
}
