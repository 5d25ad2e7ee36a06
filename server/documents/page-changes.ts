/*
 * Adds, updates and deletes pages of a document, all commands of a request in one transaction or
 * none. The route runs carryOut for each command in order, and a refused one throws Refused, which
 * ends the transaction and becomes the answer. When all are through, toEvents looks for pages that
 * ended up at the same place, moves them apart and tells the listeners. Places are fractional
 * numbers, so a page usually fits between two others without moving them.
 */
import { sql } from 'kysely'
import { hasFields, isListOf, isNumber, isOneOf } from '@/core/values/checks'
import type { Queries } from '../database/database'
import { toJson } from '../database/json'
import { endFileUses } from '../files/file-rights'
import { forDocument, MAX_PAGES_BODY, type Routes, readBody } from '../http/call'
import { isId, maybe } from '../http/field-checks'
import { changeDocument } from './changes'
import type { NewEvent } from './events'
import { claimPageFiles, insertPages, isPageRecord, type PageRecord, pageItem, readPages } from './page-records'

interface PageCommand {
  readonly PageId: string
  readonly CommandType: 'AddPage' | 'UpdatePage' | 'DeletePage'
  readonly Page?: PageRecord
  /**
   * Must equal the stored revision for an update or a deletion; one that is missing is refused as
   * well. Adding ignores it.
   */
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
  /**
   * `place` is the index of the command in the request, by which the answer marks it.
   */
  constructor(
    readonly place: number,
    readonly errorCode?: 'LastPage',
  ) {
    super()
  }
}

async function deletePage(db: Queries, documentId: string, pageId: string): Promise<void> {
  await db.deleteFrom('pages').where('document_id', '=', documentId).where('id', '=', pageId).execute()
  // Ends the uses of the page itself and of the markups on it. The slash at the end keeps page
  // 'p1' from also matching those of 'p10'.
  await endFileUses(db)
    .where('document_id', '=', documentId)
    .where(sql<boolean>`(item = ${pageItem(pageId)} or starts_with(item, ${`markup/${pageId}/`}))`)
    .execute()
}

/** How far apart pages lie that have room */
const PAGE_STEP = 1024

/**
 * The place stands both in the column and in the record; one statement changes both, so that they
 * cannot differ. The revision stays as it is.
 */
const movePages = (db: Queries, documentId: string, pages: readonly PageRecord[]) =>
  sql`update pages set position = index, record = record || jsonb_build_object('index', index)
    from jsonb_to_recordset(${toJson(pages.map(({ id, index }) => ({ page: id, index })))}::jsonb)
      as moved (page text, index double precision)
    where document_id = ${documentId} and id = page`.execute(db)

/**
 * Several people may put a page at the same place at the same moment. The last of them goes right behind: else open windows
 * would show another order than those that come later. Gives the page as it lies now, and all that had to make room.
 */
async function withOwnPlace(db: Queries, documentId: string, page: PageRecord): Promise<readonly PageRecord[]> {
  // The first two different places at or behind the wanted one. Without `distinct`, two pages at
  // the same place would fill both, and `next` would not be the one behind.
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
  // Nobody else lies exactly there, so the page keeps its place.
  if (nearest?.position !== page.index) return [page]
  // The middle in front of it, where there is none any more
  const previous = await db
    .selectFrom('pages')
    .select((row) => row.fn.max('position').as('position'))
    .where('document_id', '=', documentId)
    .where('position', '<', page.index)
    .executeTakeFirst()
  // Halving gives the same number again: no room is left in front. The page then goes before those
  // at its place, and all are numbered anew.
  if (typeof previous?.position === 'number' && (previous.position + page.index) / 2 === page.index)
    return moveApart(db, documentId, page, ({ index }) => index < page.index)
  // If 1024 is taken and the next page lies at 2048, this one goes to 1536; with none behind, to
  // 2048.
  const index = next ? (page.index + next.position) / 2 : page.index + PAGE_STEP
  // No number is left behind either, so the page goes after those at its place, again with new
  // numbers for all.
  if (index === page.index || index === next?.position)
    return moveApart(db, documentId, page, (other) => other.index <= page.index)
  const placed = { ...page, index }
  await movePages(db, documentId, [placed])
  return [placed]
}

/** Some fifty pages find room in the middle between the same two; then all lie apart again. */
async function moveApart(
  db: Queries,
  documentId: string,
  added: PageRecord,
  isBefore: (page: PageRecord) => boolean,
): Promise<readonly PageRecord[]> {
  // The page is already stored, so it is taken out first and put back where it belongs.
  const others = (await readPages(db, documentId)).filter(({ id }) => id !== added.id)
  // How many lie before it is also its index, which holds only while readPages gives the pages in
  // order.
  const place = others.filter(isBefore).length
  const pages = others.toSpliced(place, 0, { ...added, revision: added.revision ?? 1 })
  // Gives 0, 1024, 2048 and so on, whatever the places were before.
  const moved = pages.map((page, number) => ({ ...page, index: number * PAGE_STEP }))
  await movePages(db, documentId, moved)
  return moved
}

/** What became of a page */
interface PageNews {
  readonly actionPerformed: 'PageAdded' | 'PageUpdated' | 'PageRemoved'
  readonly pageId?: string
  readonly page?: PageRecord
  /**
   * The page is new or lies elsewhere than before, so toEvents must look whether its place is
   * taken.
   */
  readonly isPlaced?: boolean
}

/**
 * Gives null for a refusal and 'known' for what is already done: that counts as success, but
 * nobody is told.
 */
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
    // Someone changed the page since the sender saw it, so it is not deleted unseen.
    if (stored.revision !== seen) return null
    await deletePage(db, documentId, pageId)
    return { actionPerformed: 'PageRemoved', pageId }
  }
  if (!page || page.id !== pageId) return null
  if (type === 'AddPage') {
    // A page that was sent again leaves the stored one untouched, even if its content differs.
    if (stored) return 'known'
    await insertPages(db, documentId, userId, [page])
    return { actionPerformed: 'PageAdded', page: { ...page, pageId, revision: 1 }, isPlaced: true }
  }
  if (!stored || stored.revision !== seen) return null
  // Only another file touches the uses: the old ones end before the new one is claimed.
  if (page.resourceId !== stored.resource_id) {
    await endFileUses(db).where('document_id', '=', documentId).where('item', '=', pageItem(pageId)).execute()
    await claimPageFiles(db, documentId, userId, [page])
  }
  // Counted here and kept in its own column; the record is written without it.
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

/** Only once all is carried out: two pages that are exchanged have the same place for a moment. */
async function toEvents(db: Queries, documentId: string, done: readonly PageNews[]): Promise<NewEvent[]> {
  const moved = new Map<string, PageRecord>()
  const told: PageNews[] = []
  for (const news of done) {
    // An earlier round may have moved this page already; its place from the command would then be
    // out of date.
    const page = (news.page && moved.get(news.page.id)) ?? news.page
    if (page && news.isPlaced) for (const other of await withOwnPlace(db, documentId, page)) moved.set(other.id, other)
    told.push(news)
  }
  // Pages that had to make room without being named in a command still need news of their own, or
  // open windows would keep their old places.
  const own = new Set(done.map(({ page }) => page?.id))
  const others = [...moved.values()].filter(({ id }) => !own.has(id))
  for (const page of others) told.push({ actionPerformed: 'PageUpdated', page })
  // Built last, so that each page is told with its final place, even if a later one pushed it on.
  // `isPlaced` is for use in here only and is not sent.
  return told.map(({ isPlaced: _isPlaced, page, ...news }) => ({
    target: 'ReceivePageData',
    audience: { to: 'listeners' },
    payload: { documentId, ...news, ...(page && { page: moved.get(page.id) ?? page }) },
  }))
}

/** A document without pages opens nowhere. Two people may each delete one of the last two. */
async function requirePages(db: Queries, documentId: string, commands: readonly PageCommand[]): Promise<void> {
  const page = await db.selectFrom('pages').select('id').where('document_id', '=', documentId).limit(1).execute()
  // The last deletion is blamed, as the one that took the last page. There is one, since this is
  // asked only after a page was removed.
  if (page.length === 0)
    throw new Refused(
      commands.findLastIndex(({ CommandType }) => CommandType === 'DeletePage'),
      'LastPage',
    )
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
        // One after another, because a command may build on an earlier one, such as updating a
        // page that was just added.
        for (const [place, command] of commands.entries()) {
          const news = await carryOut(db, documentId, call.caller.id, command)
          // Thrown inside the transaction, so that the commands before it are undone too.
          if (!news) throw new Refused(place)
          if (news !== 'known') done.push(news)
        }
        if (done.some(({ actionPerformed }) => actionPerformed === 'PageRemoved'))
          await requirePages(db, documentId, commands)
        return { result: undefined, events: await toEvents(db, documentId, done) }
      })
    } catch (failure) {
      // Only refusals become an answer; any other failure goes on to the caller.
      if (!(failure instanceof Refused)) throw failure
      const { place: refused, errorCode } = failure
      return {
        pages: commands.map((_, place) => (place === refused ? { success: false, errorCode } : { success: true })),
      }
    }
    return { pages: commands.map(() => ({ success: true })) }
  }),
}
