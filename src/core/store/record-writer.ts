import { UnexpectedError } from '../errors'
import { isFullDisk, withRoomOnDisk } from '../storage/disk-space'
import {
  getLocalStorageItem,
  getLocalStorageKeys,
  removeLocalStorageItem,
  setLocalStorageItem,
} from '../storage/local-storage'
import { newId } from '../values/ids'
import { isPlainObject, mapValues } from '../values/records'
import { type LoadedState, leftOutsideKey, loadState, OLD_KEY } from './load-state'
import { type Changes, findChanges } from './merge-changes'
import type { Change, StateKeys } from './saved-records'
import { getRules } from './state-rules'
import { rangeOf, type StateDatabase, type StoredRecord } from './stored-records'

/** A change as it was written, of a value that all windows have */
export interface SavedChange {
  readonly keys: StateKeys
  readonly text: string
}

/** So many characters are written at once: in between, the page can answer the user. */
const BATCH_SIZE = 250_000
/** Thousands of markups change at once when they are read from a file or all moved: one text for each so many. */
const FIELDS_IN_RECORD = 100
/** Characters of changes that may lie beside the records: they take room, and time when the state is loaded. */
const MAX_LEFT = 4_000_000
/** A short text costs as much as one of so many characters. */
const RECORD_COST = 1000

function changesOf({ before, after }: Change): Changes | undefined {
  // What another tab has added to the record is not ours to delete.
  return after === undefined && isPlainObject(before) ? { gone: Object.keys(before) } : findChanges(before, after)
}

function isShared([key = '']: StateKeys): boolean {
  const { reach = 'window' } = getRules(key) ?? {}
  return reach !== 'window'
}

type Fields = Readonly<Record<string, unknown>>

function chunksOf(fields: Fields): Fields[] {
  const entries = Object.entries(fields)
  return Array.from({ length: Math.ceil(entries.length / FIELDS_IN_RECORD) }, (_, index) =>
    Object.fromEntries(entries.slice(index * FIELDS_IN_RECORD, (index + 1) * FIELDS_IN_RECORD)),
  )
}

/** How deep a value is taken apart */
const DEPTH = 3

/** Laid over each other, they give the whole: the step that takes back a move of thousands is too long for one text. */
function partsOf(value: unknown, depth = DEPTH): unknown[] {
  if (!isPlainObject(value) || depth === 0 || Object.keys(value).length === 0) return [value]
  const small: Record<string, unknown> = {}
  const parts = Object.entries(value).flatMap(([name, inner]) => {
    const pieces = partsOf(inner, depth - 1)
    small[name] = pieces.length > 1 ? {} : inner
    return pieces.length > 1 ? pieces.map((piece) => ({ [name]: piece })) : []
  })
  return [...chunksOf(small), ...parts]
}

/** What another tab has deleted needn't come back when thousands are changed: each would be written whole. */
function withoutWhole(changes: Changes): Changes {
  return 'within' in changes && 'value' in changes ? { within: changes.within, ifThere: true } : changes
}

/** Has the same effect one after the other. */
function inParts(changes: Changes): Changes[] {
  if ('gone' in changes) return [changes]
  if (!('within' in changes)) return partsOf(changes.value).map((value) => ({ value }))
  const { within } = changes
  if ('value' in changes) return [changes]
  if (Object.keys(within).length > FIELDS_IN_RECORD) {
    return chunksOf(mapValues(within, withoutWhole)).map((part) => ({ within: part as typeof within }))
  }
  const small = { ...within }
  const parts = Object.entries(within).flatMap(([name, inner]) => {
    const pieces = 'gone' in inner || 'within' in inner ? [] : partsOf(inner.value)
    if (pieces.length < 2) return []
    delete small[name]
    return pieces.map((value) => ({ within: { [name]: { value } } }))
  })
  return Object.keys(small).length > 0 ? [{ within: small }, ...parts] : parts
}

function toText(keys: StateKeys, value: unknown): string | undefined {
  try {
    return JSON.stringify(value)
  } catch (failure) {
    // One value that can't be written must not keep all others from being saved.
    UnexpectedError.assertSentry(false, `The value of ${keys.join('/')} can't be saved`, { failure })
    return undefined
  }
}

interface WrittenRecord extends StoredRecord {
  readonly text: string
}

/** Waiting for each record by itself would take seconds for thousands. */
function inBatches(records: { put(record: StoredRecord): Promise<unknown> }) {
  const writes: Promise<unknown>[] = []
  let size = 0
  const end = () => Promise.all(writes.splice(0))
  return {
    end,
    async put(record: WrittenRecord): Promise<void> {
      writes.push(records.put(record))
      size += RECORD_COST + record.text.length
      if (size < BATCH_SIZE) return
      size = 0
      await end()
    },
  }
}

/** Characters of changes that the local storage takes for a while */
const ROOM_OUTSIDE = 3_000_000

/** The short ones first: the way back from a step with thousands of markups is longer than where they are now. */
function thoseThatFit(records: readonly WrittenRecord[]): readonly StoredRecord[] {
  let room = ROOM_OUTSIDE
  return records
    .toSorted((a, b) => a.text.length - b.text.length)
    .filter(({ text }) => {
      room -= text.length
      return room > 0
    })
}

/**
 * Writes what one tab changes. It only ever adds changes beside the records that all tabs share: a stroke of the pen
 * costs the same on an empty page and among thousands, and nothing that another tab has written must be read first.
 * From time to time, a worker joins the changes into the records.
 */
export class RecordWriter {
  readonly #database: StateDatabase
  readonly #tab = newId()
  #count = 0
  #lastLeftAt = 0
  #leftSize = 0
  /** What goes with the next write: records that are done with, and what only the local storage has. */
  #leftovers: IDBValidKey[] = []
  #setAside: StoredRecord[] = []
  #leftOutside: readonly StoredRecord[] = []
  #outsideKeys: string[] = []

  constructor(database: StateDatabase) {
    this.#database = database
  }

  /** Goes on from what was loaded. */
  adopt({ left, leftovers, leftOutside, outsideKeys, setAside }: LoadedState): void {
    for (const { keys, text } of setAside) this.setAside(keys, text)
    this.#leftovers = leftovers
    // Under names of our own: whoever left them may live on and use the old ones.
    this.#leftOutside = leftOutside.map((record) => ({ ...record, key: this.#newKey(record.key.slice(2)) }))
    this.#outsideKeys = outsideKeys
    for (const { text, leftAt = 0 } of left) {
      this.#lastLeftAt = Math.max(this.#lastLeftAt, leftAt)
      this.#leftSize += RECORD_COST + (text?.length ?? 0)
    }
  }

  /** Keeps something damaged apart from all that is loaded, for whoever can read it after all. */
  setAside(keys: StateKeys, text: string): void {
    this.#setAside.push({ key: ['aside', `${this.#tab}:${this.#count++}`, ...keys], text, leftAt: Date.now() })
  }

  /** Something old goes with the next write, even if nothing has changed. */
  get hasLeftovers(): boolean {
    return this.#leftovers.length + this.#setAside.length + this.#outsideKeys.length > 0
  }

  /** Writes all changes or none. Gives those of values that all windows have. */
  async write(changes: readonly Change[]): Promise<readonly SavedChange[]> {
    const outsideCount = this.#outsideKeys.length
    const leftAt = this.#newTime()
    const shared = await withRoomOnDisk(() => this.#writeAll(changes, leftAt)).catch(async (failure) => {
      if (!isFullDisk(failure)) throw failure
      // The copies for a damaged record are the next to go, and what was damaged.
      this.#setAside = []
      const removeCopies = (kind: 'backup' | 'aside') =>
        this.#database.transaction((records) => records.delete(rangeOf(kind)), 'readwrite')
      await Promise.all([removeCopies('backup'), removeCopies('aside')])
      return this.#writeAll(changes, leftAt)
    })
    this.#leftovers = []
    this.#setAside = []
    this.#leftOutside = []
    for (const key of this.#outsideKeys.splice(0, outsideCount)) removeLocalStorageItem(key)
    if (this.#leftSize > MAX_LEFT) this.#joinChanges()
    return shared
  }

  #writeAll(changes: readonly Change[], leftAt: number): Promise<readonly SavedChange[]> {
    return this.#database.transaction(async (records) => {
      // First, for a damaged record among them may get a new value now.
      await Promise.all(this.#leftovers.map((key) => records.delete(key)))
      await Promise.all([...this.#setAside, ...this.#leftOutside].map((record) => records.put(record)))
      const batches = inBatches(records)
      const shared: SavedChange[] = []
      for (const { keys, record } of this.#toRecords(changes, leftAt)) {
        await batches.put(record)
        if (isShared(keys)) shared.push({ keys, text: record.text })
      }
      await batches.end()
      return shared
    }, 'readwrite')
  }

  /** Later than all that was here before, whatever the clock says. */
  #newTime(): number {
    this.#lastLeftAt = Math.max(this.#lastLeftAt + 1, Date.now())
    return this.#lastLeftAt
  }

  *#toRecords(
    changes: readonly Change[],
    leftAt: number,
  ): Generator<{ keys: StateKeys; record: StoredRecord & { text: string } }> {
    for (const change of changes) {
      const all = changesOf(change)
      // Lists and numbers are replaced as a whole: their last change says all.
      const isWhole = !isPlainObject(change.before) && !isPlainObject(change.after)
      for (const part of all ? inParts(all) : []) {
        const text = toText(change.keys, part)
        if (text === undefined) continue
        if (!isWhole) this.#leftSize += RECORD_COST + text.length
        const key = isWhole ? ['left', this.#tab, ...change.keys] : this.#newKey(change.keys)
        yield { keys: change.keys, record: { key, text, leftAt } }
      }
    }
  }

  #newKey(keys: StateKeys): string[] {
    return ['left', `${this.#tab}:${this.#count++}`, ...keys]
  }

  /**
   * For a page that may be gone after this call. The browser drops what has to wait its turn in the database: the local
   * storage keeps it for who loads next, unless this tab lives on.
   */
  async leave(changes: readonly Change[]): Promise<readonly SavedChange[]> {
    const all = [...this.#toRecords(changes, this.#newTime())]
    const records = all.map(({ record }) => record)
    const written = this.#database.writeAtOnce(records)
    const key = `${leftOutsideKey(this.#database)}${this.#tab}:${this.#count++}`
    const text = JSON.stringify(thoseThatFit(records))
    setLocalStorageItem(key, text)
    const isOutside = getLocalStorageItem(key) === text
    try {
      await written
    } catch (failure) {
      // It goes when the next save has written the same.
      if (isOutside) this.#outsideKeys.push(key)
      throw failure
    }
    if (isOutside) removeLocalStorageItem(key)
    return all.flatMap(({ keys, record }) => (isShared(keys) ? [{ keys, text: record.text }] : []))
  }

  #joinChanges(): void {
    this.#leftSize = 0
    // It ends by itself.
    new Worker(new URL('./join-changes-worker.ts', import.meta.url), { type: 'module', name: this.#database.name })
  }

  /** In one go, so that whoever closes the browser meanwhile has all of the old state or all of the new one. */
  async replaceAll(change: (stored: LoadedState) => readonly Change[]): Promise<void> {
    await this.#database.transaction(async (records) => {
      const stored = await loadState({ ...this.#database, transaction: async (use) => use(records as never) })
      const changes = change(stored)
      await records.clear()
      const batches = inBatches(records)
      for (const { keys, after } of changes) {
        const text = toText(keys, after)
        if (text !== undefined) await batches.put({ key: ['state', ...keys], text })
      }
      await batches.end()
    }, 'readwrite')
    this.#leftSize = 0
  }

  async clear(): Promise<void> {
    await this.#database.clear()
    for (const key of [OLD_KEY, ...getLocalStorageKeys(leftOutsideKey(this.#database))]) removeLocalStorageItem(key)
    this.#outsideKeys = []
    this.#leftovers = []
    this.#setAside = []
    this.#leftOutside = []
    this.#leftSize = 0
  }
}
