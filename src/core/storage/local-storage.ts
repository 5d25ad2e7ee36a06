import { visitToken } from '../messaging/visit'

// Browsers throw on the very property when the user has blocked storage; workers have none.
function findLocalStorage(): Storage | undefined {
  if (visitToken) return undefined
  try {
    return globalThis.localStorage ?? undefined
  } catch {
    return undefined
  }
}

const storage = findLocalStorage()

/** An empty text counts as nothing stored. */
export function getLocalStorageItem(key: string): string | null
export function getLocalStorageItem<Fallback>(key: string, fallback: Fallback): string | Fallback
export function getLocalStorageItem(key: string, fallback: unknown = null): unknown {
  return storage?.getItem(key) || fallback
}

/** Returns the value, also when it could not be stored: these are conveniences, never the only copy. */
export function setLocalStorageItem<Value extends string | number | boolean>(key: string, value: Value): Value {
  try {
    storage?.setItem(key, String(value))
  } catch (failure) {
    console.warn(`"${key}" was not kept in the browser's storage`, failure)
  }
  return value
}

export function removeLocalStorageItem(key: string): void {
  storage?.removeItem(key)
}

export const getLocalStorageKeys = (start: string): string[] =>
  Object.keys(storage ?? {}).filter((key) => key.startsWith(start))

type KeyOperations = [
  get: <Fallback = null>(fallback?: Fallback) => string | Fallback,
  set: <Value extends string | number | boolean>(value: Value) => Value,
  remove: () => void,
]

/** The three operations bound to a key, by name or as a triple. */
export function localStorageKey(key: string) {
  const operations: KeyOperations = [
    <Fallback = null>(fallback = null as Fallback) => getLocalStorageItem(key, fallback),
    (value) => setLocalStorageItem(key, value),
    () => removeLocalStorageItem(key),
  ]
  const [get, set, remove] = operations
  return Object.assign(operations, { get, set, remove })
}
