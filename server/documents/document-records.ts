/*
 * Builds what clients are told of documents, either a viewer's list in portions or a single
 * document. `readRows` finds them through the viewer's own membership, so a document without one
 * doesn't turn up. `toRecords` then reads people and share links for all rows at once and joins
 * them in memory. How much a viewer learns of the others depends on their role, on whether they
 * are anonymous, and on how they came to the document.
 */
import { type Selectable, sql } from 'kysely'
import { groupedBy } from '@/core/values/lists'
import { isAtLeast } from '../access/access'
import { linkAddress } from '../access/link-tokens'
import type { Queries } from '../database/database'
import type { Role, Tables } from '../database/tables'
import type { Services } from '../http/call'
import { turnedTo } from './page-records'

/** The form of page records; clients that know a later one refuse, and those that know an earlier one ask for it. */
const PAGES_VERSION = 3
const RECENT_PEOPLE = 5

type UsersRow = Selectable<Tables['document_users']>

interface Row extends Selectable<Tables['documents']>, Pick<UsersRow, 'role' | 'tags' | 'accessed'> {
  /**
   * Renamed in the query, because `documents` has a `modified` of its own.
   */
  own_modified: UsersRow['modified']
  /** Anybody can have come by a link, and have made up an address. */
  is_unknown: boolean
  page_count: number
  user_count: number
  /**
   * This and the next two describe the first page. They are null for a document without pages,
   * which the left join keeps in the result.
   */
  first_file: string | null
  first_page: number | null
  first_rotation: number | null
}

type PersonRow = Pick<UsersRow, 'document_id' | 'user_id' | 'role' | 'accessed'> &
  Pick<Selectable<Tables['users']>, 'given_name' | 'family_name' | 'email' | 'avatar'>

/**
 * People see their own e-mail address and last access. Of others they see the address only with
 * `isTold`, and the time of access not at all.
 */
const toPerson = (row: PersonRow, isOwn: boolean, isTold: boolean) => ({
  id: row.user_id,
  role: row.role,
  firstName: row.given_name,
  lastName: row.family_name,
  fullName: `${row.given_name} ${row.family_name}`.trim(),
  ...(row.avatar && { avatar: row.avatar }),
  ...(isOwn && row.accessed && { lastAccessedUtc: row.accessed.toISOString() }),
  ...(row.email && (isOwn || isTold) && { email: row.email }),
})

interface Viewer {
  readonly id: string
  readonly isAnonymous: boolean
}

/**
 * Ranks the people of each document by last access and keeps the first `most`. Those who have
 * never opened it come last, and the id decides between equals, so the order is stable. With
 * `most` at 5, a document with 12 people gives the 5 who opened it last.
 */
async function readPeople(db: Queries, ids: readonly string[], most: number): Promise<Map<string, PersonRow[]>> {
  const { rows } = await sql<PersonRow>`
    select document_id, user_id, role, accessed, given_name, family_name, email, avatar from (
      select document_users.*, row_number() over (partition by document_id order by accessed desc nulls last, user_id) as place
      from document_users where document_id = any(${ids})
    ) as people join users on users.id = user_id where place <= ${most} order by document_id, place`.execute(db)
  return groupedBy(rows, ({ document_id }) => document_id)
}

async function readLinks({ db, settings }: Services, ids: readonly string[]) {
  if (ids.length === 0) return new Map<string, { role: Role; link: string }[]>()
  const links = await db
    .selectFrom('links')
    .select(['document_id', 'role', 'seed'])
    .where('document_id', 'in', ids)
    .execute()
  const addresses = links.map((row) => ({ id: row.document_id, role: row.role, link: linkAddress(settings, row.seed) }))
  return groupedBy(addresses, ({ id }) => id)
}

type Which =
  | { readonly id: string }
  /** In the order of their ids, behind the one given */
  | { readonly list: 'shown' | 'deleted'; readonly after: string; readonly most: number }

async function readRows(db: Queries, userId: string, which: Which): Promise<Row[]> {
  // A single document is found even while it lies in the trash. The deleted list holds only what
  // the viewer owns, so other members find a deleted document in neither list.
  const condition =
    'id' in which
      ? sql`documents.id = ${which.id}`
      : which.list === 'shown'
        ? sql`documents.deleted is null and documents.id > ${which.after}`
        : sql`documents.deleted is not null and documents.owner_id = ${userId} and documents.id > ${which.after}`
  const { rows } = await sql<Row>`
    select documents.*, document_users.role, document_users.tags, document_users.accessed,
      document_users.modified as own_modified,
      document_users.by_link and not (select email_confirmed from users where id = user_id) as is_unknown,
      (select count(*) from pages where pages.document_id = documents.id) as page_count,
      (select count(*) from document_users as others where others.document_id = documents.id) as user_count,
      first.resource_id as first_file, (first.record->>'resourcePageNo')::int as first_page,
      first.rotation as first_rotation
    from document_users join documents on documents.id = document_users.document_id
    left join lateral (
      select resource_id, record, ${turnedTo} as rotation from pages where pages.document_id = documents.id order by position, id limit 1
    ) as first on true
    where document_users.user_id = ${userId} and ${condition}
    order by documents.id limit ${'id' in which ? 1 : which.most}`.execute(db)
  return rows
}

async function toRecords(services: Services, viewer: Viewer, rows: readonly Row[], mostPeople: number) {
  const ids = rows.map(({ id }) => id)
  // Links let others in, so they are read only for documents where the viewer is at least an
  // Admin, and not at all for anonymous viewers.
  const shareable = rows.filter(({ role }) => isAtLeast(role, 'Admin') && !viewer.isAnonymous).map(({ id }) => id)
  const [people, links] = await Promise.all([readPeople(services.db, ids, mostPeople), readLinks(services, shareable)])
  return rows.map((row) => {
    // Without this, the viewer gets no e-mail addresses of others and no account name of the
    // drive.
    const isTold = !viewer.isAnonymous && !row.is_unknown
    const users = (people.get(row.id) ?? []).map((person) => toPerson(person, person.user_id === viewer.id, isTold))
    const owner = users.find(({ id }) => id === row.owner_id)
    // Fields that are undefined vanish from the JSON, while those with `?? null` stay: a document
    // that was never opened has no `lastAccessedUtc`, but one outside the trash has a `deletedUtc`
    // of null.
    return {
      id: row.id,
      title: row.title,
      apv: PAGES_VERSION,
      version: row.version,
      ownerId: row.owner_id,
      ownerFirstName: owner?.firstName,
      ownerLastName: owner?.lastName,
      role: row.role,
      users,
      userCount: row.user_count,
      recentUserActivityFrom: users.slice(0, RECENT_PEOPLE),
      shareLinks: Object.fromEntries((links.get(row.id) ?? []).map(({ role, link }) => [role, link])),
      tags: row.tags,
      fileSize: row.file_size,
      pageCount: row.page_count,
      ...(row.first_file && {
        thumbnail: services.addresses.make({
          by: viewer.id,
          fileId: row.first_file,
          page: row.first_page ?? 1,
          rotation: row.first_rotation ?? undefined,
        }),
      }),
      uploadDate: row.created.toISOString(),
      lastModifiedUtc: row.modified.toISOString(),
      lastAccessedUtc: row.accessed?.toISOString(),
      userLastModifiedUtc: row.own_modified?.toISOString() ?? null,
      deletedUtc: row.deleted?.toISOString() ?? null,
      // It names the owner's account in the drive.
      source: row.source && !isTold ? { ...row.source, sourceUserEmail: undefined } : row.source,
    }
  })
}

/** One page of a list, and where the next one begins */
export async function listDocuments(services: Services, viewer: Viewer, list: 'shown' | 'deleted', after: string) {
  const most = 1000
  const rows = await readRows(services.db, viewer.id, { list, after, most })
  const documents = await toRecords(services, viewer, rows, RECENT_PEOPLE)
  // A list doesn't say who else is there: of many documents that is a lot.
  const shown = documents.map(({ users: _users, ...document }) => document)
  // The last id of a full portion is where the next one begins, which works because the rows are
  // ordered by id. Of 1500 documents the first call gives 1000 and a token, the second 500 and
  // none. Exactly 1000 give a token too, and then an empty list.
  return { documents: shown, ...(rows.length === most && { continuationToken: rows.at(-1)?.id }) }
}

export async function readDocument(services: Services, viewer: Viewer, id: string) {
  const rows = await readRows(services.db, viewer.id, { id })
  // In practice everybody. Beyond that number `users` would be cut off, while `userCount` still
  // counts them all.
  const [document] = await toRecords(services, viewer, rows, 100_000)
  return document
}
