import { getLocalStorageItem, setLocalStorageItem } from '@/core/storage/local-storage'
import type { Thunk } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { ownValue } from '@/core/values/records'
import {
  profileConfirmRecoveryEmail,
  profileV2Path,
  userClaimAnonymousPath,
  userPath,
  userSettingsPath,
  userStatisticsPath,
} from './endpoints'
import { httpDelete, httpGet, httpPost, httpPostBodyOnly } from './http-client'

type Fields = Record<string, unknown>

/** @public */
export const fetchUserStatistics = httpGet<{ statistics: Fields }>(userStatisticsPath)
export const fetchUserSettings = httpGet<{ settings: Fields }>(userSettingsPath)
export const saveUserSettings = httpPostBodyOnly<unknown, { settings: Fields }>(userSettingsPath)
export const fetchProfile = httpGet<Fields>(profileV2Path)
/** Here, first and last name are called `givenName` and `familyName`. */
export const saveProfile = httpPostBodyOnly<unknown, Fields>(profileV2Path)
export const resendRecoveryEmailConfirmation = httpPostBodyOnly(profileConfirmRecoveryEmail)
export const deleteAccount = httpDelete(userPath)
export const claimAnonymousDocuments = httpPost<unknown, { userId: string; secret: string }>(userClaimAnonymousPath)

/** The share link through which this browser came to a document without an account. */
export interface ConsumedLink {
  token: string
  documentId: string
}
type ConsumedLinks = Readonly<Record<string, ConsumedLink>>

const LINKS_KEY = 'consumedLinks'

function readConsumedLinks(): ConsumedLinks {
  try {
    const links: unknown = JSON.parse(getLocalStorageItem(LINKS_KEY, '{}'))
    return typeof links === 'object' && links !== null ? (links as ConsumedLinks) : {}
  } catch {
    return {}
  }
}

function writeConsumedLinks(links: ConsumedLinks): void {
  setLocalStorageItem(LINKS_KEY, JSON.stringify(links))
}

export function findConsumedLink(token: string): ConsumedLink | undefined {
  return Object.values(readConsumedLinks()).find((link) => link.token === token)
}

/** @public */
export function isLinkConsumed(token: string): boolean {
  return findConsumedLink(token) !== undefined
}

export function getConsumedLink(documentId: string): ConsumedLink | undefined {
  return ownValue(readConsumedLinks(), documentId)
}

export function addConsumedLink(token: string, documentId: string): void {
  writeConsumedLinks({ ...readConsumedLinks(), [documentId]: { token, documentId } })
}

export function removeConsumedLink(documentId: string): void {
  const { [documentId]: _removed, ...others } = readConsumedLinks()
  writeConsumedLinks(others)
}

export function clearConsumedLinks(): void {
  writeConsumedLinks({})
}

/** Resolves to what the state already holds, and fetches only what it lacks. @public */
export function selectOrFetch<Args extends unknown[], Value, Result = Value>(
  select: (...args: Args) => (state: RootState) => Value | null | undefined,
  fetch: (...args: Args) => Thunk<Result | Promise<Result>>,
  map: (value: Value, state: RootState, args: Args) => Result = (value) => value as unknown as Result,
) {
  return (...args: Args): Thunk<Promise<Result>> =>
    async (dispatch, getState) => {
      const value = select(...args)(getState())
      return value ? map(value, getState(), args) : dispatch(fetch(...args))
    }
}

/** @public */
export function joinFields<Field extends string>(fields: readonly Field[], separator = '/') {
  return (record: Readonly<Record<Field, unknown>>): string => fields.map((field) => record[field]).join(separator)
}
