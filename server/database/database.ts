import { Kysely, PostgresDialect, sql, type Transaction } from 'kysely'
import pg from 'pg'
import { MIGRATIONS } from './migrations'
import type { Tables } from './tables'

export type Database = Kysely<Tables>
/** For what also works inside a transaction */
export type Queries = Database | Transaction<Tables>

// Numbers of files and events never reach what a number can't hold exactly.
pg.types.setTypeParser(pg.types.builtins.INT8, Number)

/** Whether the database refused what it was given: faulty or doubled values, or what is too large or too deep. */
export const isUnstorable = (failure: unknown): boolean =>
  failure instanceof pg.DatabaseError && /^(21|22|54)/.test(failure.code ?? '')

/** Two servers that start at once on an empty database make its tables once. */
const MIGRATION_LOCK = 7_144_201

async function migrate(db: Database): Promise<void> {
  await db.transaction().execute(async (transaction) => {
    await sql`select pg_advisory_xact_lock(${MIGRATION_LOCK})`.execute(transaction)
    await sql`create table if not exists migrations (step integer primary key)`.execute(transaction)
    const { rows } = await sql<{ step: number }>`select step from migrations`.execute(transaction)
    const done = new Set(rows.map(({ step }) => step))
    for (const [step, statements] of MIGRATIONS.entries()) {
      if (done.has(step)) continue
      await sql.raw(statements).execute(transaction)
      await sql`insert into migrations values (${step})`.execute(transaction)
    }
  })
}

export async function openDatabase(url: string): Promise<Database> {
  const pool = new pg.Pool({ connectionString: url, max: 24 })
  // A connection that breaks while nobody uses it is replaced; it must not end the server.
  pool.on('error', (failure) => console.error('A connection to the database was lost:', failure.message))
  // Nor may one that breaks in the middle of a question: the pool itself listens only to those that wait.
  pool.on('connect', (client) => client.on('error', () => undefined))
  const db = new Kysely<Tables>({ dialect: new PostgresDialect({ pool }) })
  await migrate(db)
  return db
}

/** In milliseconds */
const LONGEST_ANSWER = 15_000

/** Of somebody else's PostgreSQL, what would fail later and say less */
export async function tryDatabase(url: string): Promise<void> {
  const client = new pg.Client({ connectionString: url, connectionTimeoutMillis: LONGEST_ANSWER })
  client.on('error', () => undefined)
  await client.connect()
  const { rows } = await client.query(`select current_user as "user", current_setting('server_version') as version,
    current_setting('server_version_num')::int >= 150000 as "isNew",
    coalesce(has_schema_privilege(current_schema(), 'create'), false) as "isAllowed"`)
  await client.end()
  const { user, version, isNew, isAllowed } = rows[0]
  if (!isNew) throw new Error(`PostgreSQL must be 15 or newer. This is ${version}.`)
  if (!isAllowed) throw new Error(`${user} must be allowed to make tables, as the owner of the database is.`)
}
