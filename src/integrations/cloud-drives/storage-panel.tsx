import { getIsCurrentUserAnonymous } from '@/account/profile'
import { SignInButtons } from '@/account/sign-in-buttons'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { selectUserLocalSetting, setUserLocalSetting } from '@/core/user/current-user'
import { IconButton } from '@/ui/kit/button/icon-button'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { PlatformAccount, UPLOAD_ACTION } from '../platform/platform-account'
import { useIntegrationManifests } from '../platform/queries'
import { DriveAccounts } from './drive-accounts'
import { availableDrives, DRIVES, type DriveKey } from './drives'
import { getFileSourceInfo } from './file-sources'

const looksOf = (key: DriveKey) => getFileSourceInfo({ name: DRIVES[key].sourceName })

const DriveLogo = ({ driveKey }: { readonly driveKey: DriveKey }) => {
  const { icon: Logo } = looksOf(driveKey)
  return Logo && <Logo width={18} />
}

const GuestPanel = ({ drives }: { readonly drives: readonly DriveKey[] }) => (
  <div className="flex flex-col items-center gap-2 p-3 text-center">
    <div className="flex gap-3">
      {drives.map((key) => (
        <DriveLogo key={key} driveKey={key} />
      ))}
    </div>
    <p className="text-sm font-semibold">{translate('submenu.section.open.3rdParty.guest.title')}</p>
    <p className="text-xs text-fore-200">{translate('submenu.section.open.3rdParty.guest.description')}</p>
    <SignInButtons />
  </div>
)

interface DrivesProps {
  readonly drives: readonly DriveKey[]
  readonly shown: DriveKey
  readonly onDone: () => void
}

const Drives = ({ drives, shown, onDone }: DrivesProps) => (
  <>
    <div role="tablist" aria-label="Drives" className="flex gap-1">
      {drives.map((key) => (
        <IconButton
          key={key}
          role="tab"
          label={looksOf(key).name ?? key}
          aria-selected={key === shown}
          isOn={key === shown}
          className="h-8 w-10"
          onClick={() => dispatch(setUserLocalSetting('defaultIntegration', key))}
        >
          <DriveLogo driveKey={key} />
        </IconButton>
      ))}
    </div>
    <div className="flex flex-col gap-1 pt-2">
      <p className="px-2 text-xs font-semibold">{looksOf(shown).name}</p>
      <DriveAccounts key={shown} driveKey={shown} onDone={onDone} />
    </div>
  </>
)

interface CloudStorageProps {
  /** Files of a drive are kept in the cloud: whoever uploads nothing can't use them. */
  readonly inert: boolean
  readonly onDone: () => void
}

/** Opens files of the user's drives. Nothing where none is set up. */
export function CloudStorage({ inert, onDone }: CloudStorageProps) {
  const isGuest = useStoreSelector(getIsCurrentUserAnonymous)
  const remembered = useStoreSelector(selectUserLocalSetting('defaultIntegration'))
  const drives = availableDrives()
  const services = (useIntegrationManifests().data ?? []).filter(({ actions = [] }) =>
    actions.some(({ type }) => type === UPLOAD_ACTION),
  )
  const shown = drives.find((key) => key === remembered) ?? drives[0]
  if (!shown && services.length === 0) return null
  if (isGuest) return <GuestPanel drives={drives} />
  return (
    <div className="relative">
      <div inert={inert} className={cx(inert && 'opacity-40 grayscale')}>
        {shown && <Drives drives={drives} shown={shown} onDone={onDone} />}
        {services.map((manifest) => (
          <PlatformAccount key={manifest.type} manifest={manifest} />
        ))}
      </div>
      {inert && (
        <p className="absolute inset-0 flex items-center justify-center text-center text-sm font-semibold">
          Available with auto-upload enabled
        </p>
      )}
    </div>
  )
}
