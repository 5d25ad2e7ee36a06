import { useState } from 'react'
import { getUserSetting, isSyncFrequencyTooLow, MIN_SYNC_FREQUENCY } from '@/account/settings'
import { setUserSettingAction } from '@/account/settings-changes'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { canSyncExternalFile, updateExternalSyncAction } from '@/documents/operations/document-edits'
import type { DocumentRecord } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { type DriveKey, driveKeyOfSource } from '@/integrations/cloud-drives/drives'
import { getFileSourceInfo } from '@/integrations/cloud-drives/file-sources'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { Input } from '@/ui/kit/input/input'
import { Popover } from '@/ui/kit/popover'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { forgetMessage, messageError, messageSuccess } from '@/ui/toasts/toasts-slice'
import { DateFromNow } from '../details/dates'
import {
  FREQUENCY_UNITS,
  type FrequencyUnit,
  SYNC_FREQUENCY_SETTING_KEYS,
  splitSyncFrequency,
  syncFrequencyToSeconds,
} from './sync-frequency'
import { exportDocumentToCloud, handleExternalSyncError } from './write-back'

function StatusText({ document: { isUploading, isSyncing, fileSource } }: { readonly document: DocumentRecord }) {
  if (isUploading) return <span className="animate-pulse">{translate('document.external.status.uploading')}</span>
  if (isSyncing) return <span className="animate-pulse">{translate('document.external.status.syncing')}</span>
  const date = Date.parse(fileSource?.lastSyncDate ?? '')
  return (
    date > 0 && (
      <span>
        {translate('document.external.status.synced')} <DateFromNow date={date} />
      </span>
    )
  )
}

interface SyncSettingsProps {
  readonly document: DocumentRecord
  readonly driveKey: DriveKey
}

/** What was set last replaces what was refused before. */
const ABOUT = { messageId: 'sync frequency' }

/** How often the document goes back to its drive; kept when the popover closes, or Enter is pressed. */
function SyncSettings({ document: { id, fileSource, isUploading, isSyncing }, driveKey }: SyncSettingsProps) {
  const settingKey = SYNC_FREQUENCY_SETTING_KEYS[driveKey]
  const usual = useStoreSelector(getUserSetting(settingKey))
  const kept = Number(fileSource?.syncFrequency ?? usual)
  const start = splitSyncFrequency(kept)
  const [text, setText] = useState(String(start.value))
  const [unit, setUnit] = useState<FrequencyUnit>(start.unit)
  const [isAuto, setIsAuto] = useState<boolean>()
  const isBusy = Boolean(isUploading || isSyncing)
  const seconds = syncFrequencyToSeconds(Number(text), unit)

  const change = (fields: Omit<Parameters<typeof updateExternalSyncAction>[0], 'documentId'>) =>
    updateExternalSyncAction({ documentId: id, ...fields }).then(
      () => true,
      async (failure) => {
        await handleExternalSyncError(failure, id)
        return false
      },
    )

  async function saveFrequency(): Promise<boolean> {
    if (!Number.isInteger(seconds) || isSyncFrequencyTooLow(seconds)) {
      const reason = `Sync frequency must be at least ${MIN_SYNC_FREQUENCY} seconds, your changes were not saved`
      messageError(reason, ABOUT)
      setText(String(start.value))
      setUnit(start.unit)
      return false
    }
    forgetMessage(ABOUT.messageId)
    if (seconds === kept) return true
    if (!(await change({ syncFrequency: String(seconds) }))) return false
    messageSuccess(`Sync frequency updated to ${text} ${unit}`, ABOUT)
    return true
  }
  async function makeDefault() {
    if (!(await saveFrequency())) return
    dispatch(setUserSettingAction(settingKey, seconds))
    messageSuccess(`${getFileSourceInfo(fileSource).name} sync frequency updated to ${text} ${unit}`, ABOUT)
  }

  return (
    <form
      className="flex w-72 flex-col gap-3 p-3 text-sm"
      onSubmit={(event) => {
        event.preventDefault()
        void saveFrequency()
      }}
      onBlur={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget) && seconds !== kept) void saveFrequency()
      }}
    >
      <label className="flex items-center justify-between gap-2">
        {translate('document.external.status.autoSync')}
        <Switch
          size="sm"
          disabled={isBusy}
          checked={isAuto ?? Boolean(fileSource?.syncEnabled)}
          onCheckedChange={async (syncEnabled) => {
            setIsAuto(syncEnabled)
            await change({ syncEnabled })
            // From here on, what is stored counts: a change may have failed.
            setIsAuto(undefined)
          }}
        />
      </label>
      <div className="flex items-center gap-2">
        <Input
          aria-label="Sync frequency"
          inputMode="numeric"
          variant="outline"
          size="sm"
          className="w-16"
          disabled={isBusy}
          value={text}
          onValueChange={setText}
        />
        <RadioGroup.Root
          aria-label="Unit"
          size="xs"
          disabled={isBusy}
          value={unit}
          onValueChange={(next) => setUnit(next as FrequencyUnit)}
        >
          {FREQUENCY_UNITS.map((name) => (
            <RadioGroup.Item key={name} value={name} className="text-xs">
              {name}
            </RadioGroup.Item>
          ))}
        </RadioGroup.Root>
      </div>
      <Button size="sm" className="justify-center" disabled={isBusy || seconds === usual} onClick={makeDefault}>
        {translate('document.external.status.setDefault')}
      </Button>
      <Button
        size="sm"
        primary
        plain
        className="justify-center"
        disabled={isBusy}
        onClick={() => exportDocumentToCloud(id, { isManual: true })}
      >
        {translate('document.external.status.manualSync')}
      </Button>
    </form>
  )
}

interface ExternalSyncStatusProps {
  readonly documentId: string
  /** The drive is named beside it. */
  readonly statusOnly?: boolean
  readonly className?: string
}

/** How the document agrees with its file in a drive, and what can be done about it. Nothing for all others. */
export function ExternalSyncStatus({ documentId, statusOnly = false, className }: ExternalSyncStatusProps) {
  const document = useStoreSelector(getDocumentById(documentId))
  const isSynced = useStoreSelector(canSyncExternalFile(documentId))
  const driveKey = driveKeyOfSource(document?.fileSource)
  if (!document || !isSynced || !driveKey) return null
  const { name, icon: Logo } = getFileSourceInfo(document.fileSource)
  const isBusy = document.isUploading || document.isSyncing
  return (
    <Popover.Root>
      <Popover.Trigger asChild>
        <Button
          size={null}
          className={cx('min-w-30 gap-2 rounded-full border border-fore-500 px-3 py-1 text-left', className)}
        >
          <span className="min-w-0 flex-1 text-2xs leading-tight text-fore-200">
            {!statusOnly && (
              <span className="flex items-center gap-1 text-xs font-semibold text-fore-100">
                {Logo && <Logo width={12} />}
                {name}
              </span>
            )}
            <StatusText document={document} />
          </span>
          {!isBusy && <QlIcon icon={ICON_DEFINITIONS.chevronDown} width={8} />}
        </Button>
      </Popover.Trigger>
      <Popover.Content align="end">
        <SyncSettings key={document.fileSource?.syncFrequency} document={document} driveKey={driveKey} />
      </Popover.Content>
    </Popover.Root>
  )
}
