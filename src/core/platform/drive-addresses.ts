import { uniqueValues } from '../values/lists'
import { wordsOf } from '../values/text'
import type { Environment } from './environment'

/** `contents` are the hosts, parted by blanks, of files and of people's pictures: what lies there is never run. */
const ADDRESSES = {
  googledrive: {
    authorize: 'https://accounts.google.com/o/oauth2/v2/auth',
    token: 'https://oauth2.googleapis.com/token',
    tokenInfo: 'https://oauth2.googleapis.com/tokeninfo',
    profile: 'https://openidconnect.googleapis.com/v1/userinfo',
    files: 'https://www.googleapis.com/drive/v3/files',
    content: 'https://www.googleapis.com/upload/drive/v3/files',
    picker: 'https://apis.google.com/js/api.js',
    pickerFrame: 'https://docs.google.com',
    contents: 'https://*.googleusercontent.com',
  },
  onedrive: {
    authorize: 'https://login.microsoftonline.com/common/oauth2/v2.0/authorize',
    token: 'https://login.microsoftonline.com/common/oauth2/v2.0/token',
    files: 'https://graph.microsoft.com/v1.0',
    picker: 'https://js.live.net/v7.2/OneDrive.js',
    contents:
      'https://*.sharepoint.com https://*.1drv.com https://*.livefilestore.com https://*.microsoftpersonalcontent.com',
  },
  dropbox: {
    authorize: 'https://www.dropbox.com/oauth2/authorize',
    token: 'https://api.dropboxapi.com/oauth2/token',
    files: 'https://api.dropboxapi.com/2',
    content: 'https://content.dropboxapi.com/2',
    picker: 'https://www.dropbox.com/static/api/2/dropins.js',
    contents: 'https://dl-web.dropbox.com https://*.dropboxusercontent.com',
  },
} as const

export type DriveId = keyof typeof ADDRESSES
export type DriveAddresses<Id extends DriveId> = Readonly<Record<keyof (typeof ADDRESSES)[Id], string>>
export const DRIVE_IDS = Object.keys(ADDRESSES) as DriveId[]
export const isDriveId = (id: unknown): id is DriveId => (DRIVE_IDS as unknown[]).includes(id)

const CLIENT_IDS = {
  googledrive: 'gapiClientId',
  onedrive: 'onedriveClientId',
  dropbox: 'dropboxClientId',
} as const satisfies Record<DriveId, keyof Environment>

/** By which the drive knows this application. Without one, it isn't offered. */
export const driveClientId = (environment: Partial<Environment>, id: DriveId): string =>
  environment[CLIENT_IDS[id]] ?? ''

/** Where a drive's services are. A deployment, or a test, may give other addresses, as JSON: { "dropbox": { "token": … } } */
export const driveAddresses = <Id extends DriveId>(
  { driveAddresses: given }: Partial<Pick<Environment, 'driveAddresses'>>,
  id: Id,
): DriveAddresses<Id> => ({ ...ADDRESSES[id], ...(given ? JSON.parse(given)[id] : undefined) })

/** What the page must be allowed to reach, for drives that are set up */
export function driveOrigins(environment: Partial<Environment>): Readonly<Record<'services' | 'contents', string[]>> {
  const used = DRIVE_IDS.filter((id) => driveClientId(environment, id)).map((id) => driveAddresses(environment, id))
  const services = used.flatMap(({ contents: _, ...addresses }) => Object.values<string>(addresses))
  return {
    services: uniqueValues(services.map((address) => new URL(address).origin)),
    contents: used.flatMap(({ contents }) => wordsOf(contents)),
  }
}
