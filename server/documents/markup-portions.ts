import { type RawBuilder, sql } from 'kysely'
import { visibleTo } from '../access/access'
import type { Queries } from '../database/database'
import { readRows, STREAMED_BYTES } from '../database/portions'
import type { MarkupRow } from './markup-rows'

/** Behind which one an answer goes on */
interface Place {
  readonly page_id: string
  readonly id: string
}

const MOST_MARKUPS = 2000

interface Question {
  readonly documentId: string
  readonly userId: string
  readonly which: RawBuilder<unknown>
  readonly after?: Place | undefined
  readonly mostBytes?: number
}

/** The next markups that somebody may see, in their order. `next` is where to go on. */
export async function readPortion(db: Queries, { documentId, userId, which, after, ...limits }: Question) {
  const rows = await readRows<MarkupRow>(db, {
    columns: sql`measured.*`,
    rows: sql`markups where document_id = ${documentId} and ${visibleTo(userId)} and ${which}
      and (page_id, id) > (${after?.page_id ?? ''}, ${after?.id ?? ''})`,
    order: sql`page_id, id`,
    long: sql`record`,
    most: MOST_MARKUPS,
    ...limits,
  })
  const last = rows.at(-1)
  return { rows, next: last && !last.is_last ? last : undefined }
}

/** All of them, one portion after the other */
export async function* readPortions(db: Queries, question: Question): AsyncGenerator<readonly MarkupRow[]> {
  for (let after: Place | undefined; ; ) {
    const { rows, next } = await readPortion(db, { ...question, after, mostBytes: STREAMED_BYTES })
    yield rows
    if (!next) return
    after = next
  }
}
