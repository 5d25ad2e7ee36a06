import { getState } from '@/core/store/access'
import { withActions } from '@/ui/toasts/toast-actions'
import { messageError } from '@/ui/toasts/toasts-slice'
import { authorizeDrive, openConsentWindow, PopupBlocked } from './authorization'
import { type DriveAccount, findUsableAccount, getDriveAccounts, type UsableAccount } from './connected-accounts'
import { DRIVES, type DriveKey } from './drives'
import { openCloudFiles } from './open-cloud-files'
import { pickCloudFiles } from './pickers'

const FAILED = 'drive'

/** What the vendors and browsers say is meant for the user. */
export async function tellDriveFailure(work: () => Promise<unknown>): Promise<void> {
  try {
    await work()
  } catch (failure) {
    console.warn('Using a drive failed', failure)
    const reason = failure instanceof Error && failure.constructor === Error ? failure.message : undefined
    const text = failure instanceof PopupBlocked ? failure.message : reason
    messageError(text ?? 'The drive can’t be reached. Check your connection, then try again.', { messageId: FAILED })
  }
}

async function pickAndOpen(key: DriveKey, account: UsableAccount): Promise<void> {
  const files = await pickCloudFiles(account, key)
  if (files?.length) await openCloudFiles(key, account, files)
}

/** Begins in a click, which may open a window. */
export const connectDrive = (key: DriveKey, loginHint?: string): Promise<void> =>
  tellDriveFailure(async () => {
    const { drive } = DRIVES[key]
    const account = await authorizeDrive(drive, { loginHint }, openConsentWindow())
    const usable = account && (await findUsableAccount(drive, account.providerUserId))
    if (usable) await pickAndOpen(key, usable)
  })

const hintOf = (key: DriveKey, { email, providerUserId }: DriveAccount) =>
  DRIVES[key].drive === 'onedrive' ? email : providerUserId

/** Lets the user pick a file of the account, and opens it. Whoever has to agree again is asked first. */
export const openFromDrive = (key: DriveKey, accountId: string): Promise<void> =>
  tellDriveFailure(async () => {
    const { drive } = DRIVES[key]
    const account = getDriveAccounts(drive)(getState())[accountId]
    if (account?.status !== 'Active') return connectDrive(key, account && hintOf(key, account))
    const usable = await findUsableAccount(drive, accountId)
    if (usable) return pickAndOpen(key, usable)
    // Too long after the click for a window to open by itself
    const text = `${DRIVES[key].accountName} wants you to sign in again as ${account.email}.`
    messageError(withActions(text, { 'Sign in': () => connectDrive(key, hintOf(key, account)) }), { messageId: FAILED })
    return undefined
  })
