import { type Check, isListOf, isNumber } from '@/core/values/checks'
import { omitByValue } from '@/core/values/records'
import { invalid } from './failures'

const DOCUMENT_ID = /^[A-Za-z0-9-]{32,36}$/
const ID = /^[\w-]{1,100}$/

export const isDocumentId: Check = (value) => typeof value === 'string' && DOCUMENT_ID.test(value)
export const isId: Check = (value) => typeof value === 'string' && ID.test(value)
export const isShortText =
  (most: number): Check =>
  (value) =>
    typeof value === 'string' && value.length <= most
export const isTitle: Check = (value) => typeof value === 'string' && value.trim() !== '' && value.length <= 255

/** In characters of JSON. A document has thousands of such records: all are read at once, and small changes add up. */
export const isShortRecord =
  (check: Check, most = 10_000): Check =>
  (value) =>
    check(value) && JSON.stringify(value).length <= most

/** What a call leaves out stays as it is stored; null takes a field away. What comes of it must fit as a whole. */
export function withChange<T extends object>(stored: object | undefined, change: Partial<T>, isSound: Check): T {
  const changed = omitByValue({ ...stored, ...change }, null)
  if (!isSound(changed)) throw invalid('The request has another form than expected.')
  return changed as T
}

/** What needn't be there */
export const maybe =
  (check: Check): Check =>
  (value) =>
    value === undefined || value === null || check(value)

export const isBox: Check = (value) => isListOf(isNumber)(value) && (value as number[]).length === 4
