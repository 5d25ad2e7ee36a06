import { serialQueue } from '../async/calls'
import { UnexpectedError } from '../errors'
import { newId } from '../ids'
import { createKeyValueStore } from '../key-value-store'
import { removeLocalStorageItem } from '../local-storage'
import { tellUser } from '../tell-user'
import { mapValues } from '../values/records'
import type { AppStore, Persistor } from './access'
import { createLegacyRootState } from './intents'
import { isPlainObject, mergeChanges } from './merge-changes'
import { persistTransform } from './persist-transform'
import { reducerRegistry } from './reducers'
import type { RootState } from './root-state'
import { type StateKeys, visitChangedRecords } from './saved-records'
import { sliceRegistry } from './slices'
import {
  keysText,
  type LoadedState,
  loadState,
  OLD_KEY,
  parse,
  rangeOf,
  type StateDatabase,
  type StoredRecord,
  valueAt,
} from './stored-records'

type Tree = Record<string, unknown>

interface Change {
  keys: StateKeys
  /** What our state grew from. */
  base: unknown
  /** Nothing when the record is to go. */
  value: unknown
}

const joinWith = (theirs: unknown, { base, value }: Change): unknown =>
  theirs === undefined ? value : mergeChanges(base, value, theirs)

/** Long enough to gather the changes of a gesture, short enough that a crash costs little. */
const SAVE_DELAY_MS = 400
const RETRY_DELAY_MS = 30_000
const BATCH_SIZE = 50

const REHYDRATE = 'persist/REHYDRATE'
reducerRegistry.set(REHYDRATE, [(_, state) => state as RootState])

/** How the user knows what a root key holds. */
const CONTENT_NAMES: Record<string, string> = {
  canvasAnnotationsCollection: 'markups',
  canvasHistory: 'undo steps',
  canvasTabs: 'open tabs',
  canvasTools: 'tools',
  documents: 'the list of documents',
}

const listContents = (rootKeys: Set<string>): string =>
  [...new Set([...rootKeys].map((key) => CONTENT_NAMES[key] ?? 'settings'))].join(', ')

function tellWhatWasDamaged({ restored, lost }: LoadedState): void {
  const sentences = ['Some of the data that this device keeps was damaged.']
  if (restored.size) sentences.push(`Brought back as they were before your last changes: ${listContents(restored)}.`)
  if (lost.size) sentences.push(`Lost: ${listContents(lost)}.`)
  if (sentences.length > 1) tellUser(sentences.join(' '))
}

const isFullDisk = (failure: unknown): boolean => (failure as Partial<Error> | null)?.name === 'QuotaExceededError'

function describeFailure(failure: unknown): string {
  return isFullDisk(failure)
    ? 'This device has no space left, so your latest changes are not saved. Free some space and keep this page open.'
    : 'Your latest changes could not be saved on this device. Keep this page open; it tries again.'
}

/**
 * Keeps the state in the browser's database: one record per root key, and one per document or page where there is a
 * value for each. Several tabs share the records. A tab writes only what it changed itself, and joins it with what
 * another tab has written since.
 */
export function createPersistor(
  store: AppStore,
  database: StateDatabase = createKeyValueStore('persist:root'),
): Persistor {
  const tab = newId()
  const inTurn = serialQueue()
  let writeCount = 0

  /** The state and its stored form as of the last save. */
  let savedState: Partial<RootState> = {}
  let savedForm: Tree = {}
  /** The write of each record that our state includes. */
  let versions = new Map<string, string>()
  /** What other tabs wrote into a record besides our own values. */
  const joined = new Map<string, unknown>()
  const backedUp = new Set<string>()
  let keepsBackups = true
  let leftovers: IDBValidKey[] = []
  let hasLocalText = false

  let starting: Promise<void> | undefined
  let isPaused = true
  let timer: ReturnType<typeof setTimeout> | undefined
  let hasToldFailure = false

  function collectChanges() {
    const state = store.getState()
    const form: Tree = { ...savedForm }
    const changes = new Map<string, Change>()
    for (const key of new Set([...Object.keys(savedState), ...Object.keys(state)])) {
      const value = state[key as keyof RootState]
      if (value === savedState[key as keyof RootState]) continue
      const before = savedForm[key]
      form[key] = persistTransform.save(key, value)
      visitChangedRecords(key, before, form[key], (keys, next) => {
        changes.set(keysText(keys), { keys, value: next, base: valueAt(savedForm, keys) })
      })
    }
    return { state, form, changes: [...changes.values()] }
  }

  /** Writes all changes or none. */
  async function write(changes: readonly Change[]): Promise<void> {
    const version = `${tab}:${writeCount++}`
    const whenDone: (() => void)[] = []
    // A tab that is hidden meanwhile adds further ones.
    const leftoverCount = leftovers.length
    await database.transaction(async (records) => {
      // First, for a damaged record among them may get a new value now.
      await Promise.all(leftovers.slice(0, leftoverCount).map((key) => records.delete(key)))
      async function writeOne(change: Change) {
        const { keys, value } = change
        const id = keysText(keys)
        const key = ['state', ...keys]
        const present = (await records.get(key)) as StoredRecord | undefined
        const isForeign = present !== undefined && present.version !== versions.get(id)
        if (value === undefined) {
          // What another tab has written since is not ours to delete.
          if (isForeign) return
          await Promise.all([records.delete(key), records.delete(['backup', ...keys])])
          whenDone.push(() => {
            versions.delete(id)
            joined.delete(id)
          })
          return
        }
        const theirs = isForeign ? parse(present.text) : joined.get(id)
        const next = joinWith(theirs, change)
        const text = toText(id, next)
        if (text === undefined) return
        if (keepsBackups && present && !backedUp.has(id) && parse(present.text) !== undefined) {
          await records.put({ key: ['backup', ...keys], text: present.text })
        }
        await records.put({ key, version, text })
        whenDone.push(() => {
          versions.set(id, version)
          backedUp.add(id)
          if (theirs !== undefined) joined.set(id, next)
        })
      }
      // A long document brings thousands of changes at once: in between, the page must be able to answer the user.
      for (let start = 0; start < changes.length; start += BATCH_SIZE) {
        await Promise.all(changes.slice(start, start + BATCH_SIZE).map(writeOne))
      }
    }, 'readwrite')
    leftovers.splice(0, leftoverCount)
    if (hasLocalText) removeLocalStorageItem(OLD_KEY)
    hasLocalText = false
    for (const update of whenDone) update()
  }

  const save = inTurn(async () => {
    if (isPaused) return
    const { state, form, changes } = collectChanges()
    if (changes.length > 0 || leftovers.length > 0 || hasLocalText) {
      try {
        await write(changes)
      } catch (failure) {
        if (!keepsBackups || !isFullDisk(failure)) throw failure
        // The copies for a damaged record are the first to go when the disk is full.
        keepsBackups = false
        await database.transaction((records) => records.delete(rangeOf('backup')), 'readwrite')
        await write(changes)
      }
    }
    savedState = state
    savedForm = form
    hasToldFailure = false
  })

  function schedule(delay = SAVE_DELAY_MS): void {
    if (isPaused || timer !== undefined) return
    timer = setTimeout(() => {
      timer = undefined
      saveInBackground()
    }, delay)
  }

  function saveInBackground(): void {
    save().catch((failure) => {
      if (!hasToldFailure) tellUser(describeFailure(failure))
      hasToldFailure = true
      console.error('Saving the state failed', failure)
      schedule(RETRY_DELAY_MS)
    })
  }

  /**
   * The page may be gone after this call: all writes are started at once, without reading first what they would replace.
   * They go beside the records; who loads next puts them in, unless this tab lives on and does it itself.
   */
  function leaveChanges(): void {
    if (isPaused) return
    const { changes } = collectChanges()
    if (changes.length === 0) return
    const leftAt = Date.now()
    leftovers.push(...changes.map(({ keys }) => ['left', tab, ...keys]))
    database
      .transaction((records) => {
        const writes = changes.map((change) => {
          const id = keysText(change.keys)
          const text = change.value === undefined ? null : toText(id, joinWith(joined.get(id), change))
          const version = versions.get(id) ?? ''
          return text === undefined || records.put({ key: ['left', tab, ...change.keys], version, text, leftAt })
        })
        records.transaction.commit()
        return Promise.all(writes)
      }, 'readwrite')
      .catch((failure) => console.error('Keeping the last changes failed', failure))
    saveInBackground()
  }

  function takeOver(loaded: LoadedState): void {
    const start = createLegacyRootState() as unknown as Tree
    const state: Tree = { ...store.getState() }
    savedState = { ...start }
    savedForm = loaded.stored
    versions = loaded.versions
    leftovers = loaded.leftovers
    hasLocalText = loaded.hasLocalText
    for (const [key, stored] of Object.entries(loaded.current)) {
      let value: unknown
      try {
        value = persistTransform.load(key, stored)
      } catch (failure) {
        console.error(`The saved "${key}" can't be read`, failure)
        loaded.lost.add(key)
        continue
      }
      // What has changed since the start of the page is newer than what was saved.
      const initial = key in start ? start[key] : sliceRegistry.get(key)?.getState({} as RootState)
      const isChanged = state[key] !== undefined && state[key] !== initial
      if (!isChanged) state[key] = value
      else if (isPlainObject(initial)) state[key] = mergeChanges(initial, state[key], value)
      const isAsSaved = state[key] === value && stored === loaded.stored[key]
      ;(savedState as Tree)[key] = isAsSaved ? value : undefined
    }
    tellWhatWasDamaged(loaded)
    rehydrate(state)
  }

  function rehydrate(state: Tree): void {
    const next = { ...state, _persist: { version: 0, rehydrated: true } }
    store.dispatch({ type: REHYDRATE, payload: [next], noBroadcast: true })
  }

  async function load(): Promise<void> {
    try {
      takeOver(await loadState(database))
    } catch (failure) {
      // The application works without its saved state; the user has been told that the database can't be opened.
      hasToldFailure = true
      console.error('Loading the state failed', failure)
      // Should it only have been out of reach for a moment, start values must not replace what is saved.
      savedState = createLegacyRootState()
      savedForm = mapValues(savedState, (value, key) => persistTransform.save(key, value))
      rehydrate({ ...store.getState() })
    }
    isPaused = false
    store.subscribe(() => schedule())
    globalThis.document?.addEventListener('visibilitychange', () => {
      if (document.visibilityState === 'hidden') leaveChanges()
    })
    globalThis.addEventListener?.('pagehide', leaveChanges)
    schedule()
  }

  return {
    start() {
      starting ??= load()
      return starting
    },
    flush: save,
    async read() {
      await save()
      const { current } = await loadState(database)
      const entries = Object.entries(current).map(([key, value]) => [key, persistTransform.load(key, value)])
      return Object.fromEntries(entries) as RootState
    },
    purge: inTurn(async () => {
      await database.clear()
      removeLocalStorageItem(OLD_KEY)
      hasLocalText = false
      savedState = store.getState()
      savedForm = {}
      versions.clear()
      joined.clear()
      backedUp.clear()
      leftovers = []
    }),
    pause() {
      isPaused = true
    },
    persist() {
      isPaused = false
      schedule()
    },
  }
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
