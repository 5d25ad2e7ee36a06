/** Stands for "no members" wherever the same value must stay identical between calls. */
export const EMPTY_OBJECT: Readonly<Record<never, never>> = Object.freeze({})

/** Compares inherited members too. */
export function shallowEqualObjects(a: object, b: object): boolean {
  const includes = (whole: object, part: object) => {
    for (const key in part) if (Reflect.get(whole, key) !== Reflect.get(part, key)) return false
    return true
  }
  return a === b || (includes(b, a) && includes(a, b))
}

/** For keys from outside, such as an address: what every object inherits, say under "__proto__", is no record. */
export function ownValue<T>(
  records: Readonly<Record<string, T>> | null | undefined,
  key: string | null | undefined,
): T | undefined {
  return records && typeof key === 'string' && Object.hasOwn(records, key) ? records[key] : undefined
}

export function omitByValue<T extends object>(record: T, value: unknown): Partial<T> {
  return Object.fromEntries(Object.entries(record).filter(([, member]) => member !== value)) as Partial<T>
}

export function withoutKeys<T>(records: Readonly<Record<string, T>>, keys: Iterable<string>): Record<string, T> {
  const gone = new Set(keys)
  return Object.fromEntries(Object.entries(records).filter(([key]) => !gone.has(key)))
}

export const pick = <T extends object, Name extends keyof T>(record: T, names: readonly Name[]): Pick<T, Name> =>
  Object.fromEntries(names.map((name) => [name, record[name]])) as Pick<T, Name>

export function mapValues<T extends object, R>(
  record: T,
  fn: (value: T[keyof T], key: keyof T, record: T) => R,
): { [Key in keyof T]: R } {
  const entries = Object.entries(record) as [keyof T, T[keyof T]][]
  return Object.fromEntries(entries.map(([key, value]) => [key, fn(value, key, record)])) as { [Key in keyof T]: R }
}

/** Neither a list nor an object of some class: what JSON writes between braces. */
export function isPlainObject(value: unknown): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null) return false
  const prototype = Object.getPrototypeOf(value)
  // Not compared with Object.prototype: each frame has its own.
  return prototype === null || Object.getPrototypeOf(prototype) === null
}

/** Lays one record over another, key by key at every level; lists and other values replace what lies below. */
export function mergeDeep<T extends object>(below: T, above: object): T {
  const merged = new Map<string, unknown>(Object.entries(below))
  for (const [key, value] of Object.entries(above)) {
    const old = merged.get(key)
    merged.set(key, isPlainObject(old) && isPlainObject(value) ? mergeDeep(old, value) : value)
  }
  return Object.fromEntries(merged) as T
}

export const recordsById = <T extends { readonly id: string }>(list: readonly T[]): Record<string, T> =>
  Object.fromEntries(list.map((record) => [record.id, record]))
