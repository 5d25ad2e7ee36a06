import { createFairQueue } from '../files/fair-queue'
import type { Database, Queries } from './database'

/** Fewer than there are connections: the others are for those who only ask. */
const MOST = 14

const createTurns = () => ({
  inTurn: createFairQueue({ most: MOST, share: 1 }),
  /** Somebody may have a dozen documents in which a change takes minutes. */
  ofOnePerson: createFairQueue({ most: Number.POSITIVE_INFINITY, share: 4 }),
})

/** What was cut off with its connections never ends, and would keep others waiting after these were opened anew. */
const turnsOf = new WeakMap<Database, ReturnType<typeof createTurns>>()

/**
 * A transaction that locks a document or an account. Whoever wants the same one waits here: in the database, each would wait
 * with a connection, until nobody else had any.
 */
export function changeAlone<T>(
  db: Database,
  what: string,
  change: (transaction: Queries) => Promise<T>,
  person = what,
): Promise<T> {
  const { inTurn, ofOnePerson } = turnsOf.get(db) ?? createTurns()
  turnsOf.set(db, { inTurn, ofOnePerson })
  return ofOnePerson(person, () => inTurn(what, () => db.transaction().execute(change)))
}
