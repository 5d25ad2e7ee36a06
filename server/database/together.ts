import type { Queries } from './database'

/** In milliseconds. A connection that hangs holds up only those who wait for it. */
const LONGEST_WAIT = 5

interface Gathered<Key, Answer> {
  readonly keys: Key[]
  readonly answers: Promise<readonly Answer[]>
  isAsked: boolean
}

/**
 * Asks the database as one question what comes while it answers the one before: two hundred calls at once then need a
 * few, and hardly any more connections. A key that it can't read would fail the others, too.
 */
export function askTogether<Key, Answer>(
  ask: (db: Queries, keys: readonly Key[]) => Promise<readonly Answer[]>,
): (db: Queries, key: Key) => Promise<Answer> {
  const last = new WeakMap<Queries, Gathered<Key, Answer>>()

  function begin(db: Queries): Gathered<Key, Answer> {
    const keys: Key[] = []
    const isAnswered = last.get(db)?.answers.catch(() => undefined)
    const isLate = isAnswered && new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT))
    const answers = Promise.race([isAnswered, isLate]).then(() => {
      next.isAsked = true
      return ask(db, keys)
    })
    const next: Gathered<Key, Answer> = { keys, answers, isAsked: false }
    last.set(db, next)
    return next
  }

  return async (db, key) => {
    const open = last.get(db)
    const { keys, answers } = open && !open.isAsked ? open : begin(db)
    const place = keys.push(key) - 1
    return (await answers)[place] as Answer
  }
}
