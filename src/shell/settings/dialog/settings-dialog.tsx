import { type ReactNode, useState } from 'react'
import { CurrentUserCard } from '@/account/profile-picture/current-user-card'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { Loading } from '@/ui/kit/loading'
import { cx } from '@/ui/style/class-names'
import { AppSettings } from '../app-settings'
import { OrganizationSelect } from '../organization-users/organization-select'
import { OrganizationUsers } from '../organization-users/organization-users'
import { useOrganizations } from '../organization-users/organizations'
import { NoOrganizationAccess } from '../personal-information/no-organization-access'
import { PersonalInformation } from '../personal-information/personal-information'
import { AccountAction, SettingsMenu } from './settings-menu'
import { isDirectoryTab, SETTINGS_TABS, type SettingsTab } from './settings-tabs'

/** Stays above what is scrolled, for it has the button that closes the window. */
const HEAD = 'sticky top-0 z-10 bg-white dark:bg-back-100'

const Title = ({ tab, children }: { readonly tab: SettingsTab; readonly children?: ReactNode }) => (
  <header
    className={cx('flex items-start justify-between gap-4 px-5 pt-4 pb-5', children ? HEAD : '', 'max-sm:static')}
  >
    <div>
      <h2 className="font-semibold text-xl">{SETTINGS_TABS[tab].title}</h2>
      <p className="text-fore-200 text-sm">{SETTINGS_TABS[tab].subtitle}</p>
    </div>
    {children}
  </header>
)

const WIDE_CLOSE = <Dialog.Close className="-mr-2 max-sm:hidden" />

/** Not its first button: nobody came for that one. */
function focusWindow(event: Event): void {
  event.preventDefault()
  if (event.currentTarget instanceof HTMLElement) event.currentTarget.focus()
}

/** A menu beside the chosen tab; on phones one of them. */
function Panes({ tab }: { readonly tab: SettingsTab }) {
  const [isMenuShown, setIsMenuShown] = useState(false)
  const user = useStoreSelector(getCurrentUser)
  const { organizations, selected, select, isLoading } = useOrganizations(user)
  const isDirectory = isDirectoryTab(tab)

  function body(): ReactNode {
    if (tab === 'appSettings') return <AppSettings />
    if (tab === 'personal') return <PersonalInformation />
    if (isLoading) return <Loading width={24} className="m-auto text-fore-200" />
    return selected ? (
      <OrganizationUsers key={selected.id} tab={tab} organization={selected} />
    ) : (
      <NoOrganizationAccess />
    )
  }

  return (
    <>
      <Dialog.ContentLeft
        color="contrast"
        collapse={isMenuShown ? 'collapseRight' : 'collapseLeft'}
        className="min-h-0 overflow-y-auto p-3 sm:w-[232px]"
      >
        <div className="mb-4 flex items-start justify-between gap-2">
          <CurrentUserCard />
          <Dialog.Close className="sm:hidden" />
        </div>
        <SettingsMenu tab={tab} hasOrganizations={organizations.length > 0} onChoose={() => setIsMenuShown(false)} />
        {!(isDirectory && selected) && <AccountAction className="mt-auto" />}
      </Dialog.ContentLeft>
      <Dialog.ContentRight
        color="primary"
        collapse={isMenuShown ? 'collapseRight' : 'collapseLeft'}
        className="relative min-h-0 overflow-y-auto"
      >
        <div className={cx(HEAD, 'flex items-center justify-between px-3 py-2 sm:hidden')}>
          <Button size="sm" className="text-sm" onClick={() => setIsMenuShown(true)}>
            <QlIcon icon={ICON_DEFINITIONS.arrowLeft} width={12} />
            Back to menu
          </Button>
          <Dialog.Close />
        </div>
        {isDirectory && selected && (
          <div
            className={cx(
              HEAD,
              'flex items-center justify-between gap-3 border-fore-500 border-b px-5 py-2 max-sm:static',
            )}
          >
            <OrganizationSelect organizations={organizations} selected={selected} onSelect={select} />
            {WIDE_CLOSE}
          </div>
        )}
        {isDirectory && !selected ? (
          <div className="flex justify-end px-5 pt-4">{WIDE_CLOSE}</div>
        ) : (
          <Title tab={tab}>{!isDirectory && WIDE_CLOSE}</Title>
        )}
        <div
          key={isDirectory ? 'users' : tab}
          className="fade-in-0 flex min-h-0 flex-1 animate-in flex-col px-5 pb-5 duration-300"
        >
          {body()}
        </div>
      </Dialog.ContentRight>
    </>
  )
}

interface SettingsDialogProps {
  readonly open: boolean
  readonly tab: SettingsTab
  readonly onClose: () => void
}

export const SettingsDialog = ({ open, tab, onClose }: SettingsDialogProps) => (
  <Dialog.Root open={open} onOpenChange={onClose}>
    <Dialog.SplitContent
      size="md"
      focusTrap={false}
      onOpenAutoFocus={focusWindow}
      withBorder={false}
      aria-describedby={undefined}
      className="h-[min(80dvh,620px)] overflow-hidden max-sm:h-[80dvh] max-sm:min-h-0"
    >
      <Dialog.Title className="sr-only">Settings</Dialog.Title>
      <Panes tab={tab} />
    </Dialog.SplitContent>
  </Dialog.Root>
)
