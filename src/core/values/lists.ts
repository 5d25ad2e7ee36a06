import { UnexpectedError } from '../errors'
import { clamp } from './numbers'

/** Stands for "no items" wherever the same value must stay identical between calls. */
export const EMPTY_ARRAY: readonly never[] = Object.freeze([])

type Falsy = false | 0 | 0n | '' | null | undefined

export function isTruthy<T>(value: T): value is Exclude<T, Falsy> {
  return Boolean(value)
}

export function isNonEmpty<T>(list: readonly T[]): list is readonly [T, ...T[]] {
  return list.length > 0
}

export function lastItem<T>(list: readonly T[]): T | undefined {
  return list.at(-1)
}

export function toArray<T>(value: T | readonly T[]): readonly T[] {
  return Array.isArray(value) ? value : [value as T]
}

export function shallowEqualArrays(a: readonly unknown[], b: readonly unknown[]): boolean {
  return a === b || (a.length === b.length && a.every((item, i) => item === b[i]))
}

/** Compares the positions from `start` to before `end`. */
export function rangesEqual(a: readonly unknown[], b: readonly unknown[], start = 0, end = a.length): boolean {
  UnexpectedError.assert(end >= start, 'End index must be greater than startIndex')
  const last = clamp(end, 0, a.length)
  for (let i = clamp(start, 0, a.length); i < last; i += 1) if (a[i] !== b[i]) return false
  return true
}

type Step<T, R> = (item: T, index: number, list: readonly T[]) => R

export function filterMap<T, R>(list: readonly T[], predicate: Step<T, unknown>, mapper: Step<T, R>): R[] {
  const results: R[] = []
  list.forEach((item, i) => {
    if (predicate(item, i, list)) results.push(mapper(item, i, list))
  })
  return results
}

/** Keeps the results that are truthy and pass the predicate, if there is one. */
export function mapFilter<T, R>(
  list: readonly T[],
  mapper: (item: T) => R,
  predicate?: (result: Exclude<R, Falsy>, item: T) => unknown,
): Exclude<R, Falsy>[] {
  const results: Exclude<R, Falsy>[] = []
  for (const item of list) {
    const result = mapper(item)
    if (isTruthy(result) && (!predicate || predicate(result, item))) results.push(result)
  }
  return results
}

/** For lists that end with a count of the items not shown: [what to show, how many are left out]. */
export function truncateList<T>(list: readonly T[], max: number): [readonly T[], number] {
  return list.length > max ? [list.slice(0, max - 1), list.length - max + 1] : [list, 0]
}

/** The groups stand in the order in which they are met, and so do their members. */
export function groupedBy<T, Key>(list: Iterable<T>, keyOf: (item: T) => Key): Map<Key, T[]> {
  const groups = new Map<Key, T[]>()
  for (const item of list) {
    const key = keyOf(item)
    const group = groups.get(key)
    if (group) group.push(item)
    else groups.set(key, [item])
  }
  return groups
}

export function uniqueValues<T>(list: Iterable<T>): T[] {
  return [...new Set(list)]
}
