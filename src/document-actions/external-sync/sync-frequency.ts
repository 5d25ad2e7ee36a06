import type { UserSettings } from '@/account/settings'
import type { DriveKey } from '@/integrations/cloud-drives/drives'

const UNITS = { seconds: 1, minutes: 60, hours: 3600 } as const
export type FrequencyUnit = keyof typeof UNITS
export const FREQUENCY_UNITS = Object.keys(UNITS) as FrequencyUnit[]

/** Whose default a document follows until it has a frequency of its own */
export const SYNC_FREQUENCY_SETTING_KEYS = {
  googledrive: 'common_GoogleDriveSyncFrequency',
  onedrive: 'common_OneDriveSyncFrequency',
  sharepoint: 'common_OneDriveSyncFrequency',
  dropbox: 'common_DropboxSyncFrequency',
} as const satisfies Record<DriveKey, keyof UserSettings>

/** In the largest unit that leaves a whole number */
export function splitSyncFrequency(seconds: number): { readonly value: number; readonly unit: FrequencyUnit } {
  const unit = FREQUENCY_UNITS.findLast((name) => seconds % UNITS[name] === 0) ?? 'seconds'
  return { value: seconds / UNITS[unit], unit }
}

export const syncFrequencyToSeconds = (value: number, unit: FrequencyUnit): number => value * UNITS[unit]
