import { serialQueue } from '../async/calls'
import { createTabChannel } from '../messaging/tab-channel'
import { isFullDisk } from '../storage/disk-space'
import { createKeyValueStore } from '../storage/key-value-store'
import { tellSuccess, tellUser } from '../storage/tell-user'
import { setUnsaved } from '../storage/unsaved-work'
import { clamp } from '../values/numbers'
import { isPlainObject, mapValues } from '../values/records'
import type { AppStore, Persistor } from './access'
import { createLegacyRootState } from './intents'
import { type LoadedState, loadState } from './load-state'
import { applyChanges, type Changes, mergeChanges, parseChanges } from './merge-changes'
import { RecordWriter, type SavedChange } from './record-writer'
import { reducerRegistry } from './reducers'
import type { RootState } from './root-state'
import { fromSavedForm, isAsStored, tellDamage, toSavedForm, whenLoadedLate } from './saved-forms'
import { type Change, findChangedRecords, type StateKeys } from './saved-records'
import { STATE_VERSION, versionOf } from './saved-versions'
import { sliceRegistry } from './slices'
import { getAtPath, setAtPath } from './state-paths'
import { getRules, resolvePersist, setRules } from './state-rules'
import type { StateDatabase } from './stored-records'

type Tree = Record<string, unknown>

/** A crash costs the changes of the last moment: that is as short as it can be without saving all the time. */
const MIN_SAVE_DELAY_MS = 50
const MAX_SAVE_DELAY_MS = 400
/** Between two saves, so many times as long as the one before took. */
const SAVE_PAUSE = 5
const RETRY_DELAY_MS = 10_000
/** What the user is told about when it fails */
const SAVING = 'saving'

const REHYDRATE = 'persist/REHYDRATE'
reducerRegistry.set(REHYDRATE, [(_, state) => state as RootState])

const saveVersion = { save: ({ version }: NonNullable<RootState['_persist']>) => ({ version }) }
setRules('_persist', resolvePersist(saveVersion, { version: STATE_VERSION, rehydrated: false }), 'window')

function describeFailure(failure: unknown): string {
  return isFullDisk(failure)
    ? 'This device has no space left, so your latest changes are not saved. Free some space and keep this page open.'
    : 'Your latest changes could not be saved on this device. Keep this page open; it tries again.'
}

/** The state and its stored form as of the last save */
interface Saved {
  readonly state: Partial<RootState>
  readonly form: Tree
  /** When the state was as it is here */
  readonly time: number
}

const NOTHING_SAVED: Saved = { state: {}, form: {}, time: 0 }

function collectChanges(saved: Saved, state: RootState, waiting: ReadonlySet<string>) {
  const form: Tree = { ...saved.form }
  const changes: Change[] = []
  for (const key of new Set([...Object.keys(saved.state), ...Object.keys(state)])) {
    const value = state[key as keyof RootState]
    if (value === saved.state[key as keyof RootState] || isAsStored(value, saved.form[key])) continue
    // What waits for its owner is in its stored form.
    form[key] = waiting.has(key) && !getRules(key) ? value : toSavedForm(key, value)
    for (const change of findChangedRecords(key, saved.form[key], form[key])) changes.push(change)
  }
  return { state, form, changes, time: Date.now() }
}

/** What was saved, with what has changed since the start of the page, which is newer. */
function joinWithSaved(loaded: LoadedState, current: RootState) {
  const start = createLegacyRootState() as unknown as Tree
  const state: Tree = { ...current }
  const savedState = { ...start }
  /** Root keys whose owner isn't loaded yet */
  const waiting = new Set<string>()
  const leftOut = new Map<string, readonly unknown[]>()
  for (const [key, stored] of Object.entries(loaded.current)) {
    if (key === '_persist') continue
    const rules = getRules(key)
    if (!rules) {
      waiting.add(key)
      state[key] = stored
      savedState[key] = stored === loaded.stored[key] ? stored : undefined
    }
    if (!rules?.persist) continue
    const parsed = fromSavedForm(key, stored)
    if (parsed.leftOut.length > 0) leftOut.set(key, parsed.leftOut)
    const initial = key in start ? start[key] : sliceRegistry.get(key)?.getState({} as RootState)
    const value = parsed.value === undefined ? initial : parsed.value
    const isChanged = state[key] !== undefined && state[key] !== initial
    if (!isChanged) state[key] = value
    else if (isPlainObject(initial)) state[key] = mergeChanges(initial, state[key], value)
    savedState[key] = undefined
  }
  return { state, savedState, waiting, leftOut }
}

/** The places in a root key's value that belong to a document: under its id, or naming it. */
function* placesOf(documentId: string, value: unknown): Generator<StateKeys> {
  if (!isPlainObject(value)) return
  if (documentId in value) yield [documentId]
  for (const [field, inner] of Object.entries(value)) {
    if (field === documentId || !isPlainObject(inner)) continue
    for (const [name, entry] of Object.entries(inner)) {
      if (name === documentId || (isPlainObject(entry) && entry.documentId === documentId)) yield [field, name]
    }
  }
}

/** As if this tab had last saved what is stored of the document. */
function adoptStored(saved: Saved, stored: Tree, documentId: string): Saved {
  const state: Tree = { ...saved.state }
  const form = mapValues(saved.form, (value, key) => {
    const places = [...placesOf(documentId, value), ...(isPlainObject(value) ? placesOf(documentId, stored[key]) : [])]
    if (places.length > 0) state[key] = undefined
    return places.reduce((rest, place) => setAtPath(rest, place, getAtPath(stored[key], place)), value)
  })
  return { ...saved, state, form }
}

/** What another window has saved, and since when it had changed */
interface SavedElsewhere {
  readonly changes: readonly SavedChange[]
  readonly since: number
}

const within = ([key, ...others]: readonly string[], changes: Changes): Changes =>
  key === undefined ? changes : { within: { [key]: within(others, changes) } }

/**
 * Keeps the state in the browser's database: one record per root key, and one per document or page where there is a
 * value for each. Several tabs share the records, and each of them writes only what it changed itself.
 */
export function createPersistor(
  store: AppStore,
  database: StateDatabase = createKeyValueStore('persist:root'),
): Persistor {
  const writer = new RecordWriter(database)
  const inTurn = serialQueue()
  const otherWindows = createTabChannel<{ saved: SavedElsewhere }>(`saved:${database.name}`)

  let saved = NOTHING_SAVED
  /** What was written when the user last left the page */
  let left: { readonly state: Saved; readonly written: Promise<readonly SavedChange[]> } | undefined
  let waiting: Set<string> = new Set()

  let starting: Promise<void> | undefined
  let isPaused = true
  let timer: ReturnType<typeof setTimeout> | undefined
  let saveDelay = MIN_SAVE_DELAY_MS
  let isFailing = false

  function setFailing(isFailingNow: boolean): void {
    if (isFailing && !isFailingNow) tellSuccess(SAVING)
    isFailing = isFailingNow
    setUnsaved('state', isFailing)
  }

  function noteSaved(next: Saved, changes: readonly SavedChange[]): void {
    if (changes.length > 0) otherWindows.emit('saved', { changes, since: saved.time })
    saved = next
    setFailing(false)
  }

  async function saveNow(): Promise<void> {
    while (left) {
      const leaving = left
      const changes = await leaving.written.catch(() => undefined)
      // The user may have come back and left once more.
      if (left !== leaving) continue
      left = undefined
      // Else the same is written once more now.
      if (changes) noteSaved(leaving.state, changes)
    }
    if (isPaused) return
    const start = performance.now()
    const { changes, ...next } = collectChanges(saved, store.getState(), waiting)
    noteSaved(next, changes.length > 0 || writer.hasLeftovers ? await writer.write(changes) : [])
    saveDelay = clamp(SAVE_PAUSE * (performance.now() - start), MIN_SAVE_DELAY_MS, MAX_SAVE_DELAY_MS)
  }
  const save = inTurn(saveNow)

  function schedule(delay = saveDelay): void {
    if (isPaused || timer !== undefined) return
    timer = setTimeout(() => {
      timer = undefined
      saveInBackground()
    }, delay)
  }

  function saveInBackground(): void {
    save().catch((failure) => {
      console.error('Saving the state failed', failure)
      // First, for the message changes the state, too.
      schedule(RETRY_DELAY_MS)
      if (!isFailing) tellUser(describeFailure(failure), SAVING)
      setFailing(true)
    })
  }

  /** The page may be gone after this call. */
  function leaveChanges(): void {
    if (isPaused) return
    const { changes, ...state } = collectChanges(left?.state ?? saved, store.getState(), waiting)
    if (changes.length === 0) return
    const before = left?.written
    const written = writer.leave(changes)
    left = { state, written: before ? Promise.all([before, written]).then((lists) => lists.flat()) : written }
    left.written.catch(() => {})
    saveInBackground()
  }

  function takeOver(loaded: LoadedState): void {
    writer.adopt(loaded)
    const joined = joinWithSaved(loaded, store.getState())
    for (const [key, pieces] of joined.leftOut) writer.setAside([key], JSON.stringify(pieces))
    saved = { state: joined.savedState, form: loaded.stored, time: Date.now() }
    waiting = joined.waiting
    rehydrate(joined.state, Math.max(STATE_VERSION, versionOf(loaded.current)))
    // Only now: the message is part of the state, which has just been replaced.
    tellDamage({ ...loaded, leftOut: joined.leftOut.keys() })
  }

  function rehydrate(state: Tree, version = STATE_VERSION): void {
    const next = { ...state, _persist: { version, rehydrated: true } }
    store.dispatch({ type: REHYDRATE, payload: [next], noBroadcast: true })
  }

  /**
   * Other windows send their actions, but those of a root key whose owner isn't loaded here do nothing. So its stored
   * value follows what they save, until the owner comes; and then once more, if they had changed it before.
   */
  function takeIn({ changes, since }: SavedElsewhere): void {
    const state = store.getState() as unknown as Tree
    if (!(state._persist as RootState['_persist'])?.rehydrated) return
    const next = { ...state }
    for (const { keys, text } of changes) {
      const [key = '', ...inner] = keys
      const isWaiting = !getRules(key)
      const found = parseChanges(text)
      if (!found || (!isWaiting && whenLoadedLate(key) <= since)) continue
      const stored = structuredClone(isWaiting ? next[key] : toSavedForm(key, next[key]))
      const value = applyChanges(within(inner, found), stored)
      next[key] = isWaiting ? value : fromSavedForm(key, value).value
      if (!isWaiting) continue
      waiting.add(key)
      // It is saved already.
      saved = { ...saved, state: { ...saved.state, [key]: value }, form: { ...saved.form, [key]: value } }
    }
    if (Object.keys(next).some((key) => next[key] !== state[key])) {
      store.dispatch({ type: REHYDRATE, payload: [next], noBroadcast: true })
    }
  }

  async function load(): Promise<void> {
    try {
      takeOver(await loadState(database))
    } catch (failure) {
      // The application works without its saved state; the user has been told that the database can't be opened.
      setFailing(true)
      console.error('Loading the state failed', failure)
      // Should it only have been out of reach for a moment, start values must not replace what is saved.
      const state = createLegacyRootState()
      const form = mapValues(state, (value, key) => toSavedForm(key, value))
      saved = { state, form: { ...form, _persist: { version: STATE_VERSION } }, time: 0 }
      rehydrate({ ...store.getState() })
    }
    isPaused = false
    store.subscribe(() => schedule())
    otherWindows.on('saved', ({ value }) => value && takeIn(value))
    database.onDropped(() => {
      // Whoever clears the browser's data keeps what is open.
      saved = NOTHING_SAVED
      schedule()
    })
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
      const { current, stored } = await loadState(database)
      const state = mapValues(current, (value, key) => fromSavedForm(key, value).value) as unknown as RootState
      // In turn, for a save that is under way takes what it began with for saved.
      const takeOver = inTurn(async (documentId: string, change: () => void) => {
        saved = adoptStored(saved, stored, documentId)
        if (left) left = { ...left, state: adoptStored(left.state, stored, documentId) }
        change()
        schedule()
      })
      return { state, takeOver }
    },
    purge: inTurn(async () => {
      await writer.clear()
      // Whoever signs out leaves nothing behind for screens that were never opened.
      const state = { ...store.getState() } as unknown as Tree
      for (const key of waiting) if (!getRules(key)) delete state[key]
      waiting = new Set()
      rehydrate(state)
      const { _persist, ...rest } = store.getState()
      saved = { state: rest, form: {}, time: Date.now() }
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
