/*
 * Shows the section of a menu from which files of cloud drives are opened. useDrives brings
 * built-in drives and services of the integration platform into one list of Drive objects, each of
 * which knows how to render its own accounts. Guests see the logos and a way to sign in; others
 * get a tab for each drive with the accounts of the selected one below. The selected tab is kept
 * in the local setting "defaultIntegration", which use-drive.ts writes too, so connecting an
 * account can also switch the tab.
 */
import { Fragment, type ReactNode, useMemo } from 'react'
import { getIsCurrentUserAnonymous, redirectWith } from '@/account/profile'
import { SignInButtons } from '@/account/sign-in-buttons'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { selectUserLocalSetting, setUserLocalSetting } from '@/core/user/current-user'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { IntegrationLogoIcon } from '../platform/integration-icon'
import type { IntegrationManifest } from '../platform/manifests'
import { PlatformAccount, UPLOAD_ACTION } from '../platform/platform-account'
import { useIntegrationManifests } from '../platform/queries'
import { DriveAccounts } from './drive-accounts'
import { availableDrives, DRIVES, type DriveKey } from './drives'
import { getFileSourceInfo } from './file-sources'

/** One of the drives, or a service of the integration platform that takes documents */
interface Drive {
  /**
   * Identifies the drive in the list, in React and in the remembered setting. Built-in drives use
   * their DriveKey, services their manifest's type.
   */
  readonly key: string
  readonly name: string
  readonly logo: ReactNode
  /**
   * A function instead of a finished node, so that accounts are rendered for the selected drive
   * alone.
   */
  readonly showAccounts: (onDone: () => void) => ReactNode
}

function builtInDrive(key: DriveKey): Drive {
  const { name = key, icon: Logo } = getFileSourceInfo({ name: DRIVES[key].sourceName })
  // The React key makes a switch between two built-in drives mount a new component, so no state of
  // the first is carried over to the second.
  const showAccounts: Drive['showAccounts'] = (onDone) => <DriveAccounts key={key} driveKey={key} onDone={onDone} />
  return { key, name, logo: Logo && <Logo width={18} />, showAccounts }
}

function platformDrive(manifest: IntegrationManifest): Drive {
  const { type, name = type } = manifest
  const logo = <IntegrationLogoIcon integrationType={type} alt="" width={18} />
  // A service's accounts don't use onDone, so choosing something there doesn't call it.
  return { key: type, name, logo, showAccounts: () => <PlatformAccount key={type} manifest={manifest} /> }
}

/** A service that has the name of a built-in drive takes its place. */
function useDrives(): readonly Drive[] {
  // There are no manifests until the query has answered; the built-in drives are listed meanwhile.
  const { data: manifests } = useIntegrationManifests()
  return useMemo(() => {
    // A service qualifies by having at least one upload action. One whose manifest has no actions
    // is left out.
    const services = (manifests ?? []).filter(({ actions = [] }) => actions.some(({ type }) => type === UPLOAD_ACTION))
    const all = [...availableDrives().map(builtInDrive), ...services.map(platformDrive)]
    // A Map keeps the place of the first entry with a key but the value of the last. Drives a and
    // b followed by a service a give the service a, then drive b, so the order of the two spreads
    // above decides who wins.
    return [...new Map(all.map((drive) => [drive.key, drive])).values()]
  }, [manifests])
}

/**
 * The logos are mere pictures here: a guest can't select a drive, and no accounts are rendered.
 */
const GuestPanel = ({ drives }: { readonly drives: readonly Drive[] }) => (
  <div className="flex flex-col items-center gap-2 p-3 text-center">
    <div className="flex gap-3">
      {drives.map(({ key, logo }) => (
        <Fragment key={key}>{logo}</Fragment>
      ))}
    </div>
    <p className="text-sm font-semibold">{translate('submenu.section.open.3rdParty.guest.title')}</p>
    <p className="text-xs text-fore-200">{translate('submenu.section.open.3rdParty.guest.description')}</p>
    <SignInButtons
      options={{ acrValues: { displaymode: 'integrations' }, redirectData: redirectWith('openMenu', 'syncOn') }}
    />
  </div>
)

interface CloudStorageProps {
  readonly onDone: () => void
  /** Files of a drive are kept in the cloud: whoever uploads nothing can't use them. */
  readonly inert: boolean
}

interface DrivesProps extends CloudStorageProps {
  readonly drives: readonly Drive[]
}

/**
 * While inert, the tabs take no input and the accounts are invisible but keep their space, so the
 * note laid over them has room and the panel's height doesn't jump.
 */
function Drives({ drives, inert, onDone }: DrivesProps) {
  const remembered = useStoreSelector(selectUserLocalSetting('defaultIntegration'))
  // The remembered key may belong to a drive that isn't in the list, or not be set. The first
  // drive is shown then, and the setting stays as it was until a tab is clicked.
  const shown = drives.find(({ key }) => key === remembered) ?? drives[0]
  if (!shown) return null
  return (
    <>
      <div
        role="tablist"
        aria-label="Drives"
        inert={inert}
        className={cx('flex flex-wrap gap-1', inert && 'opacity-40 grayscale')}
      >
        {drives.map(({ key, name, logo }) => (
          <IconButton
            key={key}
            role="tab"
            label={name}
            aria-selected={key === shown.key}
            isOn={key === shown.key}
            className="h-8 w-10"
            onClick={() => dispatch(setUserLocalSetting('defaultIntegration', key))}
          >
            {logo}
          </IconButton>
        ))}
      </div>
      <div className="relative pt-2">
        <div className={cx('flex flex-col gap-1', inert && 'invisible')}>
          <p className="px-2 text-xs font-semibold">{shown.name}</p>
          {shown.showAccounts(onDone)}
        </div>
        {inert && (
          <p className="absolute inset-0 flex items-center justify-center text-center text-sm font-semibold">
            Available with auto-upload enabled
          </p>
        )}
      </div>
    </>
  )
}

/** Opens files of the user's drives. Nothing where none is set up. */
export function CloudStorage({ inert, onDone }: CloudStorageProps) {
  const isGuest = useStoreSelector(getIsCurrentUserAnonymous)
  // Called ahead of the early return, since React needs the same hooks in every render.
  const drives = useDrives()
  if (drives.length === 0) return null
  return (
    <div className="px-4 py-2">
      <p className="flex items-center gap-3 pb-2 text-sm font-semibold">
        <QlIcon icon={ICON_DEFINITIONS.cloudExternal} width={22} className="text-ink-400 dark:text-ink-300" />
        {translate('submenu.section.open.3rdParty.title')}
      </p>
      {isGuest ? <GuestPanel drives={drives} /> : <Drives drives={drives} inert={inert} onDone={onDone} />}
    </div>
  )
}
