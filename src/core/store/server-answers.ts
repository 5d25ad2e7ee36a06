import { type ById, mergeRecords } from './merge-records'

/** Changes on their way to the server, by what they are about */
const underWay = new Map<string, Set<Promise<unknown>>>()

/** Sends a change that is shown already. Until it has arrived, nobody asks the server about the same: it would be missing. */
export async function sendChange<T>(about: string, send: () => Promise<T>): Promise<T> {
  const sending = send()
  const all = underWay.get(about) ?? new Set()
  underWay.set(about, all.add(sending))
  try {
    return await sending
  } finally {
    all.delete(sending)
    if (all.size === 0) underWay.delete(about)
  }
}

/** The fields that take a refused change back: only those that are still as it left them. */
export const fieldsToTakeBack = <T extends object>(change: Partial<T>, before: T, now: T): Partial<T> =>
  Object.fromEntries(
    (Object.keys(change) as (keyof T)[])
      .filter((name) => now[name] === change[name])
      .map((name) => [name, before[name]]),
  ) as Partial<T>

/**
 * Asks the server for records, and gives what holds then: its answer doesn't undo what has happened here since it was
 * asked. `read` gives what is known here.
 */
export async function askForRecords<T>(
  about: string,
  read: () => ById<T>,
  ask: () => Promise<ById<T>>,
): Promise<ById<T>> {
  for (let changes = underWay.get(about); changes; changes = underWay.get(about)) await Promise.allSettled(changes)
  const before = read()
  const answer = await ask()
  return mergeRecords(before, read(), answer)
}
