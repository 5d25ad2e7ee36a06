import { useState } from 'react'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { ExpandableSubmenu, SideMenu, SideMenuItem, sideMenuClickHandler } from '@/ui/kit/side-menu'
import { Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'expanderMenu',
  title: 'Expander Menu',
  words: 'SideMenu SideMenuItem ExpandableSubmenu navigation',
}

interface TopItem {
  key: string
  title: string
  icon: IconDefinition
  submenu?: string
}

const ITEMS: TopItem[] = [
  { key: 'personal', title: 'Personal information', icon: ICON_DEFINITIONS.userAlt },
  { key: 'active-users', title: 'User Directory', icon: ICON_DEFINITIONS.userDirectory, submenu: 'users' },
  { key: 'settings', title: 'App settings', icon: ICON_DEFINITIONS.settings },
  { key: 'help', title: 'Help', icon: ICON_DEFINITIONS.help },
]
const USERS = { 'active-users': 'Active', 'disabled-users': 'Disabled', 'invited-users': 'Invited' }

export default function ExpanderMenus({ id }: SectionProps) {
  const [openSubmenu, setOpenSubmenu] = useState<string | undefined>('users')
  const [selectedTab, setSelectedTab] = useState('active-users')
  return (
    <Section title="Expander menus" id={id} contentStyle="flex flex-col gap-6 sm:flex-row">
      <SideMenu className="sm:w-64">
        {ITEMS.map(({ key, title, icon, submenu }) => (
          <SideMenuItem
            key={key}
            itemKey={key}
            activeKey={selectedTab}
            openSubmenu={openSubmenu}
            {...(submenu && { submenuKey: submenu })}
            trigger={
              <span className="flex flex-1 items-center gap-2.5">
                <QlIcon icon={icon} width={16} />
                {title}
              </span>
            }
            onClick={sideMenuClickHandler(key, submenu, openSubmenu, setSelectedTab, setOpenSubmenu)}
          >
            {submenu && (
              <ExpandableSubmenu submenuKey={submenu} openSubmenu={openSubmenu}>
                {Object.entries(USERS).map(([userKey, userTitle]) => (
                  <SideMenuItem
                    key={userKey}
                    isChild
                    itemKey={userKey}
                    activeKey={selectedTab}
                    trigger={userTitle}
                    onClick={() => setSelectedTab(userKey)}
                  />
                ))}
              </ExpandableSubmenu>
            )}
          </SideMenuItem>
        ))}
      </SideMenu>
      <div className="border-fore-500 flex min-h-48 flex-1 flex-col rounded-md border p-4">
        <h3 className="text-xl font-semibold">{selectedTab}</h3>
        <p className="grid flex-1 place-items-center text-sm">{selectedTab}</p>
      </div>
    </Section>
  )
}
