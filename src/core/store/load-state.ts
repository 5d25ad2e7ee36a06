import { getLocalStorageItem, getLocalStorageKeys } from '../storage/local-storage'
import { isListOf, isText } from '../values/checks'
import { isPlainObject } from '../values/records'
import { applyChanges, parseChanges } from './merge-changes'
import type { StateKeys, Tree } from './saved-records'
import { bringUpToDate } from './saved-versions'
import {
  inOrder,
  keysText,
  parse,
  type RecordKind,
  rangeOf,
  type StateDatabase,
  type StoredRecord,
} from './stored-records'

/** Where earlier versions kept the whole state as one text, in the database and before that in the local storage. */
export const OLD_KEY = 'persist:root'

/** So begin the names in the local storage under which pages that were closed left their last changes. */
export const leftOutsideKey = ({ name }: StateDatabase): string => `${name}:left:`

interface SetAside {
  readonly keys: StateKeys
  readonly text: string
}

export interface LoadedState {
  /** The values as this device keeps them. */
  stored: Tree
  /** The same with all that had to be mended or moved and is to be saved again. */
  current: Tree
  /** Keys of records that are done with once `current` is saved. */
  leftovers: IDBValidKey[]
  /** All changes that lie beside the values. */
  left: readonly StoredRecord[]
  /** Those among them that only the local storage has, and their names there. */
  leftOutside: readonly StoredRecord[]
  outsideKeys: string[]
  /** Damaged records: they go from among the others, but not for good. */
  setAside: readonly SetAside[]
  /** Root keys of damaged records that a backup replaced, and of those that are gone. */
  restored: Set<string>
  lost: Set<string>
}

const isKey = isListOf(isText)
/** Where a record's value belongs: behind its kind and, where it is left, behind who left it. */
const isStoredRecord = (record: unknown, keysBefore: number): record is StoredRecord =>
  isPlainObject(record) && isKey(record.key) && (record.key as string[]).length > keysBefore

interface StoredRecords {
  readonly old: { value?: string } | undefined
  readonly records: StoredRecord[]
  readonly left: StoredRecord[]
}

/** One unreadable record fails a whole list: read one by one, it merely has no text. */
async function readOneByOne(database: StateDatabase, kind: RecordKind): Promise<StoredRecord[]> {
  const keys = (await database.getAllKeys(rangeOf(kind))) as string[][]
  return Promise.all(
    keys.map((key) => database.transaction((records) => records.get(key)).catch(() => ({ key, text: null }))),
  )
}

/** All at one moment: changes go from one kind of records to the other. */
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

/** By the text of their keys */
type Values = Map<string, unknown>

// Built in place: there may be thousands of pages.
function putInto(tree: Tree, keys: StateKeys, value: unknown): void {
  let current = tree
  for (const key of keys.slice(0, -1)) {
    current[key] ??= {}
    current = current[key] as Tree
  }
  const last = keys.at(-1)
  if (last !== undefined) current[last] ??= value
}

function toTree(values: Values): Tree {
  const tree: Tree = {}
  const entries = [...values].map(([id, value]) => ({ keys: JSON.parse(id) as StateKeys, value }))
  // An empty object may stand above what another tab has written, and yields to it.
  for (const { keys, value } of entries.toSorted((a, b) => b.keys.length - a.keys.length)) putInto(tree, keys, value)
  return tree
}

/** The value of a record, or what it was before the last changes when it is damaged. */
async function readValue(database: StateDatabase, { text }: StoredRecord, keys: StateKeys) {
  const value = parse(text)
  if (typeof value === 'object') return { value, isDamaged: false }
  const backup = await database.transaction((records) => records.get(['backup', ...keys])).catch(() => undefined)
  const before = parse(backup?.text)
  // Below a root key, each record holds something of a document; and what was an object doesn't become a number.
  const isDamaged = value === undefined || keys.length > 1 || typeof before === 'object'
  return { value: isDamaged ? before : value, isDamaged }
}

export async function loadState(database: StateDatabase): Promise<LoadedState> {
  const oldLocalText = getLocalStorageItem(OLD_KEY)
  const outsideKeys = getLocalStorageKeys(leftOutsideKey(database))
  const leftOutside = outsideKeys
    .flatMap((key) => (parse(getLocalStorageItem(key)) ?? []) as unknown[])
    .filter((record) => isStoredRecord(record, 2))
  const { old, records, left: leftInside } = await readRecords(database)
  const left = [...leftInside, ...leftOutside]
  const leftovers: IDBValidKey[] = []
  const setAside: SetAside[] = []
  const restored = new Set<string>()
  const lost = new Set<string>()
  const values: Values = new Map()
  /** Records that had to be replaced by their backup */
  const mended = new Set<string>()

  function remove({ key, text }: StoredRecord, keys: StateKeys): void {
    leftovers.push(key)
    if (typeof text === 'string' && text) setAside.push({ keys, text })
  }

  for (const record of records) {
    if (!isStoredRecord(record, 1)) continue
    const [, ...keys] = record.key
    const [rootKey = ''] = keys
    const { value, isDamaged } = await readValue(database, record, keys)
    if (isDamaged) {
      if (value === undefined) lost.add(rootKey)
      else restored.add(rootKey)
      remove(record, keys)
      mended.add(keysText(keys))
    }
    if (value !== undefined) values.set(keysText(keys), value)
  }
  const soundLeft: StoredRecord[] = []
  for (const record of inOrder(left)) {
    if (!isStoredRecord(record, 2)) continue
    const [, , ...keys] = record.key
    const id = keysText(keys)
    const changes = parseChanges(record.text)
    if (changes) {
      soundLeft.push(record)
      const value = applyChanges(changes, values.get(id))
      if (value === undefined) values.delete(id)
      else values.set(id, value)
    } else {
      restored.add(keys[0] ?? '')
      remove(record, keys)
    }
  }
  const saved = toTree(values)
  for (const id of mended) values.delete(id)
  const result = {
    stored: mended.size > 0 ? toTree(values) : saved,
    current: bringUpToDate(saved),
    leftovers,
    left: soundLeft,
    leftOutside: leftOutside.filter((record) => soundLeft.includes(record)),
    outsideKeys,
    setAside,
    restored,
    lost,
  }

  if (old) result.leftovers.push(OLD_KEY)
  if (oldLocalText) result.outsideKeys.push(OLD_KEY)
  const oldText = old?.value || oldLocalText
  // Once there are records, the old text is what a save was interrupted from moving: the records are newer.
  if (oldText && records.length + left.length === 0) {
    const oldState = parseOldState(oldText)
    if (oldState) result.current = bringUpToDate(oldState)
    else result.lost.add('')
  }
  return result
}
