import { isPlainObject, mapValues } from '../values/records'
import { createLegacyRootState } from './intents'
import type { LoadedState } from './load-state'
import { applyChanges, type Changes, mergeChanges, parseChanges } from './merge-changes'
import type { SavedChange } from './record-writer'
import type { RootState } from './root-state'
import { fromSavedForm, isAsStored, toSavedForm, whenLoadedLate } from './saved-forms'
import { type Change, findChangedRecords, type StateKeys, type Tree } from './saved-records'
import { sliceRegistry } from './slices'
import { getAtPath, setAtPath } from './state-paths'
import { getRules } from './state-rules'

/** The state and its stored form as of the last save */
export interface Saved {
  readonly state: Partial<RootState>
  readonly form: Tree
  /** When the state was as it is here */
  readonly time: number
}

export const NOTHING_SAVED: Saved = { state: {}, form: {}, time: 0 }

export function collectChanges(saved: Saved, state: RootState, waiting: ReadonlySet<string>) {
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
export function joinWithSaved(loaded: LoadedState, current: RootState) {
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
export function adoptStored(saved: Saved, stored: Tree, documentId: string): Saved {
  const state: Tree = { ...saved.state }
  const form = mapValues(saved.form, (value, key) => {
    const places = [...placesOf(documentId, value), ...(isPlainObject(value) ? placesOf(documentId, stored[key]) : [])]
    if (places.length > 0) state[key] = undefined
    return places.reduce((rest, place) => setAtPath(rest, place, getAtPath(stored[key], place)), value)
  })
  return { ...saved, state, form }
}

/** What another window has saved, and since when it had changed */
export interface SavedElsewhere {
  readonly changes: readonly SavedChange[]
  readonly since: number
}

const within = ([key, ...others]: readonly string[], changes: Changes): Changes =>
  key === undefined ? changes : { within: { [key]: within(others, changes) } }

/**
 * Other windows send their actions, but those of a root key whose owner isn't loaded here do nothing. So its stored value
 * follows what they save, until the owner comes; and then once more, if they had changed it before. Gives the values that
 * have changed, and among them those that still wait.
 */
export function takeFromElsewhere(state: Tree, { changes, since }: SavedElsewhere): { changed: Tree; waiting: Tree } {
  const [changed, waiting]: [Tree, Tree] = [{}, {}]
  for (const { keys, text } of changes) {
    const [key = '', ...inner] = keys
    const isWaiting = !getRules(key)
    const found = parseChanges(text)
    if (!found || (!isWaiting && whenLoadedLate(key) <= since)) continue
    const current = key in changed ? changed[key] : state[key]
    const stored = structuredClone(isWaiting ? current : toSavedForm(key, current))
    const value = applyChanges(within(inner, found), stored)
    changed[key] = isWaiting ? value : fromSavedForm(key, value).value
    if (isWaiting) waiting[key] = value
  }
  return { changed, waiting }
}
