import { HttpError } from '@/core/errors'
import { knownMimeType } from '@/core/files/file-types'
import { type DriveId, driveAddresses } from '@/core/platform/drive-addresses'
import { getPdfConfig } from '@/core/platform/environment'
import type { UsableAccount } from './connected-accounts'

/** A file in somebody's drive, however the drive tells of it */
export interface CloudFile {
  readonly id: string
  readonly name: string
  readonly size?: number
  /** Where it can be seen in the drive */
  readonly url?: string
  readonly mimeType: string
  readonly driveId?: string
  /** Told by the drive itself where one vendor has several */
  readonly sourceName?: string
}

// biome-ignore lint/suspicious/noExplicitAny: each vendor tells of its files in a form of its own
type Answer = any

async function answered(response: Response): Promise<Response> {
  if (!response.ok) throw new HttpError(response.status, response.statusText, await response.text())
  return response
}

async function ask(account: UsableAccount, url: string, init: RequestInit = {}): Promise<Response> {
  const headers = { ...init.headers, Authorization: `Bearer ${account.token}` }
  return answered(await fetch(url, { ...init, headers, referrerPolicy: 'no-referrer' }))
}

interface FileCalls {
  /** All that is told of a file that was named by its id or address */
  describe(account: UsableAccount, file: { readonly id: string; readonly driveId?: string }): Promise<CloudFile>
  download(account: UsableAccount, file: CloudFile): Promise<Response>
}

const addresses = <Id extends DriveId>(id: Id) => driveAddresses(getPdfConfig(), id)

const google: FileCalls = {
  async describe(account, { id }) {
    const query = 'fields=id,name,webViewLink,mimeType,size&supportsAllDrives=true'
    const answer: Answer = await (
      await ask(account, `${addresses('googledrive').files}/${encodeURIComponent(id)}?${query}`)
    ).json()
    return { id, name: answer.name, size: Number(answer.size), url: answer.webViewLink, mimeType: answer.mimeType }
  },
  download: (account, { id }) =>
    ask(account, `${addresses('googledrive').files}/${encodeURIComponent(id)}?alt=media&supportsAllDrives=true`),
}

const microsoftItem = ({ id, driveId = '' }: { readonly id: string; readonly driveId?: string }) =>
  `${addresses('onedrive').files}/drives/${encodeURIComponent(driveId)}/items/${encodeURIComponent(id)}`

const microsoft: FileCalls = {
  async describe(account, item) {
    const { id, name, size, webUrl, file, parentReference }: Answer = await (
      await ask(account, microsoftItem(item))
    ).json()
    const { driveId, driveType } = parentReference ?? {}
    const sourceName = driveType && (driveType === 'documentLibrary' ? 'SharePoint' : 'OneDrive')
    return { id, name, size, url: webUrl, mimeType: file?.mimeType ?? '', driveId, sourceName }
  },
  // Its content lies with another host, and browsers follow no redirect there with a token: the address needs none.
  async download(account, file) {
    const item: Answer = await (await ask(account, microsoftItem(file))).json()
    return answered(await fetch(item['@microsoft.graph.downloadUrl'], { referrerPolicy: 'no-referrer' }))
  },
}

const dropbox: FileCalls = {
  async describe(account, { id }) {
    const { name, size }: Answer = await (
      await ask(account, `${addresses('dropbox').files}/files/get_metadata`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ path: id }),
      })
    ).json()
    return { id, name, size, mimeType: knownMimeType({ name, type: '' }) }
  },
  download: (account, { id }) =>
    ask(account, `${addresses('dropbox').content}/files/download`, {
      method: 'POST',
      headers: { 'Dropbox-API-Arg': JSON.stringify({ path: id }) },
    }),
}

export const FILE_CALLS: Readonly<Record<DriveId, FileCalls>> = { googledrive: google, onedrive: microsoft, dropbox }

/** With the type that the drive names: its servers often call everything a stream of bytes. */
export async function downloadCloudFile(drive: DriveId, account: UsableAccount, file: CloudFile): Promise<File> {
  const blob = await (await FILE_CALLS[drive].download(account, file)).blob()
  return new File([blob], file.name, { type: file.mimeType || blob.type })
}
