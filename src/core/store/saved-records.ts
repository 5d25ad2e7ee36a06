import { isPlainObject } from '../values/records'

/** Where a value stands in the state, from its root key down. */
export type StateKeys = readonly string[]

/**
 * A root key is saved as one record. Where its value holds something for every document or page, each of them gets a
 * record of its own, so that no record grows without bound: the number of levels to go down.
 */
const LEVELS: Record<string, number> = {
  canvasAnnotationsCollection: 2,
  canvasAnnotationsDeletedQueue: 1,
  canvasHistory: 2,
  documentLayers: 2,
  documentsPages: 2,
}

/** A record before and after; nothing where it is new or to go. */
export interface Change {
  readonly keys: StateKeys
  readonly before: unknown
  readonly after: unknown
}

export type Tree = Record<string, unknown>

/** The names below which the next level lies; none where a record stands. */
const namesIn = (value: unknown, levels: number): string[] =>
  levels > 0 && isPlainObject(value) ? Object.keys(value) : []

function* recordsIn(keys: StateKeys, value: unknown, levels: number): Generator<[StateKeys, unknown]> {
  if (value === undefined) return
  const names = namesIn(value, levels)
  // An empty object is a record, too: a document without markups is not a document whose markups nobody knows.
  if (names.length === 0) yield [keys, value]
  for (const name of names) yield* recordsIn([...keys, name], (value as Tree)[name], levels - 1)
}

function* changesIn(keys: StateKeys, before: unknown, after: unknown, levels: number): Generator<Change> {
  const oldNames = namesIn(before, levels)
  const names = namesIn(after, levels)
  if (oldNames.length > 0 && names.length > 0) {
    const [old, now] = [before as Tree, after as Tree]
    const changed = names.filter((name) => now[name] !== old[name])
    const gone = oldNames.filter((name) => !(name in now))
    for (const name of [...changed, ...gone]) yield* changesIn([...keys, name], old[name], now[name], levels - 1)
  } else if (oldNames.length + names.length === 0) {
    yield { keys, before, after }
  } else {
    for (const [place, value] of recordsIn(keys, before, levels)) yield { keys: place, before: value, after: undefined }
    for (const [place, value] of recordsIn(keys, after, levels)) yield { keys: place, before: undefined, after: value }
  }
}

/** The records of a root key whose value has changed. */
export const findChangedRecords = (rootKey: string, before: unknown, after: unknown): Iterable<Change> =>
  before === after ? [] : changesIn([rootKey], before, after, LEVELS[rootKey] ?? 0)
