import { trackEvent } from '@/account/usage-events'
import { hasStatus } from '@/core/errors'
import { DRIVE_IDS, type DriveId, driveAddresses } from '@/core/platform/drive-addresses'
import { getPdfConfig } from '@/core/platform/environment'
import { getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { clearUserData, store } from '@/core/store/store'
import { likeStart, recordParser, soundRecords } from '@/core/store/stored-values'
import { isText } from '@/core/values/checks'
import { driveAccountDisconnectPath, driveAccountRemovePath, driveAccountsPath } from '@/services/endpoints'
import { httpDelete, httpGet } from '@/services/http-client'

/** An account in a drive that the user has connected. Its token stays in memory. */
export interface DriveAccount {
  readonly providerUserId: string
  readonly email: string
  readonly status: 'Active' | 'SessionExpired' | 'Disconnected'
  readonly name?: string
  readonly picture?: string
  /** Which of its vendor's drives it reaches, and where */
  readonly supportingProperties?: Readonly<Record<string, string>>
}

/** As the server sends it */
export interface DriveAccountWithToken extends DriveAccount {
  readonly token: string | null
  readonly expirationUtc: string | null
}

type AccountMap = Readonly<Record<string, DriveAccount>>
type IntegrationsState = Readonly<Record<DriveId, AccountMap>>

declare module '@/core/store/root-state' {
  interface RootState {
    integrations?: IntegrationsState
  }
}

const EMPTY: IntegrationsState = { googledrive: {}, onedrive: {}, dropbox: {} }

const parseAccount = recordParser<DriveAccount>({ providerUserId: isText, email: isText, status: isText } as never)

const slice = defineStore(store, {
  key: 'integrations',
  initialState: EMPTY,
  persist: {
    save: (state) => state,
    load(stored) {
      const accounts = likeStart(EMPTY, stored)
      const sound = DRIVE_IDS.map((id) => [id, soundRecords(accounts[id], parseAccount)])
      return Object.fromEntries(sound) as unknown as IntegrationsState
    },
  },
  reach: 'windows',
})

const setAccounts = slice.defineSliceAction('setAccounts', (state, drive: DriveId, accounts: AccountMap) => ({
  ...state,
  [drive]: accounts,
}))
slice.handleExternalAction(
  clearUserData,
  slice.mapState(() => {
    tokens.clear()
    return EMPTY
  }),
)

export const getDriveAccounts =
  (drive: DriveId) =>
  (state: RootState): AccountMap =>
    slice.getState(state)[drive]

// ---- usage counts ----

interface Use {
  readonly trigger?: string | undefined
  readonly platform?: string | undefined
}

export const tellUse = (
  drive: DriveId,
  event: 'Established' | 'Disconnected' | 'Removed',
  { trigger, platform = 'web' }: Use = {},
): unknown => trackEvent(`QuilloryPDF.3rdPartySync.${event}`, { source: drive, platform, ...(trigger && { trigger }) })

// ---- tokens ----

interface Token {
  readonly token: string
  readonly expires: number
}

/** A minute before its end, a token is no longer worth a download. */
const MARGIN = 60_000
const tokens = new Map<string, Token>()
const tokenKey = (drive: DriveId, id: string) => `${drive}/${id}`

function take(drive: DriveId, { token, expirationUtc, ...account }: DriveAccountWithToken): DriveAccount {
  const key = tokenKey(drive, account.providerUserId)
  if (token) tokens.set(key, { token, expires: Date.parse(expirationUtc ?? '') || Date.now() + 2 * MARGIN })
  else tokens.delete(key)
  return account
}

export function addDriveAccount(drive: DriveId, answer: DriveAccountWithToken): DriveAccount {
  const account = take(drive, answer)
  setAccounts(drive, { ...getDriveAccounts(drive)(getState()), [account.providerUserId]: account })
  return account
}

/** All accounts that the server knows, also those that were connected on another device */
export async function fetchDriveAccounts(drive: DriveId): Promise<readonly DriveAccount[]> {
  const answers = await httpGet<readonly DriveAccountWithToken[]>(driveAccountsPath)({ integration: drive }).catch(
    (failure) => {
      if (hasStatus(failure, 404)) return []
      throw failure
    },
  )
  const accounts = answers.map((answer) => take(drive, answer))
  setAccounts(drive, Object.fromEntries(accounts.map((account) => [account.providerUserId, account])))
  return accounts
}

/** One vendor also names its accounts by their address. */
const findDriveAccount = (drive: DriveId, accounts: AccountMap, key: string): DriveAccount | undefined =>
  accounts[key] ??
  (drive === 'onedrive'
    ? Object.values(accounts).find(({ email }) => email.toLowerCase() === key.toLowerCase())
    : undefined)

/** The user may have withdrawn it at the vendor, who tells so only there. */
async function isGoogleTokenValid(token: string): Promise<boolean> {
  const { tokenInfo } = driveAddresses(getPdfConfig(), 'googledrive')
  try {
    const response = await fetch(tokenInfo, { method: 'POST', body: new URLSearchParams({ access_token: token }) })
    const { error } = await response.json()
    return !error
  } catch (failure) {
    console.warn('Failed to validate Google token', failure)
    return false
  }
}

export interface UsableAccount extends DriveAccount {
  readonly token: string
}

/** The account with a token that works; nothing when its user has to agree again. */
export async function findUsableAccount(drive: DriveId, key: string): Promise<UsableAccount | null> {
  const known = findDriveAccount(drive, getDriveAccounts(drive)(getState()), key)
  const kept = known && tokens.get(tokenKey(drive, known.providerUserId))
  if (known && kept && kept.expires - MARGIN > Date.now()) return { ...known, token: kept.token }
  await fetchDriveAccounts(drive)
  const account = findDriveAccount(drive, getDriveAccounts(drive)(getState()), key)
  const fresh = account && tokens.get(tokenKey(drive, account.providerUserId))
  if (!account || !fresh) return null
  return drive !== 'googledrive' || (await isGoogleTokenValid(fresh.token)) ? { ...account, token: fresh.token } : null
}

// ---- leaving a drive ----

export async function disconnectDriveAccount(drive: DriveId, accountId: string): Promise<void> {
  await httpDelete(driveAccountDisconnectPath)({ integration: drive, accountId })
  tellUse(drive, 'Disconnected')
  tokens.delete(tokenKey(drive, accountId))
  const accounts = getDriveAccounts(drive)(getState())
  const account = accounts[accountId]
  if (account) setAccounts(drive, { ...accounts, [accountId]: { ...account, status: 'Disconnected' } })
}

export async function removeDriveAccount(drive: DriveId, accountId: string): Promise<void> {
  await httpDelete(driveAccountRemovePath)({ integration: drive, accountId }).catch((failure) => {
    if (!hasStatus(failure, 404)) throw failure
  })
  tellUse(drive, 'Removed')
  tokens.delete(tokenKey(drive, accountId))
  const { [accountId]: _removed, ...accounts } = getDriveAccounts(drive)(getState())
  setAccounts(drive, accounts)
}
