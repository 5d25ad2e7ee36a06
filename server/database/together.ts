import type { Queries } from './database'

/**
 * Asks the database what comes in the same moment as one question: two hundred calls at once then need a few, and hardly
 * any more connections. Nobody waits for an earlier question. A key that it can't read would fail the others, too.
 */
export function askTogether<Key, Answer>(
  ask: (db: Queries, keys: readonly Key[]) => Promise<readonly Answer[]>,
): (db: Queries, key: Key) => Promise<Answer> {
  const gathered = new Map<Queries, { readonly keys: Key[]; readonly answers: Promise<readonly Answer[]> }>()
  function begin(db: Queries) {
    const keys: Key[] = []
    const answers = new Promise((resolve) => setImmediate(resolve)).then(() => {
      gathered.delete(db)
      return ask(db, keys)
    })
    const question = { keys, answers }
    gathered.set(db, question)
    return question
  }
  return async (db, key) => {
    const { keys, answers } = gathered.get(db) ?? begin(db)
    const place = keys.push(key) - 1
    return (await answers)[place] as Answer
  }
}
