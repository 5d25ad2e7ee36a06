import { isPlainObject } from '../values/records'

/** Values that were read from the database are never the same objects as ours. */
const isSame = (a: unknown, b: unknown): boolean =>
  Object.is(a, b) || (Array.isArray(a) && Array.isArray(b) && JSON.stringify(a) === JSON.stringify(b))

/**
 * Joins two versions of a value that grew out of the same base: what `ours` changed wins, all else is as in `theirs`.
 * Objects are joined field by field, everything else is taken whole.
 */
export function mergeChanges(base: unknown, ours: unknown, theirs: unknown): unknown {
  if (isSame(ours, base)) return theirs
  if (!isPlainObject(ours) || !isPlainObject(theirs)) return ours
  const before = isPlainObject(base) ? base : {}
  const result: Record<string, unknown> = { ...theirs }
  for (const key of new Set([...Object.keys(before), ...Object.keys(ours)])) {
    const value = mergeChanges(before[key], ours[key], theirs[key])
    if (value === undefined) delete result[key]
    else result[key] = value
  }
  return result
}
