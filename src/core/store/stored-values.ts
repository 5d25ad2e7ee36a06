import type { Check } from '../values/checks'
import { isPlainObject, mapValues } from '../values/records'

// What the device keeps may be damaged, or come from a version with a fault. One bad piece must not lock all else away:
// it is left out and set aside, and the rest opens.

let leftOut: unknown[] = []

/** For whoever parses a stored value: this piece of it makes no sense and is not taken over. */
export const leaveOut = (piece: unknown): void => void leftOut.push(piece)

/** Parses a stored value and tells which pieces of it were left out; all of it, when it can't be parsed. */
export function parseStored<T>(parse: (stored: unknown) => T, stored: unknown) {
  leftOut = []
  try {
    return { value: parse(stored), leftOut }
  } catch (failure) {
    console.error('A stored value can’t be read', failure)
    return { value: undefined, leftOut: [stored] }
  }
}

const kindOf = (value: unknown): string => (Array.isArray(value) ? 'list' : typeof value)

/**
 * The stored value as far as it is of the same kind as the start value, field by field; what is missing or makes no sense
 * begins anew. Whatever has no start value is taken as it is. The same object when nothing had to change.
 */
export function likeStart<T>(start: T, stored: unknown): T {
  if (stored === undefined) return start
  if (start === undefined || start === null) return stored as T
  if (stored === null) return start
  if (kindOf(stored) !== kindOf(start)) {
    leaveOut(stored)
    return start
  }
  if (!isPlainObject(start) || !isPlainObject(stored)) return stored as T
  const fitted: Record<string, unknown> = mapValues(start, (value, name) => likeStart(value, stored[String(name)]))
  const isSame = Object.entries(fitted).every(([name, value]) => stored[name] === value)
  return (isSame ? stored : { ...stored, ...fitted }) as T
}

/** The stored value if it passes the check, else the start value. */
export const checkedOr =
  <T>(start: T, check: Check) =>
  (stored: unknown): T => {
    if (check(stored)) return stored as T
    leaveOut(stored)
    return start
  }

/**
 * Each record that makes sense, by its id: all but those for which parsing gives nothing. The same object when all do and
 * none was changed by parsing.
 */
export function soundRecords<T>(
  records: unknown,
  parse: (record: unknown, id: string) => T | undefined,
): Readonly<Record<string, T>> {
  if (!isPlainObject(records)) {
    leaveOut(records)
    return {}
  }
  // Copied only when something is wrong: there may be thousands of markups.
  let sound: Record<string, T> | undefined
  for (const id of Object.keys(records)) {
    const record = records[id]
    // What every object inherits can be nobody's id.
    const parsed = id in {} ? undefined : parse(record, id)
    if (parsed === record && parsed !== undefined) continue
    sound ??= { ...(records as Record<string, T>) }
    if (parsed === undefined) {
      leaveOut(record)
      delete sound[id]
    } else sound[id] = parsed
  }
  return sound ?? (records as Record<string, T>)
}

export const soundItems = <T>(items: readonly unknown[], parse: (item: unknown) => T | undefined): readonly T[] =>
  Object.values(soundRecords({ ...items }, parse))

/** For what may also be empty. */
export const orNull =
  <T>(parse: (stored: unknown) => T) =>
  (stored: unknown): T | null =>
    stored === null ? null : parse(stored)

/** Gives nothing for a value that doesn't pass. */
export const checked =
  <T>(check: Check) =>
  (stored: unknown): T | undefined =>
    check(stored) ? (stored as T) : undefined

/**
 * Parses a record by a check for each field: what makes no sense is missing afterwards. Nothing when that leaves out an
 * essential field. What is empty or unknown here stays as it is.
 */
export const recordParser =
  <T extends object>(checks: Readonly<Record<string, Check>>, ...essential: (keyof T & string)[]) =>
  (stored: unknown): T | undefined => {
    if (!isPlainObject(stored)) return undefined
    let record = stored
    for (const name of Object.keys(stored)) {
      const value = stored[name]
      // What every object inherits is the name of no field.
      const check = name in {} ? () => false : checks[name]
      if (value === null || value === undefined || !check || check(value)) continue
      if (record === stored) record = { ...stored }
      leaveOut({ [name]: value })
      delete record[name]
    }
    return essential.some((name) => record[name] === undefined || record[name] === null) ? undefined : (record as T)
  }
