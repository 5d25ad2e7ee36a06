import type { createKeyValueStore } from '../key-value-store'
import { getLocalStorageItem } from '../local-storage'
import { applyChanges, type Changes } from './merge-changes'
import type { StateKeys } from './saved-records'

/**
 * The records of the database, by the first part of their key:
 * - state: the values themselves;
 * - backup: what a value was when the session that changed it began;
 * - left: what a tab had changed and not saved yet when it was closed. Behind it stands the tab.
 */
type RecordKind = 'state' | 'backup' | 'left'

export interface StoredRecord {
  key: string[]
  /** Names the write, so that a tab sees that another one has changed the record since. */
  version: string
  /** JSON: the value, or the `Changes` that a tab left behind; null when it can't be read. */
  text: string | null
  /** When a tab left the record behind, in milliseconds. */
  leftAt?: number
}

/** Where earlier versions kept the whole state as one text, in the database and before that in the local storage. */
export const OLD_KEY = 'persist:root'

export type StateDatabase = ReturnType<typeof createKeyValueStore>

/** Everything of one kind: an array as the last part of a key sorts behind all texts. */
export const rangeOf = (...start: string[]): IDBKeyRange => IDBKeyRange.bound(start, [...start, []])

type Tree = Record<string, unknown>

export interface LoadedState {
  /** The values as the database holds them. */
  stored: Tree
  /** The same with all that had to be mended or moved and is to be saved again. */
  current: Tree
  versions: Map<string, string>
  /** Keys of records that are done with once `current` is saved. */
  leftovers: IDBValidKey[]
  /** The local storage still holds an old text, to go once `current` is saved. */
  hasLocalText: boolean
  /** Root keys of damaged records that a backup replaced, and of those that are gone. */
  restored: Set<string>
  lost: Set<string>
}

export const keysText = (keys: StateKeys): string => JSON.stringify(keys)

export function parse(text: unknown): unknown {
  if (typeof text !== 'string') return undefined
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

interface StoredRecords {
  readonly old: { value?: string } | undefined
  readonly records: StoredRecord[]
  readonly left: StoredRecord[]
}

/** One unreadable record fails a whole list: read one by one, it merely has no text. */
async function readOneByOne(database: StateDatabase, kind: RecordKind): Promise<StoredRecord[]> {
  const keys = (await database.getAllKeys(rangeOf(kind))) as string[][]
  return Promise.all(
    keys.map((key) =>
      database.transaction((records) => records.get(key)).catch(() => ({ key, version: '', text: null })),
    ),
  )
}

/** All at one moment: a tab that is being closed moves its last changes from one kind of records to the other. */
async function readRecords(database: StateDatabase): Promise<StoredRecords> {
  try {
    return await database.transaction(async (objectStore) => {
      const [old, records, left] = await Promise.all([
        objectStore.get(OLD_KEY),
        objectStore.getAll(rangeOf('state')),
        objectStore.getAll(rangeOf('left')),
      ])
      return { old, records, left }
    })
  } catch {
    const [records, left] = await Promise.all([readOneByOne(database, 'state'), readOneByOne(database, 'left')])
    const old = await database.transaction((objectStore) => objectStore.get(OLD_KEY)).catch(() => undefined)
    return { old, records, left }
  }
}

/** Earlier versions wrote one object whose values are texts of their own. */
function parseOldState(text: string): Tree | undefined {
  const values = parse(text)
  if (typeof values !== 'object' || values === null) return undefined
  return Object.fromEntries(Object.entries(values).map(([key, value]) => [key, parse(value) ?? value]))
}

export async function loadState(database: StateDatabase): Promise<LoadedState> {
  const oldLocalText = getLocalStorageItem(OLD_KEY)
  const { old, records, left } = await readRecords(database)
  const result: LoadedState = {
    stored: {},
    current: {},
    versions: new Map(),
    leftovers: [],
    hasLocalText: oldLocalText !== null,
    restored: new Set(),
    lost: new Set(),
  }
  const damaged: StoredRecord[] = []
  for (const record of records) {
    const [, ...keys] = record.key
    result.versions.set(keysText(keys), record.version)
    const value = parse(record.text)
    if (value === undefined) damaged.push(record)
    else putInto(result.stored, keys, value)
  }
  result.current = { ...result.stored }

  if (old) result.leftovers.push(OLD_KEY)
  const oldText = old?.value || oldLocalText
  // Once there are records, the old text is what a save was interrupted from moving: the records are newer.
  if (oldText && records.length === 0) {
    const oldState = parseOldState(oldText)
    if (oldState) result.current = oldState
    else result.lost.add('')
  }

  for (const { key } of damaged) {
    const [, rootKey = '', ...rest] = key
    const backup = await database
      .transaction((objectStore) => objectStore.get(['backup', rootKey, ...rest]))
      .catch(() => undefined)
    const value = parse(backup?.text)
    if (value === undefined) {
      result.lost.add(rootKey)
      result.leftovers.push(key)
    } else {
      result.restored.add(rootKey)
      result.current = withValue(result.current, [rootKey, ...rest], value)
    }
  }

  for (const { key, version, text } of left.toSorted((a, b) => (a.leftAt ?? 0) - (b.leftAt ?? 0))) {
    const [, , ...keys] = key
    result.leftovers.push(key)
    const changes = parse(text) as Changes | undefined
    const isKnown = (result.versions.get(keysText(keys)) ?? '') === version
    // What another tab has written since is not for this one to delete.
    if (!changes || ('gone' in changes && !isKnown)) continue
    result.current = withValue(result.current, keys, applyChanges(changes, valueAt(result.current, keys)))
  }
  return result
}

// The tree is being built and belongs to nobody yet, so it may be changed in place: there may be thousands of pages.
function putInto(tree: Tree, keys: StateKeys, value: unknown): void {
  let current = tree
  for (const key of keys.slice(0, -1)) {
    current[key] ??= {}
    current = current[key] as Tree
  }
  const last = keys.at(-1)
  if (last !== undefined) current[last] = value
}

/** A tree with a new value; without one, the key goes. What lies beside the path keeps its identity. */
function withValue(tree: Tree, [key = '', ...rest]: StateKeys, value: unknown): Tree {
  const copy = { ...tree }
  const next = rest.length === 0 ? value : withValue((copy[key] ?? {}) as Tree, rest, value)
  if (next === undefined) delete copy[key]
  else copy[key] = next
  return copy
}

export function valueAt(tree: unknown, keys: StateKeys): unknown {
  let value = tree
  for (const key of keys) value = typeof value === 'object' && value !== null ? (value as Tree)[key] : undefined
  return value
}
