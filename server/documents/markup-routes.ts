/*
 * Answers what markups a document has and takes the commands that change them. A client can
 * compare the hash of a page, list ids with revisions, and then fetch markups by id or read
 * through many pages in portions. All of these reads are narrowed to what the caller may see. Both
 * posting routes end in `postBatches`, which checks the number of commands, stores the files sent
 * along and then passes the commands on.
 */
import { sql } from 'kysely'
import { type Check, hasFields, isListOf, isMapOf, isText } from '@/core/values/checks'
import { requireAccess, visibleTo } from '../access/access'
import { storeResource } from '../files/resource-routes'
import { type DocumentCall, forDocument, MAX_PAGES_BODY, type Routes, readBody } from '../http/call'
import { ApiFailure, invalid } from '../http/failures'
import { isId, maybe } from '../http/field-checks'
import { answerInParts, answerList, writeEntries } from '../http/long-answers'
import { readPortion, readPortions } from './markup-portions'
import { type Batch, isBatch, toStored } from './markup-records'
import { type MarkupRow, toMarkup } from './markup-rows'

/**
 * This is 104,857,600. Files travel inside the body as base64, four characters for three bytes, so
 * they take up about a third more of it than their own size.
 */
const MAX_POST = 100 * 2 ** 20
const MOST_ON_PAGE = 50
const MOST_IN_ALL = 300

/** Over what the caller can see: a private markup of somebody else doesn't change it. */
const PAGE_HASH = sql<string>`md5(coalesce(string_agg(id || ':' || revision, ',' order by id), ''))`

/**
 * The hash is computed over these same rows in both routes that give or compare it. A condition
 * added to one of them alone would make the hashes differ although nothing changed.
 */
const markupsOfPage = ({ db, params: { documentId = '', pageId = '' }, caller }: DocumentCall) =>
  db
    .selectFrom('markups')
    .where('document_id', '=', documentId)
    .where('page_id', '=', pageId)
    .where(visibleTo(caller.id))

/** The id has kept its bytes. Whether its new sender may show them is asked for each markup. */
function ignoreKnownFile(failure: unknown): void {
  // Only a conflict is swallowed. Any other failure goes on and ends the request before a command
  // is written.
  if (!(failure instanceof ApiFailure) || failure.status !== 409) throw failure
}

/**
 * The order matters: limits first, so that a refused request stores no file, then the files, then
 * the commands whose markups refer to them.
 */
async function postBatches(call: DocumentCall, batches: Readonly<Record<string, Batch>>, most: number) {
  const entries = Object.entries(batches)
  // The limit holds for the sum over pages: with at most 300, one page with 200 commands and
  // another with 150 make 350 and are refused together.
  const count = entries.reduce((sum, [, { commands }]) => sum + commands.length, 0)
  if (count === 0) throw invalid('No command came.')
  if (count > most) throw invalid(`At most ${most} commands go together.`)
  for (const [, { resources }] of entries)
    for (const { id, data } of resources ?? [])
      await storeResource(call, id, (files) => files.putBytes(Buffer.from(data, 'base64'), call.caller.id)).catch(
        ignoreKnownFile,
      )
  const pages = entries.map(([pageId, { commands }]) => ({ pageId, commands }))
  const results = await call.writeMarkups(call.access.documentId, call.caller.id, pages)
  // Results are matched to pages by position, so `pages` has to keep the order of `entries`. A
  // page without a result gets an empty list.
  return Object.fromEntries(entries.map(([pageId], place) => [pageId, results[place] ?? []]))
}

/**
 * `toStored` has the page inside the annotation only; here it is repeated at the top, since one
 * answer may mix markups of several pages.
 */
const writeMarkup = (row: MarkupRow) => JSON.stringify({ ...toStored(toMarkup(row)), pageId: row.page_id })

/** Whoever holds back the end of a question may have been removed meanwhile. */
async function readQuestion<T>(call: DocumentCall, check: Check, limit?: number): Promise<T> {
  const question = await readBody<T>(call, check, limit)
  const { documentId, userId, wanted } = call.access
  await requireAccess(call.db, documentId, userId, wanted)
  return question
}

const isBulkQuestion: Check = hasFields({
  pageIds: maybe(isListOf(isId)),
  resumeOnPageId: maybe(isText),
  continuationToken: maybe(isText),
})

export const markupRoutes: Routes = {
  'GET /api/v1/documents/:documentId/data/:pageId/annotations': forDocument('Reader', async (call) => {
    // In one look: beside an older hash, a markup that comes now and is deleted later would pass for never changed.
    const annotations = sql`coalesce(json_agg(json_build_object('id', id, 'revision', revision) order by id), '[]')`
    // An aggregate without grouping gives one row even if no markup matches, so an empty page
    // still answers with a hash and an empty list.
    return markupsOfPage(call)
      .select([PAGE_HASH.as('hash'), annotations.as('annotations')])
      .executeTakeFirst()
  }),
  'GET /api/v1/documents/:documentId/data/:pageId/annotations/:clientHash': forDocument('Reader', async (call) => {
    // Markups a and b at revisions 1 and 3 are hashed as `a:1,b:3`. A new revision, a new markup
    // or a removed one changes that text, and so the hash.
    const page = await markupsOfPage(call).select(PAGE_HASH.as('hash')).executeTakeFirst()
    return { isUpToDate: page?.hash === call.params.clientHash }
  }),
  'POST /api/v1/documents/:documentId/data/:pageId/annotations/fetch-batch': forDocument('Reader', async (call) => {
    const { batchIds } = await readQuestion<{ batchIds: string[] }>(call, hasFields({ batchIds: isListOf(isId) }))
    if (batchIds.length > 512) throw invalid('At most 512 markups come together.')
    if (batchIds.length === 0) return { annotations: [] }
    const { documentId, userId } = call.access
    // Ids that are unknown or hidden from the caller are simply missing from the answer, as
    // `readPortion` adds the condition on visibility.
    const which = sql`page_id = ${call.params.pageId ?? ''} and id = any(${batchIds})`
    const portions = readPortions(call.db, { documentId, userId, which })
    return answerList(call, '{"annotations":[', portions, ']}', writeMarkup)
  }),
  'POST /api/v1/documents/:documentId/data/annotations/fetch-batch': forDocument('Reader', async (call) => {
    const { pageIds, resumeOnPageId, continuationToken } = await readQuestion<{
      pageIds: string[] | null
      resumeOnPageId: string | null
      continuationToken: string | null
    }>(call, isBulkQuestion, MAX_PAGES_BODY)
    // An empty list asks for no page, while a missing or null one asks for the whole document, so
    // the two must be kept apart.
    if (pageIds?.length === 0) return { annotations: [] }
    const { documentId, userId } = call.access
    const which = pageIds ? sql`page_id = any(${pageIds})` : sql`true`
    // The last markup of the portion before. Reading goes on strictly behind it by page, then id:
    // after m7 on page p1 comes m8 on p1, or else the first markup of the next page.
    const after = { page_id: resumeOnPageId ?? '', id: continuationToken ?? '' }
    const write = async function* () {
      // The rows are read before the first piece is yielded, so a failing query shows before any
      // of the answer is written.
      const { rows, next } = await readPortion(call.db, { documentId, userId, which, after })
      yield '{"annotations":['
      yield* writeEntries(rows.map((row) => [writeMarkup(row)]))
      yield ']'
      // These two are present only while more is left; an answer without them is the last one.
      if (next) yield `,"resumeOnPageId":"${next.page_id}","continuationToken":"${next.id}"`
      yield '}'
    }
    return answerInParts(call, write())
  }),
  'POST /api/v1/documents/:documentId/data/:pageId/annotations': forDocument('Collaborator', async (call) => {
    const { pageId = '' } = call.params
    // One page is wrapped as a map with a single entry to share the path of the bulk route, and
    // its list is taken out again below.
    const results = await postBatches(call, { [pageId]: await readBody<Batch>(call, isBatch, MAX_POST) }, MOST_ON_PAGE)
    return results[pageId]
  }),
  'POST /api/v2/documents/:documentId/data/bulk-annotations': forDocument('Collaborator', async (call) =>
    postBatches(call, await readBody(call, isMapOf(isBatch), MAX_POST), MOST_IN_ALL),
  ),
}
