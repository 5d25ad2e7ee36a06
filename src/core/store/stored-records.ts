import type { createKeyValueStore } from '../storage/key-value-store'
import type { StateKeys } from './saved-records'

/**
 * The records of the database, by the first part of their key:
 * - state: the values themselves;
 * - backup: what a value was before changes were last joined into it;
 * - left: changes of a value, which lie beside it until they are joined into it. Behind it stands who left them.
 * - aside: what was damaged. Nobody loads it; it is there for whoever can mend it.
 */
export type RecordKind = 'state' | 'backup' | 'left' | 'aside'

export interface StoredRecord {
  readonly key: string[]
  /** JSON: the value, or `Changes` of it; null when it can't be read. */
  readonly text: string | null
  /** When changes were left, in milliseconds. */
  readonly leftAt?: number
}

export type StateDatabase = ReturnType<typeof createKeyValueStore>

/** Everything of one kind: an array as the last part of a key sorts behind all texts. */
export const rangeOf = (kind: RecordKind): IDBKeyRange => IDBKeyRange.bound([kind], [kind, []])

export const keysText = (keys: StateKeys): string => JSON.stringify(keys)

export function parse(text: unknown): unknown {
  if (typeof text !== 'string') return undefined
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

export const inOrder = (left: readonly StoredRecord[]): StoredRecord[] =>
  left.toSorted((a, b) => (a.leftAt ?? 0) - (b.leftAt ?? 0))
