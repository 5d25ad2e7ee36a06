import { createFairQueue } from '../files/fair-queue'
import type { Database, Queries } from './database'

/** Fewer than there are connections: the others are for those who only ask. */
const MOST = 14

const inTurn = createFairQueue({ most: MOST, share: 1 })

/**
 * A transaction that locks a document or an account. Whoever wants the same one waits here: in the database, each would wait
 * with a connection, until nobody else had any.
 */
export const changeAlone = <T>(db: Database, what: string, change: (transaction: Queries) => Promise<T>): Promise<T> =>
  inTurn(what, () => db.transaction().execute(change))
