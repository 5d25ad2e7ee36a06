import { isFullDisk, withRoomOnDisk } from '../disk-space'
import { UnexpectedError } from '../errors'
import { newId } from '../ids'
import { removeLocalStorageItem } from '../local-storage'
import { isPlainObject } from '../values/records'
import { findChanges, mergeChanges } from './merge-changes'
import type { StateKeys } from './saved-records'
import {
  keysText,
  type LoadedState,
  OLD_KEY,
  parse,
  rangeOf,
  type StateDatabase,
  type StoredRecord,
} from './stored-records'

export interface Change {
  keys: StateKeys
  /** What our state grew from. */
  base: unknown
  /** Nothing when the record is to go. */
  value: unknown
}

/** So many records are written at once. */
const BATCH_SIZE = 50

const joinWith = (theirs: unknown, { base, value }: Change): unknown =>
  theirs === undefined ? value : mergeChanges(base, value, theirs)

/** What one object has besides the fields of another; nothing when that is nothing. */
function withoutFields(value: unknown, known: unknown): object | undefined {
  if (!isPlainObject(value) || !isPlainObject(known)) return undefined
  const others = Object.entries(value).filter(([field]) => !(field in known))
  return others.length > 0 ? Object.fromEntries(others) : undefined
}

function toText(id: string, value: unknown): string | undefined {
  try {
    return JSON.stringify(value)
  } catch (failure) {
    // One value that can't be written must not keep all others from being saved.
    UnexpectedError.assertSentry(false, `The value of ${id} can't be saved`, { failure })
    return undefined
  }
}

/** Writes what one tab changes into the records that all tabs share, joined with what another tab has written since. */
export class RecordWriter {
  readonly #database: StateDatabase
  readonly #tab = newId()
  #writeCount = 0
  /** The write of each record that our state includes. */
  #versions = new Map<string, string>()
  /** What other tabs wrote into a record besides our own values. */
  readonly #joined = new Map<string, unknown>()
  readonly #backedUp = new Set<string>()
  #keepsBackups = true
  #leftovers: IDBValidKey[] = []
  #hasLocalText = false
  #current: { abort: () => void } | undefined
  #isInterrupted = false

  constructor(database: StateDatabase) {
    this.#database = database
  }

  /** Goes on from what was loaded. */
  adopt({ versions, leftovers, hasLocalText }: LoadedState): void {
    this.#versions = versions
    this.#leftovers = leftovers
    this.#hasLocalText = hasLocalText
  }

  /** Something old goes with the next write, even if nothing has changed. */
  get hasLeftovers(): boolean {
    return this.#leftovers.length > 0 || this.#hasLocalText
  }

  /** Writes all changes or none. False when the page was about to go, and what it left behind came first. */
  async write(changes: readonly Change[]): Promise<boolean> {
    try {
      await withRoomOnDisk(() => this.#writeAll(changes))
    } catch (failure) {
      if (this.#isInterrupted) return false
      if (!this.#keepsBackups || !isFullDisk(failure)) throw failure
      // The copies for a damaged record are the first to go when the disk is full.
      this.#keepsBackups = false
      await this.#database.transaction((records) => records.delete(rangeOf('backup')), 'readwrite')
      return this.write(changes)
    }
    return true
  }

  /** The browser drops a write that waits for another one when the page goes, and the other one with it. */
  #interrupt(): void {
    try {
      this.#current?.abort()
      this.#isInterrupted = true
    } catch {
      // All of it is written already.
    }
  }

  async #writeAll(changes: readonly Change[]): Promise<void> {
    const version = `${this.#tab}:${this.#writeCount++}`
    const whenDone: (() => void)[] = []
    // A tab that is hidden meanwhile adds further ones.
    const leftoverCount = this.#leftovers.length
    this.#isInterrupted = false
    await this.#database.transaction(async (records) => {
      this.#current = records.transaction
      const writeOne = async (change: Change) => {
        const { keys, value } = change
        const id = keysText(keys)
        const key = ['state', ...keys]
        const present = (await records.get(key)) as StoredRecord | undefined
        const isForeign = present !== undefined && present.version !== this.#versions.get(id)
        if (value === undefined) {
          // What another tab has written is not ours to delete.
          if (isForeign) return
          const others = withoutFields(this.#joined.get(id), change.base)
          if (others) await records.put({ key, version, text: JSON.stringify(others) })
          else await Promise.all([records.delete(key), records.delete(['backup', ...keys])])
          whenDone.push(() => {
            this.#versions.delete(id)
            this.#joined.delete(id)
          })
          return
        }
        const theirs = isForeign ? parse(present.text) : this.#joined.get(id)
        const next = joinWith(theirs, change)
        const text = toText(id, next)
        if (text === undefined) return
        if (this.#keepsBackups && present && !this.#backedUp.has(id) && parse(present.text) !== undefined) {
          await records.put({ key: ['backup', ...keys], text: present.text })
        }
        await records.put({ key, version, text })
        whenDone.push(() => {
          this.#versions.set(id, version)
          this.#backedUp.add(id)
          if (theirs !== undefined) this.#joined.set(id, next)
        })
      }
      // First, for a damaged record among them may get a new value now.
      await Promise.all(this.#leftovers.slice(0, leftoverCount).map((key) => records.delete(key)))
      // A long document brings thousands of changes at once: in between, the page must be able to answer the user.
      for (let start = 0; start < changes.length; start += BATCH_SIZE) {
        await Promise.all(changes.slice(start, start + BATCH_SIZE).map(writeOne))
      }
    }, 'readwrite')
    this.#leftovers.splice(0, leftoverCount)
    if (this.#hasLocalText) removeLocalStorageItem(OLD_KEY)
    this.#hasLocalText = false
    for (const update of whenDone) update()
  }

  /**
   * For a page that may be gone after this call: all writes are started at once, without reading first what they would
   * replace. They go beside the records; who loads next puts them in, unless this tab lives on and writes them itself.
   */
  leave(changes: readonly Change[]): Promise<unknown> {
    this.#interrupt()
    const leftAt = Date.now()
    this.#leftovers.push(...changes.map(({ keys }) => ['left', this.#tab, ...keys]))
    return this.#database.transaction((records) => {
      const writes = changes.map(({ keys, base, value }) => {
        const id = keysText(keys)
        const text = toText(id, findChanges(base, value))
        const version = this.#versions.get(id) ?? ''
        return text === undefined || records.put({ key: ['left', this.#tab, ...keys], version, text, leftAt })
      })
      records.transaction.commit()
      return Promise.all(writes)
    }, 'readwrite')
  }

  async clear(): Promise<void> {
    await this.#database.clear()
    removeLocalStorageItem(OLD_KEY)
    this.#hasLocalText = false
    this.#versions.clear()
    this.#joined.clear()
    this.#backedUp.clear()
    this.#leftovers = []
  }
}
