import { type ReactNode, useState } from 'react'
import { isAnonymousUser, signinAction } from '@/account/profile'
import { authLogout } from '@/account/session'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { canSignIn } from '@/services/session/stored-session'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { ExpandableSubmenu, SideMenu, SideMenuItem, sideMenuClickHandler } from '@/ui/kit/side-menu'
import { cx } from '@/ui/style/class-names'
import { type DirectoryTab, goToTab, isDirectoryTab, SETTINGS_TABS, type SettingsTab } from './settings-tabs'

const Trigger = ({ icon, children }: { readonly icon: IconDefinition; readonly children: ReactNode }) => (
  <span className="flex items-center gap-2.5 text-sm">
    <QlIcon icon={icon} width={16} className="shrink-0" />
    {children}
  </span>
)

interface SettingsMenuProps {
  readonly tab: SettingsTab
  readonly hasOrganizations: boolean
  readonly onChoose: () => void
}

export function SettingsMenu({ tab, hasOrganizations, onChoose }: SettingsMenuProps) {
  const [openSubmenu, setOpenSubmenu] = useState(isDirectoryTab(tab) ? 'users' : undefined)
  const choose = (key: string) => {
    goToTab(key as SettingsTab)
    onChoose()
  }
  const item = (key: SettingsTab, submenu?: 'users') => ({
    itemKey: key,
    activeKey: tab,
    onClick: sideMenuClickHandler(key, submenu, openSubmenu, choose, (next) =>
      setOpenSubmenu(next as typeof openSubmenu),
    ),
    ...(submenu && { submenuKey: submenu, openSubmenu }),
  })
  const lists: DirectoryTab[] = hasOrganizations ? ['activeUsers', 'disabledUsers', 'invitedUsers'] : ['activeUsers']
  return (
    <SideMenu>
      {canSignIn && (
        <SideMenuItem
          {...item('personal')}
          trigger={<Trigger icon={ICON_DEFINITIONS.userAlt}>Personal information</Trigger>}
        />
      )}
      {hasOrganizations && (
        <SideMenuItem
          {...item('activeUsers', 'users')}
          trigger={<Trigger icon={ICON_DEFINITIONS.userDirectory}>User Directory</Trigger>}
        />
      )}
      <li hidden={!openSubmenu}>
        <ExpandableSubmenu submenuKey="users" openSubmenu={openSubmenu}>
          {lists.map((key) => (
            <SideMenuItem
              key={key}
              isChild
              itemKey={key}
              activeKey={tab}
              trigger={<span className="text-sm">{SETTINGS_TABS[key].title}</span>}
              onClick={() => choose(key)}
            />
          ))}
        </ExpandableSubmenu>
      </li>
      <SideMenuItem
        {...item('appSettings')}
        trigger={<Trigger icon={ICON_DEFINITIONS.settings}>App settings</Trigger>}
      />
    </SideMenu>
  )
}

/** The way out of the account; for guests, the way in */
export function AccountAction({ className }: { readonly className?: string }) {
  const isAnonymous = isAnonymousUser(useStoreSelector(getCurrentUser))
  if (!canSignIn) return null
  return (
    <Button
      outline
      color="primary"
      shape="pill"
      size="sm"
      className={cx('self-start text-sm', className)}
      onClick={() => (isAnonymous ? dispatch(signinAction()) : authLogout())}
    >
      {isAnonymous ? 'Login' : 'Logout'}
    </Button>
  )
}
