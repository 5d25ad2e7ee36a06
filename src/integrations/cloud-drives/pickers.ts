/*
 * Lets the user choose files in the picker of a drive's vendor and brings the three kinds of
 * answer into one shape. pickCloudFiles selects the picker by the drive behind the key. Each
 * picker first loads its vendor's script, then wraps the vendor's callbacks in a promise that
 * gives null on cancelling. Google's answer already holds the details of a file, while the other
 * two have them looked up through FILE_CALLS with the account's token holder. Failures reject and
 * are left to the caller.
 */
import { onceResettable } from '@/core/async/calls'
import { HttpError, UnexpectedError } from '@/core/errors'
import { PDF_AND_IMAGE_ACCEPT, PDF_AND_IMAGE_EXTENSIONS } from '@/core/files/file-types'
import { loadScript } from '@/core/files/load-script'
import { type DriveId, driveAddresses, driveClientId } from '@/core/platform/drive-addresses'
import { getPdfConfig } from '@/core/platform/environment'
import { type CloudFile, FILE_CALLS } from './cloud-files'
import type { UsableAccount } from './connected-accounts'
import { DRIVES, type DriveKey } from './drives'

// The vendors' own pickers, as far as they are used here. Each opens over the page.

// biome-ignore lint/suspicious/noExplicitAny: the vendors' scripts come without types
type VendorScript = any
const vendors = globalThis as VendorScript

/** A page without a connection tries again at the next click. */
function loadedOnce(load: () => Promise<void>): () => Promise<void> {
  const once = onceResettable(load)
  return async () => {
    try {
      await once()
    } catch (failure) {
      // Forgets the failed attempt, which later calls would otherwise get again. The click that
      // met the failure still fails.
      once.reset()
      throw failure
    }
  }
}

const scriptOf = (id: DriveId) => driveAddresses(getPdfConfig(), id).picker

/** Settles with what was picked; nothing when the user closes the picker. */
type Pick = (account: UsableAccount, key: DriveKey) => Promise<readonly CloudFile[] | null>

const loadGoogle = loadedOnce(async () => {
  await loadScript(scriptOf('googledrive'))
  // The script brings just the loader; the picker itself is a second load. The promise's two
  // functions bear the names that gapi.load expects, so they can be passed on as they are.
  await new Promise<void>((callback, onerror) => vendors.gapi.load('picker', { callback, onerror }))
})

const pickFromGoogle: Pick = async (account) => {
  await loadGoogle()
  const { picker } = vendors.google
  // Both views share the file types and the list mode. The second one adds shared drives and
  // folders.
  const viewOf = (id: unknown) =>
    new picker.DocsView(id).setMimeTypes(PDF_AND_IMAGE_ACCEPT).setMode(picker.DocsViewMode.LIST)
  return new Promise((resolve) => {
    new picker.PickerBuilder()
      .setOAuthToken(account.token)
      .setAppId(driveClientId(getPdfConfig(), 'googledrive'))
      .addView(viewOf(undefined))
      .addView(viewOf(picker.ViewId.DOCS).setEnableDrives(true).setIncludeFolders(true))
      .setCallback(({ action, docs }: VendorScript) => {
        // The picker also reports actions that are neither a choice nor a cancellation, such as
        // having loaded. Those must leave the promise pending.
        if (action === picker.Action.CANCEL) resolve(null)
        if (action !== picker.Action.PICKED) return
        // The size is made a number here, so "2048" becomes 2048.
        resolve(
          docs.map(({ id, name, sizeBytes, url, mimeType }: VendorScript) => ({
            id,
            name,
            size: Number(sizeBytes),
            url,
            mimeType,
          })),
        )
      })
      .build()
      .setVisible(true)
  })
}

const loadMicrosoft = loadedOnce(() => loadScript(scriptOf('onedrive')))

const POPUP_BLOCKED =
  'Oops! It looks like your browser blocked the popup. Please enable popups for this site in your browser settings, then refresh the page to continue'

const pickFromMicrosoft: Pick = async (account, key) => {
  const { property = 'OneDrive' } = DRIVES[key]
  const endpointHint = account.supportingProperties?.[property]
  // Checked before the script is loaded. tellDriveFailure shows the message of a plain Error to
  // the user but replaces that of a subclass with a general text, so the class matters here and in
  // the error callback below.
  if (!endpointHint) throw new Error(`Your account does not have access to ${property}.`)
  await loadMicrosoft()
  const items = await new Promise<readonly VendorScript[] | null>((resolve, reject) =>
    vendors.OneDrive.open({
      clientId: driveClientId(getPdfConfig(), 'onedrive'),
      action: 'query',
      multiSelect: false,
      advanced: { filter: PDF_AND_IMAGE_EXTENSIONS.join(), accessToken: account.token, endpointHint },
      success: ({ value }: VendorScript) => resolve(value),
      cancel: () => resolve(null),
      error: ({ errorCode, message }: VendorScript) =>
        reject(new Error(errorCode === 'popupOpen' ? POPUP_BLOCKED : message)),
    }),
  )
  // Just the two ids are taken from the picker's answer; describe supplies the rest.
  const describe = ({ id, parentReference }: VendorScript) =>
    FILE_CALLS.onedrive.describe(account, { id, driveId: parentReference.driveId })
  // A cancelled picker passes its null through. If one file can't be described, the whole choice
  // fails.
  return items && Promise.all(items.map(describe))
}

const loadDropbox = loadedOnce(() =>
  loadScript(scriptOf('dropbox'), (script) => {
    // Dropbox's script finds its own element by this id and reads the app key from it, so both
    // must be set before it runs.
    script.id = 'dropboxjs'
    script.dataset.appKey = driveClientId(getPdfConfig(), 'dropbox')
  }),
)

/** The vendor's picker has an account of its own, which needn't be the one that was chosen here. */
export class OtherAccount extends Error {}

const pickFromDropbox: Pick = async (account) => {
  await loadDropbox()
  const { Dropbox } = vendors
  if (!Dropbox.isBrowserSupported()) throw new Error('Choose from Dropbox is not supported by your browser')
  const files = await new Promise<readonly VendorScript[] | null>((success, reject) => {
    try {
      // The call may throw at once instead of using a callback. The catch wraps that error,
      // keeping it as the cause.
      Dropbox.choose({ multiselect: false, extensions: PDF_AND_IMAGE_EXTENSIONS, success, cancel: () => success(null) })
    } catch (failure) {
      reject(new UnexpectedError('The picker could not be opened.').withCause(failure))
    }
  })
  // The file is looked up with the account chosen here. If that account doesn't know it, the
  // picker was signed in to another one, and pickAndOpen answers OtherAccount with an offer to
  // sign in. Other failures pass unchanged. The picker's link comes last, so it replaces a url
  // from describe.
  const describe = async ({ id, link }: VendorScript) => ({
    ...(await FILE_CALLS.dropbox.describe(account, { id }).catch((failure) => {
      throw HttpError.is(failure) && String(failure.body).includes('not_found') ? new OtherAccount() : failure
    })),
    url: link,
  })
  return files && Promise.all(files.map(describe))
}

/**
 * Keyed by DriveId, so a new drive without a picker doesn't compile.
 */
const PICKERS: Readonly<Record<DriveId, Pick>> = {
  googledrive: pickFromGoogle,
  onedrive: pickFromMicrosoft,
  dropbox: pickFromDropbox,
}

/**
 * Several keys may share one drive, so the key is passed along: Microsoft's picker needs it to
 * find the right property.
 */
export const pickCloudFiles: Pick = (account, key) => PICKERS[DRIVES[key].drive](account, key)
