import { serialQueue } from '../async/calls'
import { isFullDisk } from '../storage/disk-space'
import { createKeyValueStore } from '../storage/key-value-store'
import { tellUser } from '../storage/tell-user'
import { setUnsaved } from '../storage/unsaved-work'
import { clamp } from '../values/numbers'
import { isPlainObject, mapValues } from '../values/records'
import type { AppStore, Persistor } from './access'
import { createLegacyRootState } from './intents'
import { type LoadedState, loadState } from './load-state'
import { mergeChanges } from './merge-changes'
import { persistTransform } from './persist-transform'
import { RecordWriter } from './record-writer'
import { reducerRegistry } from './reducers'
import type { RootState } from './root-state'
import { type Change, findChangedRecords } from './saved-records'
import { sliceRegistry } from './slices'
import type { StateDatabase } from './stored-records'

type Tree = Record<string, unknown>

/** A crash costs the changes of the last moment: that is as short as it can be without saving all the time. */
const MIN_SAVE_DELAY_MS = 50
const MAX_SAVE_DELAY_MS = 400
/** Between two saves, so many times as long as the one before took. */
const SAVE_PAUSE = 5
const RETRY_DELAY_MS = 10_000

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

function describeFailure(failure: unknown): string {
  return isFullDisk(failure)
    ? 'This device has no space left, so your latest changes are not saved. Free some space and keep this page open.'
    : 'Your latest changes could not be saved on this device. Keep this page open; it tries again.'
}

/** The state and its stored form as of the last save */
interface Saved {
  readonly state: Partial<RootState>
  readonly form: Tree
}

function collectChanges(saved: Saved, state: RootState) {
  const form: Tree = { ...saved.form }
  const changes: Change[] = []
  for (const key of new Set([...Object.keys(saved.state), ...Object.keys(state)])) {
    const value = state[key as keyof RootState]
    if (value === saved.state[key as keyof RootState]) continue
    form[key] = persistTransform.save(key, value)
    for (const change of findChangedRecords(key, saved.form[key], form[key])) changes.push(change)
  }
  return { state, form, changes }
}

/** What was saved, with what has changed since the start of the page, which is newer. */
function joinWithSaved(loaded: LoadedState, current: RootState): { state: Tree; savedState: Tree } {
  const start = createLegacyRootState() as unknown as Tree
  const state: Tree = { ...current }
  const savedState = { ...start }
  for (const [key, stored] of Object.entries(loaded.current)) {
    let value: unknown
    try {
      value = persistTransform.load(key, stored)
    } catch (failure) {
      console.error(`The saved "${key}" can't be read`, failure)
      loaded.lost.add(key)
      continue
    }
    const initial = key in start ? start[key] : sliceRegistry.get(key)?.getState({} as RootState)
    const isChanged = state[key] !== undefined && state[key] !== initial
    if (!isChanged) state[key] = value
    else if (isPlainObject(initial)) state[key] = mergeChanges(initial, state[key], value)
    const isAsSaved = state[key] === value && stored === loaded.stored[key]
    savedState[key] = isAsSaved ? value : undefined
  }
  return { state, savedState }
}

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

  let saved: Saved = { state: {}, form: {} }

  let starting: Promise<void> | undefined
  let isPaused = true
  let timer: ReturnType<typeof setTimeout> | undefined
  let saveDelay = MIN_SAVE_DELAY_MS
  let isFailing = false

  function setFailing(isFailingNow: boolean): void {
    isFailing = isFailingNow
    setUnsaved('state', isFailing)
  }

  async function saveNow(): Promise<void> {
    if (isPaused) return
    const start = performance.now()
    const { changes, ...next } = collectChanges(saved, store.getState())
    if (changes.length > 0 || writer.hasLeftovers) await writer.write(changes)
    saved = next
    setFailing(false)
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
      if (!isFailing) tellUser(describeFailure(failure))
      setFailing(true)
    })
  }

  /** The page may be gone after this call. */
  function leaveChanges(): void {
    if (isPaused) return
    const { changes } = collectChanges(saved, store.getState())
    if (changes.length === 0) return
    writer.leave(changes)
    saveInBackground()
  }

  function takeOver(loaded: LoadedState): void {
    writer.adopt(loaded)
    const restored = joinWithSaved(loaded, store.getState())
    saved = { state: restored.savedState, form: loaded.stored }
    rehydrate(restored.state)
    // Only now: the message is part of the state, which has just been replaced.
    tellWhatWasDamaged(loaded)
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
      setFailing(true)
      console.error('Loading the state failed', failure)
      // Should it only have been out of reach for a moment, start values must not replace what is saved.
      const state = createLegacyRootState()
      saved = { state, form: mapValues(state, (value, key) => persistTransform.save(key, value)) }
      rehydrate({ ...store.getState() })
    }
    isPaused = false
    store.subscribe(() => schedule())
    database.onDropped(() => {
      // Whoever clears the browser's data keeps what is open.
      saved = { state: {}, form: {} }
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
      const { current } = await loadState(database)
      const entries = Object.entries(current).map(([key, value]) => [key, persistTransform.load(key, value)])
      return Object.fromEntries(entries) as RootState
    },
    purge: inTurn(async () => {
      await writer.clear()
      saved = { state: store.getState(), form: {} }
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
