import { useEffect, useState } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { DropdownMenu } from '@/ui/kit/menu'
import { UserAvatar } from '@/ui/kit/user-avatar'
import { cx } from '@/ui/style/class-names'
import {
  type DriveAccount,
  disconnectDriveAccount,
  fetchDriveAccounts,
  getDriveAccounts,
  removeDriveAccount,
} from './connected-accounts'
import { DRIVES, type DriveKey } from './drives'
import { connectDrive, openFromDrive, tellDriveFailure } from './use-drive'

const STATUS = {
  Active: ['bg-success-500', 'Connected'],
  SessionExpired: ['bg-danger-500', 'Sign in again'],
  Disconnected: ['bg-fore-400', 'Disconnected'],
} as const

interface RowProps {
  readonly driveKey: DriveKey
  readonly account: DriveAccount
  readonly onDone: () => void
}

const ROW = 'h-10 w-full min-w-0 justify-start gap-2 rounded-md px-2 text-left'

function AccountRow({ driveKey, account, onDone }: RowProps) {
  const { drive } = DRIVES[driveKey]
  const { providerUserId: id, name, email, picture, status } = account
  const [color, description] = STATUS[status]
  async function open() {
    await openFromDrive(driveKey, id)
    onDone()
  }
  return (
    <li className="flex items-center">
      <Button size={null} className={cx(ROW, 'flex-1 hover:bg-back-200')} onClick={open}>
        <span className="relative shrink-0">
          <UserAvatar user={{ id, fullName: name ?? email, avatar: picture }} size={24} />
          <span
            role="img"
            aria-label={description}
            className={cx('absolute -right-0.5 -bottom-0.5 size-2 rounded-full ring-1 ring-white', color)}
          />
        </span>
        <span className="min-w-0">
          <span className="block truncate text-xs leading-tight font-medium">{name ?? email}</span>
          <span className="block truncate text-[10px] leading-tight text-fore-200">{email}</span>
        </span>
      </Button>
      <DropdownMenu.Root>
        <DropdownMenu.Trigger asChild>
          <IconButton label={`More about ${email}`} icon={ICON_DEFINITIONS.ellipsis} className="size-8" />
        </DropdownMenu.Trigger>
        <DropdownMenu.Content>
          {status !== 'Disconnected' && (
            <DropdownMenu.IconItem
              icon={ICON_DEFINITIONS.circleMinus}
              onSelect={() => void tellDriveFailure(() => disconnectDriveAccount(drive, id))}
            >
              Disconnect
            </DropdownMenu.IconItem>
          )}
          <DropdownMenu.IconItem
            danger
            icon={ICON_DEFINITIONS.trash}
            onSelect={() => void tellDriveFailure(() => removeDriveAccount(drive, id))}
          >
            Remove
          </DropdownMenu.IconItem>
        </DropdownMenu.Content>
      </DropdownMenu.Root>
    </li>
  )
}

interface DriveAccountsProps {
  readonly driveKey: DriveKey
  readonly onDone: () => void
}

/** The accounts of a drive, each of which opens its files, and the way to another one */
export function DriveAccounts({ driveKey, onDone }: DriveAccountsProps) {
  const { drive, property, accountName, hasOneAccount } = DRIVES[driveKey]
  const all = useStoreSelector(getDriveAccounts(drive))
  const accounts = Object.values(all).filter(
    ({ supportingProperties }) => !property || supportingProperties?.[property] !== undefined,
  )
  const [isOld, setIsOld] = useState(false)
  useEffect(() => {
    setIsOld(false)
    fetchDriveAccounts(drive).catch((failure) => {
      console.warn('Fetching the accounts of a drive failed', failure)
      setIsOld(true)
    })
  }, [drive])
  return (
    <ul className="flex flex-col">
      {accounts.map((account) => (
        <AccountRow key={account.providerUserId} driveKey={driveKey} account={account} onDone={onDone} />
      ))}
      {!(hasOneAccount && accounts.length > 0) && (
        <li>
          <Button size={null} className={cx(ROW, 'text-xs text-fore-200')} onClick={() => connectDrive(driveKey)}>
            <QlIcon icon={ICON_DEFINITIONS.circlePlus} width={24} />
            {accounts.length > 0 ? 'Use another account' : `Connect ${accountName} account`}
          </Button>
        </li>
      )}
      {isOld && <li className="px-2 py-1 text-[11px] text-fore-200">Without a connection, accounts may be missing.</li>}
    </ul>
  )
}
