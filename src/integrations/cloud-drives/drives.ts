import { type DriveId, driveClientId } from '@/core/platform/drive-addresses'
import { getPdfConfig } from '@/core/platform/environment'
import type { FileSource } from '@/documents/store/document-records'

/** A drive as users see it: two of them are reached with the same accounts. */
export type DriveKey = DriveId | 'sharepoint'

interface DriveKind {
  /** As documents keep it, and the server */
  readonly sourceName: string
  /** Whose accounts and services it uses */
  readonly drive: DriveId
  /** What an account must reach to be used here, among several drives of its vendor */
  readonly property?: 'OneDrive' | 'SharePoint'
  /** In its own words: "Connect … account" */
  readonly accountName: string
  /** Its picker is signed in by itself, so that a second account would only confuse. */
  readonly hasOneAccount?: boolean
}

export const DRIVES: Readonly<Record<DriveKey, DriveKind>> = {
  googledrive: { sourceName: 'GoogleDrive', drive: 'googledrive', accountName: 'Google' },
  onedrive: { sourceName: 'OneDrive', drive: 'onedrive', property: 'OneDrive', accountName: 'OneDrive' },
  sharepoint: { sourceName: 'SharePoint', drive: 'onedrive', property: 'SharePoint', accountName: 'SharePoint' },
  dropbox: { sourceName: 'Dropbox', drive: 'dropbox', accountName: 'Dropbox', hasOneAccount: true },
}

export const DRIVE_KEYS = Object.keys(DRIVES) as DriveKey[]

/** Whoever runs the services has registered the application with them. */
export const availableDrives = (): DriveKey[] => {
  const config = getPdfConfig()
  return DRIVE_KEYS.filter((key) => driveClientId(config, DRIVES[key].drive))
}

/** The drive that a document's file lies in, as far as this application reaches it */
export function driveKeyOfSource(source: FileSource | null | undefined): DriveKey | undefined {
  const key = source?.name?.toLowerCase()
  return key && Object.hasOwn(DRIVES, key) && !source?.integrationPlatformType ? (key as DriveKey) : undefined
}
