import { useState } from 'react'
import { getUserSetting, isSyncFrequencyTooLow } from '@/account/settings'
import { setUserSettingAction } from '@/account/settings-changes'
import { dispatch, useStoreSelector } from '@/core/store/access'
import {
  FREQUENCY_UNITS,
  type FrequencyUnit,
  SYNC_FREQUENCY_SETTING_KEYS,
  splitSyncFrequency,
  syncFrequencyToSeconds,
} from '@/document-actions/external-sync/sync-frequency'
import { availableDrives } from '@/integrations/cloud-drives/drives'
import { SectionHeader } from '@/ui/kit/form-blocks'
import { Input } from '@/ui/kit/input/input'
import { Select } from '@/ui/kit/select/select'
import { forgetMessage, messageError } from '@/ui/toasts/toasts-slice'

type SettingKey = (typeof SYNC_FREQUENCY_SETTING_KEYS)[keyof typeof SYNC_FREQUENCY_SETTING_KEYS]

const LABELS: readonly (readonly [SettingKey, string])[] = [
  ['common_GoogleDriveSyncFrequency', 'Google Drive'],
  ['common_OneDriveSyncFrequency', 'OneDrive / SharePoint'],
  ['common_DropboxSyncFrequency', 'Dropbox'],
]

function SyncFrequency({ settingKey, label }: { readonly settingKey: SettingKey; readonly label: string }) {
  const stored = Number(useStoreSelector(getUserSetting(settingKey))) || 60
  const start = splitSyncFrequency(stored)
  const [text, setText] = useState(String(start.value))
  const [unit, setUnit] = useState<FrequencyUnit>(start.unit)

  function keep(seconds: number): void {
    const messageId = `sync frequency ${settingKey}`
    if (!Number.isInteger(seconds) || isSyncFrequencyTooLow(seconds)) {
      const reason = `Sync frequency for ${label} must be at least 60 seconds, your changes will not be saved.`
      messageError(reason, { messageId })
      return
    }
    forgetMessage(messageId)
    if (seconds !== stored) dispatch(setUserSettingAction(settingKey, seconds))
  }
  return (
    <fieldset className="flex flex-col gap-1.5">
      <legend className="mb-1.5 font-semibold text-sm">{label}</legend>
      <div className="flex flex-wrap gap-2">
        <Input
          ghost
          type="number"
          min={1}
          size="sm"
          variant="outline"
          aria-label={`${label}: every`}
          className="w-24"
          value={text}
          onValueChange={setText}
          onBlur={() => keep(syncFrequencyToSeconds(Number(text), unit))}
        />
        <Select.Root
          value={unit}
          onValueChange={(next) => {
            setUnit(next as FrequencyUnit)
            keep(syncFrequencyToSeconds(Number(text), next as FrequencyUnit))
          }}
        >
          <Select.TriggerButton ghost outline size="sm" aria-label={`${label}: unit`} className="min-w-30" />
          <Select.Content>
            {FREQUENCY_UNITS.map((name) => (
              <Select.Item key={name} value={name}>
                {name}
              </Select.Item>
            ))}
          </Select.Content>
        </Select.Root>
      </div>
    </fieldset>
  )
}

/** Only for drives that can be connected here */
export function SyncSettings() {
  const keys: readonly SettingKey[] = availableDrives().map((drive) => SYNC_FREQUENCY_SETTING_KEYS[drive])
  if (keys.length === 0) return null
  return (
    <section className="flex flex-col gap-4">
      <SectionHeader
        title="Document sync settings"
        subtitle="Set how frequently documents are synced for each provider."
      />
      {LABELS.map(([key, label]) => keys.includes(key) && <SyncFrequency key={key} settingKey={key} label={label} />)}
    </section>
  )
}
