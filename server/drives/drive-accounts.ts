import type { DriveId } from '@/core/platform/drive-addresses'
import { keptItems } from '../collections/kept-items'
import type { Queries } from '../database/database'
import { createSeal } from '../identity/secrets'
import type { Settings } from '../settings'
import { type Drive, DriveFailure, type DriveProfile, type DriveTokens } from './vendors'

/** Renewed so long before they end: a large file takes its time. */
const MARGIN = 5 * 60_000

interface StoredAccount extends DriveProfile {
  readonly drive: DriveId
  readonly status: 'Active' | 'SessionExpired' | 'Disconnected'
  /** Sealed: a copy of the database opens nobody's drive. */
  readonly tokens: string | null
}

/** The accounts in other people's drives that somebody has connected */
export function driveAccounts(db: Queries, settings: Settings, userId: string, id: DriveId) {
  const items = keptItems<StoredAccount>(db, userId, 'drive account')
  const seal = createSeal(settings.key('drive tokens'))
  const itemId = (providerUserId: string) => `${id}/${providerUserId}`
  const put = (account: StoredAccount) => items.put({ id: itemId(account.providerUserId), record: account })
  const openTokens = ({ tokens }: StoredAccount) => (tokens ? (JSON.parse(seal.open(tokens)) as DriveTokens) : null)
  const find = (providerUserId: string) => items.find(itemId(providerUserId))

  /** Nothing when the user has to agree again */
  async function freshTokens(drive: Drive, account: StoredAccount): Promise<DriveTokens | null> {
    const tokens = openTokens(account)
    if (!tokens || tokens.expires - MARGIN > Date.now()) return tokens
    try {
      if (!tokens.refreshToken) throw new DriveFailure('NoValidAccessToken')
      const answer = await drive.renew(tokens.refreshToken)
      // Not every vendor sends it again.
      const renewed = { ...answer, refreshToken: answer.refreshToken ?? tokens.refreshToken }
      await put({ ...account, status: 'Active', tokens: seal.seal(JSON.stringify(renewed)) })
      return renewed
    } catch (failure) {
      if (!(failure instanceof DriveFailure)) throw failure
      await put({ ...account, status: 'SessionExpired', tokens: null })
      return null
    }
  }

  const toApi = ({ tokens: _sealed, drive: _drive, ...account }: StoredAccount, tokens: DriveTokens | null) => ({
    ...account,
    status: account.status === 'Disconnected' || tokens ? account.status : 'SessionExpired',
    token: tokens?.accessToken ?? null,
    expirationUtc: tokens ? new Date(tokens.expires).toISOString() : null,
  })

  return {
    async connect(drive: Drive, code: string, redirectUri: string) {
      const tokens = await drive.exchange(code, redirectUri)
      const profile = await drive.readProfile(tokens.accessToken)
      const account = { ...profile, drive: id, status: 'Active', tokens: seal.seal(JSON.stringify(tokens)) } as const
      await put(account)
      return toApi(account, tokens)
    },
    async list(drive: Drive) {
      const stored = (await items.list()).map(({ record }) => record)
      const own = stored.filter((account) => account.drive === id)
      return Promise.all(own.map(async (account) => toApi(account, await freshTokens(drive, account))))
    },
    async tokenFor(drive: Drive, providerUserId: string): Promise<string> {
      const account = await find(providerUserId)
      const tokens = account && (await freshTokens(drive, account))
      if (!tokens) throw new DriveFailure('NoValidAccessToken')
      return tokens.accessToken
    },
    async disconnect(providerUserId: string): Promise<boolean> {
      const account = await find(providerUserId)
      if (account) await put({ ...account, status: 'Disconnected', tokens: null })
      return account !== undefined
    },
    async remove(providerUserId: string): Promise<boolean> {
      const account = await find(providerUserId)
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
