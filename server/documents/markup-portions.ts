import { type RawBuilder, type Selectable, sql } from 'kysely'
import { visibleTo } from '../access/access'
import type { Queries } from '../database/database'
import type { Tables } from '../database/tables'

type MarkupRow = Selectable<Tables['markups']>

/** Behind which one an answer goes on */
interface Place {
  readonly page_id: string
  readonly id: string
}

const MOST_MARKUPS = 2000
/** Of an answer, or a part of one: markups may be long, and some hundred of the longest would fill the memory. */
const MOST_BYTES = 8 * 2 ** 20

interface Question {
  readonly documentId: string
  readonly userId: string
  readonly which: RawBuilder<unknown>
  readonly after?: Place | undefined
}

/**
 * The next markups that somebody may see, in their order. `next` is where to go on. How long one is takes time to find
 * out, so that only those are measured which aren't too many by the room that they take in the database.
 */
export async function readPortion(db: Queries, { documentId, userId, which, after }: Question) {
  const before = (size: RawBuilder<unknown>) =>
    sql`sum(${size}) over (order by page_id, id rows unbounded preceding) - ${size}`
  const { rows } = await sql<MarkupRow & { is_last: boolean }>`
    with near as (
      select *, ${before(sql`pg_column_size(record)`)} as packed, lead(id) over (order by page_id, id) is null as is_last
      from markups where document_id = ${documentId} and ${visibleTo(userId)} and ${which}
        and (page_id, id) > (${after?.page_id ?? ''}, ${after?.id ?? ''})
      order by page_id, id limit ${MOST_MARKUPS}
    ), measured as (
      select *, ${before(sql`octet_length(record::text)`)} as bytes from near where packed < ${MOST_BYTES / 2}
    )
    select * from measured where bytes < ${MOST_BYTES} order by page_id, id`.execute(db)
  const last = rows.at(-1)
  return { rows, next: last && !last.is_last ? last : undefined }
}

/** All of them, one portion after the other */
export async function* readPortions(db: Queries, question: Question): AsyncGenerator<readonly MarkupRow[]> {
  for (let after: Place | undefined; ; ) {
    const { rows, next } = await readPortion(db, { ...question, after })
    yield rows
    if (!next) return
    after = next
  }
}
