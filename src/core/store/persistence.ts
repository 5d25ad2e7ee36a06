import { createDeferred, serialQueue } from '../async/calls'
import { onSavingAtLeaving } from '../messaging/leaving'
import { createTabChannel } from '../messaging/tab-channel'
import { createKeyValueStore } from '../storage/key-value-store'
import { mapValues } from '../values/records'
import type { AppStore, Persistor } from './access'
import { createLegacyRootState } from './intents'
import {
  adoptStored,
  collectChanges,
  joinWithSaved,
  NOTHING_SAVED,
  type Saved,
  type SavedElsewhere,
  takeFromElsewhere,
} from './last-save'
import { type LoadedState, loadState } from './load-state'
import { RecordWriter, type SavedChange } from './record-writer'
import { reducerRegistry } from './reducers'
import type { RootState } from './root-state'
import { SaveSchedule } from './save-schedule'
import { fromSavedForm, tellDamage, toSavedForm } from './saved-forms'
import type { Tree } from './saved-records'
import { STATE_VERSION, versionOf } from './saved-versions'
import { getRules, resolvePersist, setRules } from './state-rules'
import type { StateDatabase } from './stored-records'

const REHYDRATE = 'persist/REHYDRATE'
reducerRegistry.set(REHYDRATE, [(_, state) => state as RootState])

const saveVersion = { save: ({ version }: NonNullable<RootState['_persist']>) => ({ version }) }
setRules('_persist', resolvePersist(saveVersion, { version: STATE_VERSION, rehydrated: false }), 'window')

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
  const loaded = createDeferred()

  function noteSaved(next: Saved, changes: readonly SavedChange[]): void {
    if (changes.length > 0) otherWindows.emit('saved', { changes, since: saved.time })
    saved = next
    schedule.setFailing(false)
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
    if (schedule.isPaused) return
    const start = performance.now()
    const { changes, ...next } = collectChanges(saved, store.getState(), waiting)
    noteSaved(next, changes.length > 0 || writer.hasLeftovers ? await writer.write(changes) : [])
    schedule.noteDuration(performance.now() - start)
  }
  const save = inTurn(saveNow)
  const schedule = new SaveSchedule(save)

  /** The page may be gone after this call. */
  function leaveChanges(): void {
    if (schedule.isPaused) return
    const { changes, ...state } = collectChanges(left?.state ?? saved, store.getState(), waiting)
    if (changes.length === 0) return
    const before = left?.written
    const written = writer.leave(changes)
    left = { state, written: before ? Promise.all([before, written]).then((lists) => lists.flat()) : written }
    left.written.catch(() => {})
    schedule.saveInBackground()
  }

  function beginWith(loaded: LoadedState): void {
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

  function takeIn(news: SavedElsewhere): void {
    const state = store.getState() as unknown as Tree
    if (!(state._persist as RootState['_persist'])?.rehydrated) return
    const { changed, waiting: stored } = takeFromElsewhere(state, news)
    for (const key of Object.keys(stored)) waiting.add(key)
    // These are saved already.
    saved = { ...saved, state: { ...saved.state, ...stored }, form: { ...saved.form, ...stored } }
    if (Object.keys(changed).some((key) => changed[key] !== state[key])) {
      store.dispatch({ type: REHYDRATE, payload: [{ ...state, ...changed }], noBroadcast: true })
    }
  }

  async function load(): Promise<void> {
    try {
      beginWith(await loadState(database))
    } catch (failure) {
      // The application works without its saved state; the user has been told that the database can't be opened.
      schedule.setFailing(true)
      console.error('Loading the state failed', failure)
      // Should it only have been out of reach for a moment, start values must not replace what is saved.
      const state = createLegacyRootState()
      const form = mapValues(state, (value, key) => toSavedForm(key, value))
      saved = { state, form: { ...form, _persist: { version: STATE_VERSION } }, time: 0 }
      rehydrate({ ...store.getState() })
    }
    schedule.isPaused = false
    store.subscribe(() => schedule.saveSoon())
    otherWindows.on('saved', ({ value }) => value && takeIn(value))
    database.onDropped(() => {
      // Whoever clears the browser's data keeps what is open.
      saved = NOTHING_SAVED
      schedule.saveSoon()
    })
    onSavingAtLeaving(leaveChanges)
    schedule.saveSoon()
    loaded.resolve()
  }

  /** What other tabs have saved is changed there, without taking it over: this one may have documents open. */
  async function forgetNow(change: (state: RootState) => RootState): Promise<void> {
    const { _persist } = store.getState()
    const collectAll = (state: Tree, known: ReadonlySet<string>) =>
      collectChanges(NOTHING_SAVED, { ...change(state as unknown as RootState), _persist }, known)
    try {
      await writer.replaceAll((loaded) => {
        const stored = joinWithSaved(loaded, createLegacyRootState())
        return collectAll(stored.state, stored.waiting).changes
      })
    } finally {
      // In the same moment, or the next save would bring it back.
      const before: Tree = saved.state
      const state = mapValues(store.getState(), (value, key) => (before[key] === undefined ? value : before[key]))
      saved = collectAll(state, waiting)
      rehydrate({ ...change(store.getState()) }, _persist?.version)
    }
  }

  const toState = ({ current }: LoadedState) =>
    mapValues(current, (value, key) => fromSavedForm(key, value).value) as unknown as RootState

  return {
    start() {
      starting ??= load()
      return starting
    },
    whenLoaded: loaded.promise,
    flush: save,
    async read() {
      await save()
      const loaded = await loadState(database)
      const { stored } = loaded
      // In turn, for a save that is under way takes what it began with for saved.
      const takeOver = inTurn(async (documentId: string, change: () => void) => {
        saved = adoptStored(saved, stored, documentId)
        if (left) left = { ...left, state: adoptStored(left.state, stored, documentId) }
        change()
        schedule.saveSoon()
      })
      return { state: toState(loaded), takeOver }
    },
    readSaved: async () => toState(await loadState(database)),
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
    forget: inTurn(async (change) => {
      try {
        // Pages that were closed may have left something outside of the database.
        writer.adopt(await loadState(database))
        await saveNow()
      } finally {
        await forgetNow(change)
      }
    }),
    stop() {
      schedule.isPaused = true
    },
  }
}
