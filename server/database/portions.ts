import { type RawBuilder, sql } from 'kysely'
import type { Queries } from './database'

/** An answer goes on with the next portion: it holds no more than this while nobody reads it. */
export const STREAMED_BYTES = 2 * 2 ** 20
const MOST_BYTES = 8 * 2 ** 20

interface Question {
  readonly columns: RawBuilder<unknown>
  /** Behind "from" */
  readonly rows: RawBuilder<unknown>
  readonly order: RawBuilder<unknown>
  /** The column that may be long */
  readonly long: RawBuilder<unknown>
  readonly most: number
  readonly mostBytes?: number
}

/**
 * The next rows in their order, at least one: some hundred of the longest would fill the memory. How long one is takes
 * time to find out, so that only those are measured which aren't too many by the room that they take in the database.
 */
export async function readRows<Row>(db: Queries, question: Question) {
  const { columns, order, long, most, mostBytes = MOST_BYTES } = question
  const before = (size: RawBuilder<unknown>) =>
    sql`sum(${size}) over (order by ${order} rows unbounded preceding) - ${size}`
  const { rows } = await sql<Row & { readonly is_last: boolean }>`
    with near as (
      select *, ${before(sql`pg_column_size(${long})`)} as packed, lead(1) over (order by ${order}) is null as is_last
      from ${question.rows} order by ${order} limit ${most}
    ), measured as (
      select *, ${before(sql`octet_length(${long}::text)`)} as bytes from near where packed < ${mostBytes / 2}
    )
    select ${columns}, is_last from measured where bytes < ${mostBytes} order by ${order}`.execute(db)
  return rows
}

interface List {
  readonly table: 'user_items' | 'layers' | 'bookmarks' | 'scales'
  readonly which: RawBuilder<unknown>
  /** Columns, the last of which tells the rows apart */
  readonly order: readonly string[]
}

interface WrittenRecord {
  readonly id: string
  /** As JSON */
  readonly text: string
}

const MOST_RECORDS = 1000

/** The records of a list, in portions: there may be more than the memory has room for. */
export async function* readRecords(
  db: Queries,
  { table, which, order }: List,
): AsyncGenerator<readonly WrittenRecord[]> {
  const columns = sql.join(order.map((column) => sql.ref(column)))
  const place = sql.join(order.flatMap((column) => [sql.lit(column), sql.ref(column)]))
  for (let after = sql<unknown>`true`, isLast = false; !isLast; ) {
    const rows = await readRows<WrittenRecord & { readonly place: string }>(db, {
      columns: sql`${sql.ref(order.at(-1) ?? '')} as id, record::text as text, jsonb_build_object(${place})::text as place`,
      rows: sql`${sql.table(table)} where ${which} and ${after}`,
      order: columns,
      long: sql`record`,
      most: MOST_RECORDS,
      mostBytes: STREAMED_BYTES,
    })
    yield rows
    const last = rows.at(-1)
    isLast = last?.is_last ?? true
    after = sql`(${columns}) >
      (select ${columns} from jsonb_populate_record(null::${sql.table(table)}, ${last?.place ?? '{}'}::jsonb))`
  }
}
