import { once } from '../async/calls'
import { UnexpectedError } from '../errors'
import { tellUser } from '../storage/tell-user'
import { getRules } from './state-rules'
import { parseStored } from './stored-values'

/** What a value was loaded from: as long as it is the value, nothing has to be saved. */
const storedForms = new WeakMap<object, unknown>()

export const isAsStored = (value: unknown, stored: unknown): boolean =>
  typeof value === 'object' && value !== null && storedForms.has(value) && storedForms.get(value) === stored

const reported = new Set<string>()

/** The value to store for a root key; nothing when it is not to be stored. */
export function toSavedForm(key: string, value: unknown): unknown {
  const rules = getRules(key)
  if (!rules && !reported.has(key)) {
    reported.add(key)
    UnexpectedError.assertSentry(false, `"${key}" is in the state, but nobody has said whether it is to be saved`)
  }
  return value === undefined ? undefined : rules?.persist?.save(value)
}

/** The value of a root key whose owner is loaded, with the pieces that made no sense. Nothing for what isn't saved. */
export function fromSavedForm(key: string, stored: unknown): { value: unknown; leftOut: readonly unknown[] } {
  const persist = getRules(key)?.persist
  if (!persist) return { value: undefined, leftOut: [] }
  const result = parseStored(persist.load, stored)
  if (result.leftOut.length === 0 && typeof result.value === 'object' && result.value !== null) {
    storedForms.set(result.value, stored)
  }
  return result
}

const loadedLate = new Map<string, number>()

/** When the code of a root key was loaded, if that was after the saved state. */
export const whenLoadedLate = (key: string): number => loadedLate.get(key) ?? 0

/**
 * For a root key whose code comes after the saved state: what was stored of it has waited in the state. It is parsed when
 * it is asked for, or else as soon as the owner's whole file has run: before, the file may lack what parsing needs.
 */
export function loadLate<T>(key: string, stored: unknown, take: (value: T | undefined) => void): () => T | undefined {
  loadedLate.set(key, Date.now())
  const load = once(() => {
    const { value, leftOut } = fromSavedForm(key, stored)
    if (leftOut.length > 0) queueMicrotask(() => tellDamage({ leftOut: [key] }))
    return value as T | undefined
  })
  if (stored !== undefined) queueMicrotask(() => take(load()))
  return load
}

/** How the user knows what a root key holds. */
const CONTENT_NAMES: Readonly<Record<string, string>> = {
  canvasAnnotationsCollection: 'markups',
  canvasHistory: 'undo steps',
  canvasTabs: 'open tabs',
  canvasTools: 'tools',
  documents: 'the list of documents',
  documentsPages: 'pages',
  bookmarks: 'bookmarks',
  documentLayers: 'layers',
}

const listContents = (rootKeys: Iterable<string>): string =>
  [...new Set([...rootKeys].map((key) => CONTENT_NAMES[key] ?? 'settings'))].join(', ')

interface Damage {
  /** Root keys of which an older copy was found, of which nothing was found, and of which pieces were left out */
  readonly restored?: Iterable<string>
  readonly lost?: Iterable<string>
  readonly leftOut?: Iterable<string>
}

export function tellDamage({ restored = [], lost = [], leftOut = [] }: Damage): void {
  const sentences = Object.entries({
    'Brought back as they were before your last changes': listContents(restored),
    Lost: listContents(lost),
    'Damaged pieces were left out of': listContents(leftOut),
  }).flatMap(([what, contents]) => (contents ? [`${what}: ${contents}.`] : []))
  if (sentences.length === 0) return
  tellUser(['Some of the data that this device keeps was damaged.', ...sentences, 'All else is here.'].join(' '))
}
