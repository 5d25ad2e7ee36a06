/*
 * Speaks to the drives over HTTP and hides their differences behind one set of calls. openDrive
 * picks the vendor's object, binds it to the addresses from the settings and adds the token
 * grants, which work alike for all. The caller gets a token through `exchange` or `renew` and
 * passes it to the other calls, as nothing is kept between them. Failures are sorted in two: a
 * DriveFailure names a refusal, which answerRefusals turns into an HTTP answer, and a 503 says
 * that a later attempt may succeed.
 */
import { type DriveAddresses, type DriveId, driveAddresses, driveClientId } from '@/core/platform/drive-addresses'
import { ApiFailure, invalid } from '../http/failures'
import type { Settings } from '../settings'

/** Why a drive refuses, as the page is told */
type DriveRefusal =
  | 'ExternalSyncNotEnabled'
  | 'NoValidAccessToken'
  | 'ExternalFileNotFound'
  | 'InsufficientPermission'
  | 'ExternalFileUpdated'

export class DriveFailure extends Error {
  constructor(
    readonly refusal: DriveRefusal,
    message: string = refusal,
  ) {
    super(message)
  }
}

/** A refusal of the drive is the user's to mend. */
export async function answerRefusals<T>(work: Promise<T>): Promise<T> {
  try {
    // The `await` is needed: without it the promise would leave the `try` before it fails, and the
    // refusal would pass unchanged.
    return await work
  } catch (failure) {
    throw failure instanceof DriveFailure ? invalid(failure.refusal, { errorCode: failure.refusal }) : failure
  }
}

/** What a drive tells of its user */
export interface DriveProfile {
  readonly providerUserId: string
  readonly email: string
  readonly name: string
  readonly picture?: string | undefined
  /** Which of a vendor's drives the account reaches, and where */
  readonly supportingProperties?: Readonly<Record<string, string>>
}

/** A file in a drive, as a document remembers it */
interface DriveFile {
  readonly id: string
  readonly driveId?: string | undefined
}

export interface DriveVersion {
  /** Another one after every change */
  readonly revision: string
  /**
   * The caller reads it with Date.parse, to compare it with the last sync where no revision is
   * stored.
   */
  readonly modified: string
  /** By which the drive knows it, where that is something else */
  readonly tag?: string | null
}

interface Vendor<Id extends DriveId> {
  readProfile(addresses: DriveAddresses<Id>, token: string): Promise<DriveProfile>
  readVersion(addresses: DriveAddresses<Id>, token: string, file: DriveFile): Promise<DriveVersion>
  /** Refuses for a file that is gone, or that this user may only read. */
  requireWritable(addresses: DriveAddresses<Id>, token: string, file: DriveFile): Promise<void>
  /** Over this version alone, if one is named: somebody may save the file there at the same moment. */
  write(
    addresses: DriveAddresses<Id>,
    token: string,
    file: DriveFile,
    content: Blob,
    over?: DriveVersion,
  ): Promise<DriveVersion>
}

/**
 * In milliseconds, and long because a single request may carry a whole file.
 */
const PATIENCE = 10 * 60_000

/** The page tries again. */
const busy = () => new ApiFailure(503, { errorMessage: 'The drive can’t be reached.' }, { retryAfter: 30 })

// biome-ignore lint/suspicious/noExplicitAny: each vendor answers in a form of its own
type Answer = any

/**
 * The order counts for 409, where the text decides: 'conflict' is looked for before 'not_found'.
 * Whatever matches nothing, such as 403, counts as a lack of permission.
 */
function refusalOf(status: number, text: string): DriveRefusal {
  if (status === 401) return 'NoValidAccessToken'
  if (status === 412 || (status === 409 && text.includes('conflict'))) return 'ExternalFileUpdated'
  // One vendor says "conflict" for what isn't there.
  if (status === 404 || (status === 409 && text.includes('not_found'))) return 'ExternalFileNotFound'
  return 'InsufficientPermission'
}

/**
 * Server errors and "too many requests" say nothing about the user's rights, so they must not
 * become a refusal.
 */
const isPassing = ({ status }: Response) => status >= 500 || status === 429

/**
 * Returns only successful responses, so callers needn't look at the status. The token is set last
 * and replaces any Authorization in `init`.
 */
async function request(token: string, url: string, init: RequestInit = {}): Promise<Response> {
  const headers = new Headers(init.headers)
  headers.set('Authorization', `Bearer ${token}`)
  const response = await fetch(url, { ...init, headers, signal: AbortSignal.timeout(PATIENCE) })
  if (response.ok) return response
  if (isPassing(response)) throw busy()
  throw new DriveFailure(refusalOf(response.status, await response.text()))
}

async function ask(token: string, url: string, init?: RequestInit): Promise<Answer> {
  const text = await (await request(token, url, init)).text()
  // An empty body becomes an empty object, so callers can take fields from it without a check.
  return text ? JSON.parse(text) : {}
}

/**
 * Without a tag no header is sent, and the write is then made under no condition.
 */
const ifMatch = (tag: string | null | undefined): HeadersInit => (tag ? { 'If-Match': tag } : {})

const asJson = (body: unknown): RequestInit => ({
  method: 'POST',
  headers: { 'Content-Type': 'application/json' },
  body: JSON.stringify(body),
})

const google: Vendor<'googledrive'> = {
  async readProfile({ profile }, token) {
    const { sub, email, name, picture } = await ask(token, profile)
    return { providerUserId: sub, email, name, picture }
  },
  async readVersion({ files }, token, { id }) {
    const fields = 'fields=headRevisionId,modifiedTime,trashed&supportsAllDrives=true'
    // Not through `ask`, because the ETag is needed from the headers too.
    const response = await request(token, `${files}/${encodeURIComponent(id)}?${fields}`)
    const { headRevisionId, modifiedTime, trashed } = (await response.json()) as Answer
    // Google still finds a file by its id while it lies in the trash, so this has to be asked for.
    if (trashed) throw new DriveFailure('ExternalFileNotFound')
    return { revision: headRevisionId, modified: modifiedTime, tag: response.headers.get('ETag') }
  },
  async requireWritable({ files }, token, { id }) {
    const fields = 'fields=capabilities/canModifyContent,trashed&supportsAllDrives=true'
    const { capabilities, trashed } = await ask(token, `${files}/${encodeURIComponent(id)}?${fields}`)
    if (trashed) throw new DriveFailure('ExternalFileNotFound')
    // Only a plain `false` refuses; where the drive doesn't tell, the file passes.
    if (capabilities?.canModifyContent === false) throw new DriveFailure('InsufficientPermission')
  },
  async write({ content }, token, { id }, file, over) {
    const query = 'uploadType=media&supportsAllDrives=true&fields=headRevisionId,modifiedTime'
    const url = `${content}/${encodeURIComponent(id)}?${query}`
    const { headRevisionId, modifiedTime } = await ask(token, url, {
      method: 'PATCH',
      headers: ifMatch(over?.tag),
      body: file,
    })
    return { revision: headRevisionId, modified: modifiedTime }
  },
}

/** What files are sent in; the vendor wants a multiple of 320 KiB. */
const PIECE = 32 * 320 * 1024

const microsoftFile = (files: string, { driveId = '', id }: DriveFile) =>
  `${files}/drives/${encodeURIComponent(driveId)}/items/${encodeURIComponent(id)}`
/**
 * The cTag changes with the contents, not with the name or other details, so renaming a file in
 * the drive doesn't block an export.
 */
const microsoftVersion = ({ cTag, lastModifiedDateTime }: Answer): DriveVersion => ({
  revision: cTag,
  modified: lastModifiedDateTime,
})

const microsoft: Vendor<'onedrive'> = {
  async readProfile({ files }, token) {
    const { id, mail, userPrincipalName, displayName } = await ask(token, `${files}/me`)
    // An account without a reachable drive or site still gets a profile; the entry in question is
    // merely left out.
    const { driveType, webUrl = '' } = await ask(token, `${files}/me/drive`).catch(() => ({}))
    const site = driveType === 'personal' ? {} : await ask(token, `${files}/sites/root`).catch(() => ({}))
    const supportingProperties = {
      ...(driveType === 'personal' && { OneDrive: 'api.onedrive.com' }),
      ...(driveType && driveType !== 'personal' && { OneDrive: `${new URL(webUrl).origin}/` }),
      ...(site.webUrl && { SharePoint: site.webUrl }),
    }
    // `mail` is empty for some accounts, and the sign-in name stands in for it.
    return { providerUserId: id, email: mail ?? userPrincipalName, name: displayName, supportingProperties }
  },
  readVersion: async ({ files }, token, file) => microsoftVersion(await ask(token, microsoftFile(files, file))),
  // Nothing tells it but the attempt: an upload that is begun and called off changes nothing.
  async requireWritable({ files }, token, file) {
    // A file that is gone or may only be read is refused here. Calling the session off is best
    // effort, so its failure is ignored.
    const { uploadUrl } = await ask(token, `${microsoftFile(files, file)}/createUploadSession`, asJson({}))
    await fetch(uploadUrl, { method: 'DELETE', signal: AbortSignal.timeout(30_000) }).catch(() => undefined)
  },
  async write({ files }, token, file, content, over) {
    // The spread replaces the headers of asJson as a whole, so the content type is named again.
    // The condition is set when the session begins, not with the pieces.
    const session = { ...asJson({}), headers: { 'Content-Type': 'application/json', ...ifMatch(over?.revision) } }
    const { uploadUrl } = await ask(token, `${microsoftFile(files, file)}/createUploadSession`, session)
    let answer: Answer
    // A piece has 10,485,760 bytes. A file of 25,000,000 goes in three: 0-10485759,
    // 10485760-20971519 and 20971520-24999999. The ranges include their last byte, hence the minus
    // 1, and `slice` cuts the last piece short by itself.
    for (let start = 0; start < content.size; start += PIECE) {
      const piece = content.slice(start, start + PIECE)
      const range = `bytes ${start}-${start + piece.size - 1}/${content.size}`
      // The address itself is the right to write there; a token would be refused.
      const response = await fetch(uploadUrl, { method: 'PUT', headers: { 'Content-Range': range }, body: piece })
      if (isPassing(response)) throw busy()
      if (!response.ok) throw new DriveFailure(refusalOf(response.status, ''))
      // Each answer replaces the one before; that to the last piece describes the finished file
      // and yields the version.
      answer = await response.json()
    }
    return microsoftVersion(answer)
  },
}

const dropbox: Vendor<'dropbox'> = {
  async readProfile({ files }, token) {
    const { account_id, email, name, profile_photo_url } = await ask(token, `${files}/users/get_current_account`, {
      method: 'POST',
    })
    return { providerUserId: account_id, email, name: name.display_name, picture: profile_photo_url }
  },
  async readVersion({ files }, token, { id }) {
    const { rev, server_modified } = await ask(token, `${files}/files/get_metadata`, asJson({ path: id }))
    return { revision: rev, modified: server_modified }
  },
  async requireWritable({ files }, token, { id }) {
    const { sharing_info } = await ask(token, `${files}/files/get_metadata`, asJson({ path: id }))
    if (sharing_info?.read_only) throw new DriveFailure('InsufficientPermission')
  },
  async write({ content }, token, { id }, file, over) {
    // With 'update' Dropbox replaces the file only while `rev` is still its current revision, and
    // otherwise answers 409 with a conflict, which refusalOf reads as ExternalFileUpdated.
    const mode = over ? { '.tag': 'update', update: over.revision } : 'overwrite'
    // The body is the file itself, so the arguments travel as JSON in a header. `mute` spares the
    // user a notification for every sync.
    const { rev, server_modified } = await ask(token, `${content}/files/upload`, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/octet-stream',
        'Dropbox-API-Arg': JSON.stringify({ path: id, mode, mute: true }),
      },
      body: file,
    })
    return { revision: rev, modified: server_modified }
  },
}

/**
 * The mapped type demands an entry for every DriveId, so a new drive without a vendor doesn't
 * compile.
 */
const VENDORS: { readonly [Id in DriveId]: Vendor<Id> } = { googledrive: google, onedrive: microsoft, dropbox }

export interface DriveTokens {
  readonly accessToken: string
  /**
   * A renewal may come back without one, and the earlier refresh token then remains in use.
   */
  readonly refreshToken?: string | undefined
  /** In milliseconds */
  readonly expires: number
}

type Grant = Readonly<Record<string, string>>

/** One drive, as this server is known to it; nothing where it isn't set up. */
export function openDrive(settings: Settings, id: DriveId) {
  const clientId = driveClientId(settings, id)
  // Callers have to handle this: driveOf answers 404, while writeToDrive and changeSync say that
  // syncing isn't enabled.
  if (!clientId) return undefined
  // The compiler can't tell that the addresses and the vendor belong together. They do, because
  // both are looked up by the same `id`.
  const addresses = driveAddresses(settings, id) as DriveAddresses<never>
  const vendor = VENDORS[id] as Vendor<never>

  async function grant(what: Grant): Promise<DriveTokens> {
    const body = new URLSearchParams({ ...what, client_id: clientId, client_secret: settings.driveSecrets[id] })
    const url = (addresses as { readonly token: string }).token
    const response = await fetch(url, { method: 'POST', body, signal: AbortSignal.timeout(30_000) })
    // An answer that isn't JSON becomes an empty object and ends as busy below, not as a parse
    // error.
    const answer: Answer = await response.json().catch(() => ({}))
    // Only this says that the user has to agree again; a wrong setting or something on the way answers otherwise.
    if (answer.error === 'invalid_grant') throw new DriveFailure('NoValidAccessToken')
    if (!response.ok || !answer.access_token) throw busy()
    // The lifetime comes in seconds and is turned into a point in time: 14400 becomes now plus
    // 14,400,000 ms. Where none can be read, an hour is assumed.
    return {
      accessToken: answer.access_token,
      refreshToken: answer.refresh_token,
      expires: Date.now() + (Number(answer.expires_in) || 3600) * 1000,
    }
  }

  // The token is passed with every call, so one opened drive can serve several accounts.
  return {
    exchange: (code: string, redirectUri: string) =>
      grant({ grant_type: 'authorization_code', code, redirect_uri: redirectUri }),
    renew: (refreshToken: string) => grant({ grant_type: 'refresh_token', refresh_token: refreshToken }),
    readProfile: (token: string) => vendor.readProfile(addresses, token),
    readVersion: (token: string, file: DriveFile) => vendor.readVersion(addresses, token, file),
    requireWritable: (token: string, file: DriveFile) => vendor.requireWritable(addresses, token, file),
    write: (token: string, file: DriveFile, content: Blob, over?: DriveVersion) =>
      vendor.write(addresses, token, file, content, over),
  }
}
export type Drive = NonNullable<ReturnType<typeof openDrive>>
