import { getLocalStorageItem, setLocalStorageItem } from '@/core/storage/local-storage'
import { ownValue } from '@/core/values/records'
import {
  profileConfirmRecoveryEmail,
  profileV2Path,
  userClaimAnonymousPath,
  userDeletedPath,
  userPath,
  userSettingsPath,
} from './endpoints'
import { httpDelete, httpGet, httpGetWith, httpPost, httpPostBodyOnly, jsonHeaders } from './http-client'

type Fields = Record<string, unknown>

/** The tag is that of the folders of tags, which go up as a whole. */
export const fetchUserSettings = httpGet<{ settings: Fields; eTag?: string }>(userSettingsPath)
export const saveUserSettings = httpPostBodyOnly<{ eTag?: string } | null, { settings: Fields }>(userSettingsPath)
export const fetchProfile = httpGet<Fields>(profileV2Path)
/** Here, first and last name are called `givenName` and `familyName`. */
export const saveProfile = httpPostBodyOnly<unknown, Fields>(profileV2Path)
export const resendRecoveryEmailConfirmation = httpPostBodyOnly(profileConfirmRecoveryEmail)
export const deleteAccount = httpDelete(userPath)
/** Whoever's account was deleted elsewhere has no token any more. */
export const fetchAccountEnd = httpGetWith({ headers: jsonHeaders })<{ isDeleted: boolean }>(userDeletedPath)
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
