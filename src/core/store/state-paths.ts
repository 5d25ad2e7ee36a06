type Path = string | readonly string[]
type Fields = Record<string, unknown>

const keysOf = (path: Path): readonly string[] => (typeof path === 'string' ? path.split('.') : path)

/** The value at the end of the path, or the first empty value met on the way. */
export function getAtPath<T = unknown>(root: unknown, path: Path): T {
  let value = root
  for (const key of keysOf(path)) {
    if (!value) break
    value = (value as Fields)[key]
  }
  return value as T
}

/** A new root with a new value at the path. Only the objects on the path are copied; all else keeps its identity. */
export function updateAtPath<R, T = unknown>(root: R, path: Path, update: (value: T) => unknown): R {
  const keys = keysOf(path)
  const result = { ...root } as Fields
  let current = result
  for (const key of keys.slice(0, -1)) {
    const copy = { ...(current[key] as Fields | undefined) }
    current[key] = copy
    current = copy
  }
  const last = keys.at(-1)
  if (last !== undefined) current[last] = update(current[last] as T)
  return result as R
}

export function setAtPath<R>(root: R, path: Path, value: unknown): R {
  return updateAtPath(root, path, () => value)
}

export interface StatePath<T, A extends unknown[]> {
  get: (state: unknown, ...args: A) => T
  set: <R>(state: R, ...args: [...A, value: T]) => R
  update: <R>(state: R, ...args: [...A, update: (value: T) => T]) => R
}

/**
 * Reads, sets and updates one place in the state. The place may depend on arguments; the path function receives the
 * value or the update function behind them, too.
 */
export function statePath<T, A extends unknown[] = []>(
  path: Path | ((...args: A) => Path),
): [get: StatePath<T, A>['get'], set: StatePath<T, A>['set'], update: StatePath<T, A>['update']] {
  const pathFor = (args: unknown[]): Path => (typeof path === 'function' ? path(...(args as A)) : path)
  return [
    (state, ...args) => getAtPath<T>(state, pathFor(args)),
    (state, ...args) => setAtPath(state, pathFor(args), args.at(-1)),
    (state, ...args) => updateAtPath(state, pathFor(args), args.at(-1) as (value: T) => T),
  ]
}

export const identity = <T>(value: T): T => value

/** Maps each item's key to its value. Items without a key are left out; the later of two with one key stays. */
export function indexBy<T, V = T>(
  list: readonly T[],
  keyOf: (item: T, index: number) => string | number | null | undefined = identity as never,
  valueFor: (item: T, key: string | number, index: number) => V = identity as never,
): Record<string, V> {
  const result: Record<string, V> = {}
  list.forEach((item, index) => {
    const key = keyOf(item, index)
    if (key) result[key] = valueFor(item, key, index)
  })
  return result
}
