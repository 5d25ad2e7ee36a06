import { type Check, isListOf, isNumber } from '@/core/values/checks'

const DOCUMENT_ID = /^[A-Za-z0-9-]{32,36}$/
const ID = /^[\w-]{1,100}$/

export const isDocumentId: Check = (value) => typeof value === 'string' && DOCUMENT_ID.test(value)
export const isId: Check = (value) => typeof value === 'string' && ID.test(value)
export const isShortText =
  (most: number): Check =>
  (value) =>
    typeof value === 'string' && value.length <= most
export const isTitle: Check = (value) => typeof value === 'string' && value.trim() !== '' && value.length <= 255

/** What needn't be there */
export const maybe =
  (check: Check): Check =>
  (value) =>
    value === undefined || value === null || check(value)

export const isBox: Check = (value) => isListOf(isNumber)(value) && (value as number[]).length === 4
