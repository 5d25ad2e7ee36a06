import { getHistory } from '@/core/navigation/browser-history'
import { rootRoute } from '@/core/navigation/routes'
import { type DriveId, driveAddresses, driveClientId } from '@/core/platform/drive-addresses'
import { getPdfConfig } from '@/core/platform/environment'
import { getLocalStorageItem, removeLocalStorageItem, setLocalStorageItem } from '@/core/storage/local-storage'
import { hasFields, isText } from '@/core/values/checks'
import { newId } from '@/core/values/ids'
import { omitByValue } from '@/core/values/records'
import { driveCodePath } from '@/services/endpoints'
import { authFetch, authorizationHeader } from '@/services/http-client'
import { messageError } from '@/ui/toasts/toasts-slice'
import { addDriveAccount, type DriveAccount, type DriveAccountWithToken, tellUse } from './connected-accounts'

export interface AuthorizationOptions {
  /** The account that is expected: a name or an address, as the vendor knows it */
  readonly loginHint?: string | undefined
  /** Asks for name and password also of somebody who is signed in there. */
  readonly mustSignIn?: boolean
  /** What led here, for the usage counts */
  readonly trigger?: string | undefined
  readonly platform?: string | undefined
}

type Query = Readonly<Record<string, string | undefined>>

const QUERIES: Readonly<Record<DriveId, Query>> = {
  googledrive: {
    scope: 'openid profile email https://www.googleapis.com/auth/drive.file',
    access_type: 'offline',
    prompt: 'consent',
  },
  onedrive: { scope: 'Sites.Read.All Files.ReadWrite.All openid email profile offline_access' },
  dropbox: {
    scope: 'openid profile email files.content.write files.content.read files.metadata.read account_info.read',
    token_access_type: 'offline',
  },
}

/** Each vendor has its own word for it. */
const SIGN_IN_AGAIN: Readonly<Record<DriveId, Query>> = {
  googledrive: { prompt: 'consent select_account' },
  onedrive: { prompt: 'login' },
  dropbox: { force_reauthentication: 'true' },
}

const redirectUri = (drive: DriveId) => `${getPdfConfig().webUrl}/integrations/${drive}/auth`

function authorizeUrl(drive: DriveId, state: string, { loginHint, mustSignIn }: AuthorizationOptions): string {
  const config = getPdfConfig()
  const query = {
    response_type: 'code',
    client_id: driveClientId(config, drive),
    ...QUERIES[drive],
    redirect_uri: redirectUri(drive),
    login_hint: loginHint,
    ...(mustSignIn && SIGN_IN_AGAIN[drive]),
    state,
  }
  return `${driveAddresses(config, drive).authorize}?${new URLSearchParams(omitByValue(query, undefined) as never)}`
}

async function exchangeCode(drive: DriveId, code: string, options: AuthorizationOptions): Promise<DriveAccount> {
  const account = (await authFetch({
    url: driveCodePath({ integration: drive }),
    method: 'POST',
    headers: async () => ({
      ...(await authorizationHeader()),
      'Content-Type': 'application/x-www-form-urlencoded',
      'X-Requested-With': 'XmlHttpRequest',
    }),
    body: new URLSearchParams({ code, redirecturi: redirectUri(drive) }).toString(),
  })) as DriveAccountWithToken
  tellUse(drive, 'Established', options)
  return addDriveAccount(drive, account)
}

// ---- in a window of its own ----

interface Consent {
  readonly state: string
  readonly code?: string | undefined
  readonly error?: string | undefined
}

const isConsent = hasFields({ state: isText })
// Vendors cut the tie between the two windows; only pages of this origin hear a channel.
const openChannel = () => new BroadcastChannel('drive consent')
const IN_WINDOW = 'window.'
const [WIDTH, HEIGHT] = [485, 720]

export class PopupBlocked extends Error {
  constructor() {
    super('Pop-up windows are blocked by your browser.')
  }
}

/** Opens in the click itself, or browsers block it; its address may come later. */
export function openConsentWindow(): Window {
  const { width, height } = window.screen
  const place = `width=${WIDTH},height=${HEIGHT},left=${(width - WIDTH) / 2},top=${(height - HEIGHT) / 2}`
  const opened = window.open('about:blank', 'Authentication Window', place)
  if (!opened) throw new PopupBlocked()
  return opened
}

let stopWaiting: (() => void) | undefined

/** Whoever asks again has no answer for the first question. */
const waitForConsent = (state: string) =>
  new Promise<Consent>((resolve) => {
    stopWaiting?.()
    const channel = openChannel()
    stopWaiting = () => channel.close()
    channel.onmessage = ({ data }) => {
      if (!isConsent(data) || (data as Consent).state !== state) return
      channel.close()
      resolve(data as Consent)
    }
  })

/** Asks the user to let this application into a drive; nothing when they don't want to. */
export async function authorizeDrive(
  drive: DriveId,
  options: AuthorizationOptions = {},
  consentWindow = openConsentWindow(),
): Promise<DriveAccount | null> {
  const state = IN_WINDOW + newId()
  const answer = waitForConsent(state)
  consentWindow.location.href = authorizeUrl(drive, state, options)
  const consent = await answer
  return consent.code ? exchangeCode(drive, consent.code, options) : null
}

// ---- in this window, which comes back ----

const REDIRECT = 'thirdPartyRedirectData'
const FAILED = 'An error occurred during authentication'

interface Redirect extends AuthorizationOptions {
  readonly provider: DriveId
  readonly state: string
  readonly redirect: { readonly pathname: string; readonly search: string }
}

/** For where no second window can be opened: this page comes back to its address afterwards. */
export function authorizeDriveHere(
  drive: DriveId,
  options: AuthorizationOptions = {},
  redirect: Redirect['redirect'] = getHistory().location,
): void {
  const state = newId()
  const { pathname, search } = redirect
  setLocalStorageItem(REDIRECT, JSON.stringify({ ...options, provider: drive, state, redirect: { pathname, search } }))
  window.location.replace(authorizeUrl(drive, state, options))
}

function takeRedirect(): Redirect | null {
  try {
    return JSON.parse(getLocalStorageItem(REDIRECT, 'null'))
  } catch {
    return null
  } finally {
    removeLocalStorageItem(REDIRECT)
  }
}

/** What the vendor sends back. Answers where to go on; nothing when another window waits for it. */
export async function receiveConsent(query: URLSearchParams): Promise<string | null> {
  const state = query.get('state') ?? ''
  const [code, error] = [query.get('code') ?? undefined, query.get('error') ?? undefined]
  if (state.startsWith(IN_WINDOW)) {
    const channel = openChannel()
    channel.postMessage({ state, code, error } satisfies Consent)
    channel.close()
    return null
  }
  const asked = takeRedirect()
  // Nobody here has asked for it: it would tie a stranger's drive to this user.
  if (asked?.state !== state) return rootRoute()
  // Back there, the page would ask for the same again at once.
  if (!code) {
    const isRefusal = error === 'access_denied'
    messageError(isRefusal ? 'Third party authentication was cancelled' : FAILED)
    return rootRoute()
  }
  try {
    await exchangeCode(asked.provider, code, asked)
  } catch (failure) {
    console.warn('Connecting a drive failed', failure)
    messageError(FAILED)
    return rootRoute()
  }
  return `${asked.redirect.pathname}${asked.redirect.search}`
}
