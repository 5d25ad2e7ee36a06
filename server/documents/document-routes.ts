/*
 * Answers the calls about documents themselves: lists, creation, reading with all pages, changes
 * of title and source, the trash, tags and file addresses. Changes to one existing document go
 * through `changeContents`, or through `changeDocument` if its version has to rise; creating one
 * and emptying the trash run in `changeAlone` under the caller's account. Answers with something
 * of all pages are written in parts by `writePages`. An owner's deletion first leads to the trash
 * and from there to `deleteForGood`, but a document with a source skips the trash.
 */
import { sql } from 'kysely'
import { type Check, hasFields, isListOf } from '@/core/values/checks'
import { uniqueValues } from '@/core/values/lists'
import { changeMembership, endMembership } from '../access/membership'
import { changeAlone } from '../database/change-alone'
import type { Queries } from '../database/database'
import { cleanText, toJson } from '../database/json'
import { changeSync, isSource, isSyncChange, type SyncChange } from '../drives/sync-settings'
import { findForeign } from '../files/file-rights'
import {
  type AccountCall,
  type DocumentCall,
  forAccounts,
  forDocument,
  forNamed,
  MAX_PAGES_BODY,
  type Routes,
  readBody,
} from '../http/call'
import { ApiFailure, forbidden, invalid, notFound } from '../http/failures'
import { isDocumentId, isId, isShortText, isTitle, maybe } from '../http/field-checks'
import { forgetBody, holdBody } from '../http/large-bodies'
import { answerInParts, answerInTurn, writeEntries } from '../http/long-answers'
import { isDuplicate } from '../identity/accounts'
import { changeContents, changeDocument, documentEvent, lockDocuments, ownEvent } from './changes'
import { deleteForGood } from './delete-for-good'
import { listDocuments, readDocument } from './document-records'
import { recordDocumentEvents } from './events'
import { insertPages, isPageList, type PageRecord, readWrittenPages } from './page-records'

interface NewDocument {
  readonly id: string
  readonly name: string
  readonly resourceId: string
  readonly pages: readonly PageRecord[]
  readonly source?: object | null
}

const isNewDocument = hasFields({
  id: isDocumentId,
  name: isTitle,
  resourceId: isId,
  pages: isPageList,
  source: maybe(isSource),
})

async function createDocument({ db, caller }: AccountCall, document: NewDocument): Promise<{ documentId: string }> {
  const { id, name, resourceId, pages, source } = document
  if (pages.length === 0) throw invalid('A document has at least one page.')
  // The ids a, b, a make a set of 2 for 3 pages, and are refused.
  if (new Set(pages.map((page) => page.id)).size < pages.length) throw invalid('Two pages have the same id.')
  try {
    await changeAlone(db, `@${caller.id}`, async (transaction) => {
      // Each file counts once towards the size, however many pages come from it. The document's
      // own file counts even if no page names it.
      const files = uniqueValues([resourceId, ...pages.map((page) => page.resourceId)])
      // Its size would be told.
      if ((await findForeign(transaction, caller.id, [resourceId])).size > 0) throw forbidden()
      // The sum arrives as text, or as null if none of the files is there; the size is then stored
      // as 0.
      const { size } = await transaction
        .selectFrom('files')
        .select((row) => row.fn.sum<string>('size').as('size'))
        .where('id', 'in', files)
        .executeTakeFirstOrThrow()
      await transaction
        .insertInto('documents')
        .values({
          id,
          title: cleanText(name),
          owner_id: caller.id,
          file_size: Number(size ?? 0),
          source: source ? toJson(source) : null,
        })
        .execute()
      // Lists and reading start from this row: without it, not even the owner would find the
      // document.
      const owner = { document_id: id, user_id: caller.id, role: 'Owner', accessed: new Date() } as const
      await transaction.insertInto('document_users').values(owner).execute()
      await insertPages(transaction, id, caller.id, pages)
      await recordDocumentEvents(transaction, id, [ownEvent(id, caller.id, 'DocumentListReady')])
    })
  } catch (failure) {
    // A second call with the same id gets the first one's answer if the document belongs to the
    // caller; what it contains isn't compared. If it belongs to somebody else, or no such document
    // is found, the call ends with 409.
    if (!isDuplicate(failure)) throw failure
    const known = await db.selectFrom('documents').select('owner_id').where('id', '=', id).executeTakeFirst()
    // An answer that got lost is given once more.
    if (known?.owner_id !== caller.id) throw new ApiFailure(409)
  }
  return { documentId: id }
}

interface DocumentChange extends SyncChange {
  readonly title?: string
  readonly unlinkExternalStorage?: boolean
}
const isDocumentChange: Check = (value) => hasFields({ title: maybe(isTitle) })(value) && isSyncChange(value)

const LARGE = 2 ** 20

type Pages = Awaited<ReturnType<typeof readWrittenPages>>

/** Writes something of all pages, while there is room for them in the memory. */
async function* writePages(
  { db, access }: DocumentCall,
  write: (pages: Pages) => AsyncGenerator<string>,
): AsyncGenerator<string> {
  // As this is a generator, the pages are read only when the first part is asked for.
  const pages = await readWrittenPages(db, access.documentId)
  const size = pages.reduce((sum, { records }) => sum + records.length, 0)
  // Answers above `LARGE` need room. If there is none, this fails before any part has been given
  // out, and the client is told to come back in ten seconds.
  if (size > LARGE && !holdBody(pages, access.userId, size)) throw new ApiFailure(429, {}, { retryAfter: 10 })
  try {
    yield* write(pages)
  } finally {
    // Also runs when `write` fails or the generator is closed halfway; otherwise the room would
    // stay taken.
    forgetBody(pages)
  }
}

function* pictureAddresses({ addresses, caller }: DocumentCall, pages: Pages) {
  for (const { files, numbers, rotations } of pages)
    yield files.map((fileId, place) => {
      // The three lists run in parallel: the same place in each belongs to the same page. Without
      // a number it is page 1 of the file.
      const [page, rotation] = [numbers[place] ?? 1, rotations[place] ?? undefined]
      return JSON.stringify(addresses.make({ by: caller.id, fileId, page, rotation }))
    })
}

const MOST_TAGS = 200
const isTagList = isListOf(isShortText(50))

/** Only what still lies there: another device may have restored it since it was shown. */
async function deleteFromTrash(db: Queries, userId: string, ids: readonly string[]): Promise<readonly string[]> {
  // Locked before it is looked at. A restore takes the same lock: either it has ended, and the
  // document is no longer found in the trash, or it waits until this transaction is through.
  await lockDocuments(db, ids)
  const there = new Set(await findTrash(db, userId))
  // Ids that aren't in this user's own trash are passed over without a failure, so the result can
  // be shorter than what was asked for.
  const found = ids.filter((id) => there.has(id))
  await deleteForGood(db, found)
  return found
}

/** Others wait while documents go. */
const DELETED_TOGETHER = 50

/** Deletes those that were shown, and none that other devices have put there since. Older clients name none: then all go. */
async function emptyTrash(call: AccountCall): Promise<{ documentIds: readonly string[] }> {
  const { db, caller } = call
  const isNamed = hasFields({ documentIds: isListOf(isDocumentId) })
  const { headers } = call.request
  // A body sent in chunks has no Content-Length, so either header counts. If both are missing,
  // `Number(null)` gives 0 and there is no body.
  const hasBody = headers.has('Transfer-Encoding') || Number(headers.get('Content-Length')) > 0
  const { documentIds } = hasBody
    ? await readBody<{ documentIds: readonly string[] }>(call, isNamed, MAX_PAGES_BODY)
    : { documentIds: await findTrash(db, caller.id) }
  const deleted: string[] = []
  // Each portion is a transaction of its own: 120 ids go as 50, 50 and 20. If the last one fails,
  // the first 100 stay deleted.
  for (let from = 0; from < documentIds.length; from += DELETED_TOGETHER) {
    const ids = documentIds.slice(from, from + DELETED_TOGETHER)
    deleted.push(
      ...(await changeAlone(db, `@${caller.id}`, (transaction) => deleteFromTrash(transaction, caller.id, ids))),
    )
  }
  return { documentIds: deleted }
}

async function findTrash(db: Queries, userId: string): Promise<readonly string[]> {
  const rows = await db
    .selectFrom('documents')
    .select('id')
    .where('owner_id', '=', userId)
    .where('deleted', 'is not', null)
    .execute()
  return rows.map(({ id }) => id)
}

export const documentRoutes: Routes = {
  'GET /api/v1/documents': forAccounts((call) =>
    answerInTurn(call, () => listDocuments(call, call.caller, 'shown', call.query.get('continuationToken') ?? '')),
  ),
  'GET /api/v1/documents/deleted': forNamed((call) =>
    answerInTurn(call, () => listDocuments(call, call.caller, 'deleted', call.query.get('continuationToken') ?? '')),
  ),
  'POST /api/v2/documents': forNamed(async (call) =>
    createDocument(call, await readBody(call, isNewDocument, MAX_PAGES_BODY)),
  ),

  'GET /api/v1/documents/:documentId': forDocument('Reader', async (call) => {
    async function* write() {
      // First: its version may be older than the pages, but never newer.
      const document = await readDocument(call, call.caller, call.access.documentId)
      // The document may have gone, or the membership ended, since access was checked.
      if (!document) throw notFound()
      yield* writePages(call, async function* (pages) {
        // Cuts off the closing brace, so that pages and thumbnails join the same object:
        // `{"id":"a"}` becomes `{"id":"a","pages":[`. The two braces at the end close the document
        // and the whole answer.
        yield `{"document":${JSON.stringify(document).slice(0, -1)},"pages":[`
        yield* writeEntries(pages.map(({ records }) => [records]))
        yield '],"thumbnails":['
        yield* writeEntries(pictureAddresses(call, pages))
        yield ']}}'
      })
    }
    return answerInParts(call, write())
  }),
  'HEAD /api/v1/documents/:documentId': forDocument('Reader', async ({ db, access }) => {
    // Lets a client compare versions without reading any pages.
    const { version } = await db
      .selectFrom('documents')
      .select('version')
      .where('id', '=', access.documentId)
      .executeTakeFirstOrThrow()
    return new Response(null, { headers: { 'x-document-version': String(version) } })
  }),
  'PATCH /api/v1/documents/:documentId': forDocument('Owner', async (call) => {
    const { documentId, userId } = call.access
    const { title, unlinkExternalStorage, ...sync } = await readBody<DocumentChange>(call, isDocumentChange)
    // Worked out before `changeDocument` begins, so the document isn't locked while this is waited
    // for.
    const source = Object.keys(sync).length > 0 ? toJson(await changeSync(call, sync)) : undefined
    await changeDocument(call.db, call.access, async (db) => {
      // `||` replaces only the top-level keys that are given: `{"a":1,"b":2}` with `{"b":3}`
      // becomes `{"a":1,"b":3}`. A source that is null stays null. Unlinking stands last, so it
      // wins over sync settings in the same call.
      const changed = {
        ...(title && { title: cleanText(title) }),
        ...(source && { source: sql<string>`source || ${source}::jsonb` }),
        ...(unlinkExternalStorage && { source: null }),
      }
      if (Object.keys(changed).length === 0) throw invalid('Nothing was to be changed.')
      await db.updateTable('documents').set(changed).where('id', '=', documentId).execute()
      return { result: undefined, events: [documentEvent(documentId, 'Changed', { actionUser: userId })] }
    })
  }),

  'DELETE /api/v1/documents/:documentId': forDocument('Reader', async ({ db, access }) => {
    const { documentId, userId, role } = access
    // For everybody but the owner, deleting means leaving: their membership ends and the document
    // stays for the others. That is why the route asks for no more than a Reader.
    if (role !== 'Owner')
      return changeDocument(db, access, async (transaction) => {
        await endMembership(transaction, { documentId, userId })
        // Two events, since the one who left no longer belongs to the people whom the second one
        // reaches.
        const events = [
          ownEvent(documentId, userId, 'Delete'),
          documentEvent(documentId, 'Changed', { actionUser: userId }),
        ]
        return { result: undefined, events }
      })
    await changeContents(db, access, async (transaction) => {
      // `coalesce` keeps the first date if the document is deleted again, so the 30 days until it
      // is swept up don't start anew.
      const { source } = await transaction
        .updateTable('documents')
        .set({ deleted: sql<Date>`coalesce(deleted, now())` })
        .where('id', '=', documentId)
        .returning('source')
        .executeTakeFirstOrThrow()
      // Without a source it stays in the trash and can be restored.
      if (!source) return { result: undefined, events: [documentEvent(documentId, 'Delete')] }
      // What lies in a drive is deleted there.
      await deleteForGood(transaction, [documentId])
      // `deleteForGood` has already recorded an event for every member.
      return { result: undefined, events: [] }
    })
  }),
  'POST /api/v1/documents/:documentId/restore': forDocument('Owner', ({ db, access }) =>
    changeContents(db, access, async (transaction) => {
      const { documentId } = access
      // Restoring what isn't in the trash changes nothing here, but is told all the same.
      await transaction.updateTable('documents').set({ deleted: null }).where('id', '=', documentId).execute()
      return { result: undefined, events: [documentEvent(documentId, 'Restored')] }
    }),
  ),
  'DELETE /api/v1/documents/:documentId/permanent': forDocument('Owner', ({ db, access }) =>
    changeContents(db, access, async (transaction) => {
      const deleted = await deleteFromTrash(transaction, access.userId, [access.documentId])
      // The document was never in the trash, or has been restored in the meantime.
      if (deleted.length === 0) throw new ApiFailure(409, { errorCode: 'NotInTrash' })
      return { result: undefined, events: [] }
    }),
  ),
  'POST /api/v1/documents/deleted/empty': forNamed(emptyTrash),

  // All records have the latest form already.
  'PATCH /api/v1/documents/:documentId/migrate': forDocument('Reader', ({ db, access }) =>
    changeContents(db, access, async () => ({
      result: undefined,
      events: [ownEvent(access.documentId, access.userId, 'DocumentMigrated')],
    })),
  ),
  'PUT /api/v1/documents/recent/:documentId': forDocument('Reader', async ({ db, access, query }) => {
    const { documentId, userId } = access
    // A missing or unreadable time counts as now, and one in the future is cut to now. At 10:05, a
    // told 10:00 stays 10:00, while 10:10 becomes 10:05.
    const told = Date.parse(query.get('dateAccessed') ?? '')
    const accessed = new Date(Math.min(Date.now(), Number.isFinite(told) ? told : Date.now()))
    await changeDocument(db, access, async (transaction) => {
      await changeMembership(transaction, { documentId, userId }, { accessed })
      return { result: undefined, events: [documentEvent(documentId, 'DocumentAccessed', { actionUser: userId })] }
    })
  }),
  'POST /api/v1/documents/:documentId/tags': forDocument('Reader', async (call) => {
    const { AddTags, RemoveTags } = await readBody<{ AddTags: string[]; RemoveTags: string[] }>(
      call,
      hasFields({ AddTags: isTagList, RemoveTags: isTagList }),
    )
    const { documentId, userId } = call.access
    // The user's other devices show them, too; to nobody else they mean anything.
    await changeContents(call.db, call.access, async (db) => {
      // The new list is made from the old one, so the row stays locked until it is written;
      // otherwise a change in between could get lost.
      const { tags } = await db
        .selectFrom('document_users')
        .select('tags')
        .where('document_id', '=', documentId)
        .where('user_id', '=', userId)
        .forUpdate()
        .executeTakeFirstOrThrow()
      // Removing comes before adding, so a tag in both lists stays, but moves back: from a, b,
      // removing a and adding a and c gives b, a, c. Blank tags are dropped.
      const kept = tags.filter((tag) => !RemoveTags.includes(tag))
      const next = uniqueValues([...kept, ...AddTags.map(cleanText).filter((tag) => tag.trim())])
      // Counts the result, not what was sent: with 200 tags, one can still be exchanged for
      // another.
      if (next.length > MOST_TAGS) throw invalid('A document has at most 200 tags.')
      await changeMembership(db, call.access, { tags: next })
      return { result: undefined, events: [ownEvent(documentId, userId, 'Changed', { tags: next })] }
    })
  }),

  'GET /api/v1/documents/:documentId/uri': forDocument('Reader', async ({ db, access, caller, addresses }) => {
    const { documentId } = access
    // A file with the document's own id goes first; otherwise it is the file of the first page.
    const own = await db.selectFrom('files').select('id').where('id', '=', documentId).executeTakeFirst()
    const pages = db.selectFrom('pages').select('resource_id as id').where('document_id', '=', documentId)
    const file = own ?? (await pages.orderBy('position').orderBy('id').limit(1).executeTakeFirst())
    if (!file) throw notFound()
    return { uri: addresses.make({ by: caller.id, fileId: file.id }) }
  }),
  'GET /api/v1/documents/:documentId/thumbnails': forDocument('Reader', async (call) => {
    // The addresses come in the order of the pages, under the same limit on memory as the full
    // document.
    const write = async function* (pages: Pages) {
      yield '{"uris":['
      yield* writeEntries(pictureAddresses(call, pages))
      yield ']}'
    }
    return answerInParts(call, writePages(call, write))
  }),
}
