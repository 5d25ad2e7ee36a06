import { isPlainObject } from './records'

/** Whether a value that came from outside is of the kind that is expected. */
export type Check = (value: unknown) => boolean

/** A check for every field of a record: a new field doesn't compile until it has one. */
export type Checks<T> = { readonly [Key in keyof T]-?: Check }

export const isText: Check = (value) => typeof value === 'string'
export const isNumber: Check = Number.isFinite
export const isFlag: Check = (value) => typeof value === 'boolean'
export const isAnything: Check = () => true
export const isOneOf =
  (...values: readonly unknown[]): Check =>
  (value) =>
    values.includes(value)
export const isListOf =
  (check: Check): Check =>
  (value) =>
    Array.isArray(value) && value.every(check)
export const isMapOf =
  (check: Check): Check =>
  (value) =>
    isPlainObject(value) && Object.values(value).every(check)
/** An object with these fields; it may have others. */
export function hasFields(checks: Readonly<Record<string, Check>>): Check {
  // Once, for there may be millions of points to check.
  const entries = Object.entries(checks)
  return (value) => isPlainObject(value) && entries.every(([name, check]) => check(value[name]))
}

export const isGiven = (value: unknown): boolean => value !== undefined && value !== null
