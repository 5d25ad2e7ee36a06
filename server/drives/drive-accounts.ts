import type { DriveId } from '@/core/platform/drive-addresses'
import { keptItems } from '../collections/kept-items'
import type { Database, Queries } from '../database/database'
import { changeAccount } from '../identity/account-changes'
import { createSeal } from '../identity/secrets'
import type { Settings } from '../settings'
import { type Drive, DriveFailure, type DriveProfile, type DriveTokens } from './vendors'

/** Renewed so long before they end: a large file takes its time. */
const MARGIN = 5 * 60_000

/** Nothing when the drive says that the user has to agree again */
async function renew(drive: Drive, { refreshToken }: DriveTokens): Promise<DriveTokens | null> {
  if (!refreshToken) return null
  try {
    const answer = await drive.renew(refreshToken)
    // Not every vendor sends it again.
    return { ...answer, refreshToken: answer.refreshToken ?? refreshToken }
  } catch (failure) {
    if (failure instanceof DriveFailure) return null
    throw failure
  }
}

interface StoredAccount extends DriveProfile {
  readonly drive: DriveId
  readonly status: 'Active' | 'SessionExpired' | 'Disconnected'
  /** Sealed: a copy of the database opens nobody's drive. */
  readonly tokens: string | null
}

/** The accounts in other people's drives that somebody has connected */
export function driveAccounts(db: Database, settings: Settings, userId: string, id: DriveId) {
  const seal = createSeal(settings.key('drive tokens'))
  const itemId = (providerUserId: string) => `${id}/${providerUserId}`
  const itemsOf = (queries: Queries) => keptItems<StoredAccount>(queries, userId, 'drive account')
  const items = itemsOf(db)
  const openTokens = ({ tokens }: StoredAccount) => (tokens ? (JSON.parse(seal.open(tokens)) as DriveTokens) : null)

  /** Changes the account as it is stored now; one that was removed stays away. */
  const change = (providerUserId: string, make: (stored: StoredAccount) => StoredAccount) =>
    changeAccount(db, userId, async (transaction) => {
      const stored = await itemsOf(transaction).find(itemId(providerUserId))
      return stored && itemsOf(transaction).put({ id: itemId(providerUserId), record: make(stored) })
    })

  /** The account with tokens that hold. Without tokens, the user has to agree again. */
  async function refresh(drive: Drive, account: StoredAccount): Promise<StoredAccount | undefined> {
    const tokens = openTokens(account)
    if (!tokens || tokens.expires - MARGIN > Date.now()) return account
    try {
      const renewed = await renew(drive, tokens)
      const next = renewed
        ? ({ status: 'Active', tokens: seal.seal(JSON.stringify(renewed)) } as const)
        : ({ status: 'SessionExpired', tokens: null } as const)
      // Disconnected or connected anew meanwhile, it has other ones.
      return await change(account.providerUserId, (stored) =>
        stored.tokens === account.tokens ? { ...stored, ...next } : stored,
      )
    } catch (failure) {
      if (tokens.expires > Date.now()) return account
      throw failure
    }
  }

  function toApi({ tokens: _sealed, drive: _drive, ...account }: StoredAccount, tokens: DriveTokens | null) {
    return {
      ...account,
      token: tokens?.accessToken ?? null,
      expirationUtc: tokens ? new Date(tokens.expires).toISOString() : null,
    }
  }

  return {
    async connect(drive: Drive, code: string, redirectUri: string) {
      const tokens = await drive.exchange(code, redirectUri)
      const profile = await drive.readProfile(tokens.accessToken)
      const account = { ...profile, drive: id, status: 'Active', tokens: seal.seal(JSON.stringify(tokens)) } as const
      await items.put({ id: itemId(account.providerUserId), record: account })
      return toApi(account, tokens)
    },
    async list(drive: Drive) {
      const own = (await items.list()).filter(({ record }) => record.drive === id)
      const accounts = await Promise.all(own.map(({ record }) => refresh(drive, record)))
      return accounts.flatMap((account) => (account ? [toApi(account, openTokens(account))] : []))
    },
    async tokenFor(drive: Drive, providerUserId: string): Promise<string> {
      const stored = await items.find(itemId(providerUserId))
      const account = stored && (await refresh(drive, stored))
      const tokens = account && openTokens(account)
      if (!tokens) throw new DriveFailure('NoValidAccessToken')
      return tokens.accessToken
    },
    disconnect: async (providerUserId: string): Promise<boolean> =>
      (await change(providerUserId, (stored) => ({ ...stored, status: 'Disconnected', tokens: null }))) !== undefined,
    async remove(providerUserId: string): Promise<boolean> {
      const account = await items.find(itemId(providerUserId))
      await items.remove([itemId(providerUserId)])
      return account !== undefined
    },
  }
}

/** SharePoint is reached with the same accounts as its vendor's own drive. */
export const driveOfSource = (name: unknown): DriveId | undefined =>
  (({ GoogleDrive: 'googledrive', OneDrive: 'onedrive', SharePoint: 'onedrive', Dropbox: 'dropbox' }) as const)[
    name as 'GoogleDrive'
  ]
