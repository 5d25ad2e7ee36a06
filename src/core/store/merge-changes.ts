import { deepEqual } from '../values/deep-equal'
import { isPlainObject } from '../values/records'
import { parse } from './stored-records'

/** Values that were read from the database are never the same objects as ours. Long paths mostly differ at once. */
const isSame = (a: unknown, b: unknown): boolean =>
  Object.is(a, b) ||
  (Array.isArray(a) &&
    Array.isArray(b) &&
    a.length === b.length &&
    a.every((value, index) => JSON.stringify(value) === JSON.stringify(b[index])))

/**
 * Joins two versions of a value that grew out of the same base: what `ours` changed wins, all else is as in `theirs`.
 * Objects are joined field by field, everything else is taken whole.
 */
export function mergeChanges(base: unknown, ours: unknown, theirs: unknown): unknown {
  if (isSame(ours, base)) return theirs
  // What another has deleted stays so, unless something was changed in it here.
  if (!isPlainObject(ours) || !isPlainObject(theirs)) return deepEqual(ours, base) ? theirs : ours
  const before = isPlainObject(base) ? base : {}
  const result: Record<string, unknown> = { ...theirs }
  for (const key of new Set([...Object.keys(before), ...Object.keys(ours)])) {
    const value = mergeChanges(before[key], ours[key], theirs[key])
    if (value === undefined) delete result[key]
    else result[key] = value
  }
  return result
}

/**
 * What was changed in a value. An object that was changed inside also comes whole if another tab may have deleted it; of
 * thousands that would be too much, so each of them stays deleted: `ifThere`. Of an object that is gone with all that we
 * knew in it, what another tab has added stays.
 */
export type Changes =
  | { readonly gone: true | readonly string[] }
  | { readonly value: unknown }
  | { readonly within: Readonly<Record<string, Changes>>; readonly value?: unknown; readonly ifThere?: true }

/** A text's box is fitted to its words: with the box of another tab, some of them would be cut off. */
const FITTED_TO_CONTENT = ['bounds', 'matrix', 'geometry']

/** Keys of pages have functions, which no text can hold. */
const isAbsent = (value: unknown): boolean => value === undefined || typeof value === 'function'

/** Nothing when both are the same. */
export function findChanges(base: unknown, ours: unknown): Changes | undefined {
  if (isSame(ours, base) || (isAbsent(ours) && isAbsent(base))) return undefined
  if (isAbsent(ours)) return { gone: true }
  if (!isPlainObject(base) || !isPlainObject(ours)) return { value: ours }
  const within: Record<string, Changes> = {}
  for (const key of Object.keys(base)) if (!(key in ours)) within[key] = { gone: true }
  for (const key of Object.keys(ours)) {
    const changes = findChanges(base[key], ours[key])
    if (changes) within[key] = changes
  }
  if (Object.keys(within).length === 0) return undefined
  if ('content' in within) {
    for (const key of FITTED_TO_CONTENT) if (key in ours) within[key] ??= { value: ours[key] }
  }
  return 'id' in ours ? { within, value: ours } : { within }
}

/** The stored value with the changes. Its objects are changed in place: it must have been read for this. */
export function applyChanges(changes: Changes, stored: unknown): unknown {
  const isObject = isPlainObject(stored)
  if ('gone' in changes) {
    if (changes.gone === true || !isObject) return undefined
    for (const key of changes.gone) delete stored[key]
    return Object.keys(stored).length > 0 ? stored : undefined
  }
  if (!('within' in changes) || (!isObject && 'value' in changes)) {
    return mergeChanges(undefined, changes.value, stored)
  }
  if (!isObject && changes.ifThere) return stored
  const result: Record<string, unknown> = isObject ? stored : {}
  for (const [key, inner] of Object.entries(changes.within)) {
    const value = applyChanges(inner, result[key])
    if (value === undefined) delete result[key]
    else result[key] = value
  }
  return isObject || Object.keys(result).length > 0 ? result : stored
}

const isStoredChanges = (changes: unknown): changes is Changes =>
  isPlainObject(changes) &&
  ('gone' in changes
    ? changes.gone === true || (Array.isArray(changes.gone) && changes.gone.every((key) => typeof key === 'string'))
    : 'within' in changes
      ? isPlainObject(changes.within) && Object.values(changes.within).every(isStoredChanges)
      : 'value' in changes)

/** Nothing for a text that says of no changes. */
export function parseChanges(text: unknown): Changes | undefined {
  const changes = parse(text)
  return isStoredChanges(changes) ? changes : undefined
}
