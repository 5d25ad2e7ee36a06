import { sql } from 'kysely'
import { hasFields, isListOf, isNumber, isOneOf, isText } from '@/core/values/checks'
import { uniqueValues } from '@/core/values/lists'
import type { Queries } from '../database/database'
import { toJson } from '../database/json'
import { claimFiles } from '../files/file-rights'
import { invalid } from '../http/failures'
import { isBox, isId, isShortRecord, maybe } from '../http/field-checks'

export interface PageRecord {
  readonly id: string
  readonly index: number
  readonly resourceId: string
  readonly resourcePageNo: number
  readonly revision?: number
  readonly [further: string]: unknown
}

const isBackground = hasFields({ color: isText, rotation: isNumber, standardTemplate: maybe(isText) })

export const isPageRecord = isShortRecord(
  hasFields({
    id: isId,
    index: isNumber,
    resourceId: isId,
    resourcePageNo: (value) => Number.isInteger(value) && Number(value) > 0,
    cropBounds: isBox,
    rotation: isOneOf(0, 90, 180, 270),
    extendedCropBounds: maybe(isBox),
    background: maybe(isBackground),
    extendedBackground: maybe(isBackground),
    pointsPerUnit: maybe(isNumber),
  }),
)
export const isPageList = isListOf(isPageRecord)

export const pageItem = (pageId: string) => `page/${pageId}`

/**
 * Nobody could open a page whose file never came. Whoever thought that it had arrived, as after a sign-in page's answer,
 * learns which to send again.
 */
export async function claimPageFiles(
  db: Queries,
  documentId: string,
  userId: string,
  pages: readonly PageRecord[],
): Promise<void> {
  const ids = uniqueValues(pages.map(({ resourceId }) => resourceId))
  const files = await db.selectFrom('files').select('id').where('id', '=', sql<string>`any(${ids})`).execute()
  const known = new Set(files.map(({ id }) => id))
  const resourceIds = ids.filter((id) => !known.has(id))
  if (resourceIds.length > 0)
    throw invalid('The file of a page is missing.', { errorCode: 'FileMissing', customState: { resourceIds } })
  await claimFiles(
    db,
    userId,
    pages.map(({ id, resourceId }) => ({ documentId, item: pageItem(id), files: [resourceId] })),
  )
}

export async function insertPages(
  db: Queries,
  documentId: string,
  userId: string,
  pages: readonly PageRecord[],
): Promise<void> {
  await claimPageFiles(db, documentId, userId, pages)
  for (let from = 0; from < pages.length; from += 5000) {
    const rows = pages.slice(from, from + 5000).map((page) => ({
      document_id: documentId,
      id: page.id,
      position: page.index,
      resource_id: page.resourceId,
      record: toJson({ ...page, pageId: page.id, revision: undefined }),
    }))
    await db.insertInto('pages').values(rows).execute()
  }
}

export async function readPages(db: Queries, documentId: string) {
  const rows = await db
    .selectFrom('pages')
    .select(['record', 'revision'])
    .where('document_id', '=', documentId)
    .orderBy('position')
    .orderBy('id')
    .execute()
  return rows.map(({ record, revision }) => ({ ...(record as unknown as PageRecord), revision }))
}

/** How a page is turned for its picture; null where it was never turned, and lies there as in its file */
export const turnedTo = sql<number | null>`case when revision > 1 or record->>'rotation' <> '0'
  then (record->>'rotation')::integer end`

/** So many come as one text: as records of their own, thousands would take their time. */
const PORTION = 1000

interface PagePortion {
  /** Their records as JSON, parted by commas */
  readonly records: string
  readonly files: readonly string[]
  /** Of the pages in those */
  readonly numbers: readonly number[]
  readonly rotations: readonly (number | null)[]
}

/** The same as JSON, for an answer */
export async function readWrittenPages(db: Queries, documentId: string): Promise<readonly PagePortion[]> {
  const { rows } = await sql<PagePortion>`
    select string_agg((record || jsonb_build_object('revision', revision))::text, ',' order by place) as records,
      array_agg(resource_id order by place) as files,
      array_agg((record->>'resourcePageNo')::integer order by place) as numbers,
      array_agg(${turnedTo} order by place) as rotations
    from (
      select *, row_number() over (order by position, id) - 1 as place from pages where document_id = ${documentId}
    ) as placed
    group by place / ${sql.lit(PORTION)} order by place / ${sql.lit(PORTION)}`.execute(db)
  return rows
}
