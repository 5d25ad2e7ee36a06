/*
 * Leads from a click on a drive to opened files. connectDrive authorizes an account first, while
 * openFromDrive starts from one that is already connected and falls back to connecting when it
 * can't be used; both end in pickAndOpen. Each runs inside tellDriveFailure, which turns a
 * rejection into a message, so callers needn't catch anything. The messages share one id.
 */
import { dispatch, getState } from '@/core/store/access'
import { setUserLocalSetting } from '@/core/user/current-user'
import { withActions } from '@/ui/toasts/toast-actions'
import { messageError } from '@/ui/toasts/toasts-slice'
import { type AuthorizationOptions, authorizeDrive, openConsentWindow, PopupBlocked } from './authorization'
import { type DriveAccount, findUsableAccount, getDriveAccounts, type UsableAccount } from './connected-accounts'
import { DRIVE_KEYS, DRIVES, type DriveKey } from './drives'
import { openCloudFiles } from './open-cloud-files'
import { OtherAccount, pickCloudFiles } from './pickers'

const FAILED = 'drive'

/** What the vendors and browsers say is meant for the user. */
export async function tellDriveFailure(work: () => Promise<unknown>): Promise<void> {
  try {
    await work()
  } catch (failure) {
    console.warn('Using a drive failed', failure)
    // The comparison with Error itself leaves out subclasses: new Error('Your account …') is shown
    // word for word, whereas a TypeError gets the general text. PopupBlocked is let through by
    // name on the next line.
    const reason = failure instanceof Error && failure.constructor === Error ? failure.message : undefined
    const text = failure instanceof PopupBlocked ? failure.message : reason
    messageError(text ?? 'The drive can’t be reached. Check your connection, then try again.', { messageId: FAILED })
  }
}

async function pickAndOpen(key: DriveKey, account: UsableAccount): Promise<void> {
  try {
    const files = await pickCloudFiles(account, key)
    // A closed picker gives null; that and an empty choice end quietly.
    if (files?.length) await openCloudFiles(key, account, files)
  } catch (failure) {
    if (!(failure instanceof OtherAccount)) throw failure
    const text = `Account mismatch: You're logged in as ${account.email}, but the file belongs to a different account. Please authorize with the correct account and try again.`
    // Runs in the click on the message's button, so the consent window can be opened then.
    const signIn = () => connectDrive(key, { mustSignIn: true })
    messageError(withActions(text, { 'Sign in': signIn }), { messageId: FAILED, timeout: 12_000 })
  }
}

/** An account may reach only the other drive of its vendor, which is shown then. */
function showReachedDrive(key: DriveKey, { supportingProperties = {} }: DriveAccount): DriveKey {
  // A drive without a property is reached by any account of its vendor. One with a property needs
  // it among the account's supportingProperties.
  const isReached = (other: DriveKey) => {
    const { drive, property } = DRIVES[other]
    return drive === DRIVES[key].drive && (!property || property in supportingProperties)
  }
  // The requested key stands first, so another drive is taken only when the requested one is out
  // of reach.
  const reached = [key, ...DRIVE_KEYS].find(isReached)
  if (!reached || reached === key) return key
  dispatch(setUserLocalSetting('defaultIntegration', reached))
  return reached
}

/** Begins in a click, which may open a window. */
export const connectDrive = (key: DriveKey, options: AuthorizationOptions = {}): Promise<void> =>
  tellDriveFailure(async () => {
    const { drive } = DRIVES[key]
    // The window is opened while the arguments are evaluated, before anything is awaited and thus
    // still within the click. An await ahead of it could make the browser block the window.
    const account = await authorizeDrive(drive, options, openConsentWindow())
    const usable = account && (await findUsableAccount(drive, account.providerUserId))
    if (usable) await pickAndOpen(showReachedDrive(key, usable), usable)
  })

/**
 * OneDrive is given the email as its hint, the other drives the vendor's user id.
 */
const hintOf = (key: DriveKey, { email, providerUserId }: DriveAccount): AuthorizationOptions => ({
  loginHint: DRIVES[key].drive === 'onedrive' ? email : providerUserId,
})

/** Lets the user pick a file of the account, and opens it. Whoever has to agree again is asked first. */
export const openFromDrive = (key: DriveKey, accountId: string): Promise<void> =>
  tellDriveFailure(async () => {
    const { drive } = DRIVES[key]
    const account = getDriveAccounts(drive)(getState())[accountId]
    // Nothing has been awaited yet, so connectDrive can still open its window. An unknown account
    // gives no hint, and the default options apply.
    if (account?.status !== 'Active') return connectDrive(key, account && hintOf(key, account))
    const usable = await findUsableAccount(drive, accountId)
    if (usable) return pickAndOpen(key, usable)
    // Too long after the click for a window to open by itself
    const text = `${DRIVES[key].accountName} wants you to sign in again as ${account.email}.`
    messageError(withActions(text, { 'Sign in': () => connectDrive(key, hintOf(key, account)) }), { messageId: FAILED })
    return undefined
  })
