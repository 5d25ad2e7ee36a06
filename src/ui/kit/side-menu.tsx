import type { ComponentProps, ReactNode } from 'react'
import { ICON_DEFINITIONS } from '../icons/icon-definitions'
import { QlIcon } from '../icons/ql-icon'
import { cx } from '../style/class-names'
import { Button, type ButtonProps } from './button/button'

type MenuKey = string | null | undefined

/** A vertical menu. Its owner keeps which entry is selected and which submenu is open. */
export function SideMenu({ children, className }: { children?: ReactNode; className?: string }) {
  return (
    <nav className={cx('w-full', className)}>
      <ul className="flex flex-col gap-1">{children}</ul>
    </nav>
  )
}

interface MenuButtonProps extends Omit<ButtonProps, 'children'> {
  trigger: ReactNode
  isSelected: boolean
  hasSubmenu: boolean
  submenuOpen: boolean
  isChild?: boolean | undefined
}

function MenuButton({
  trigger,
  isSelected,
  hasSubmenu,
  submenuOpen,
  isChild = false,
  className,
  ...rest
}: MenuButtonProps) {
  return (
    <Button
      tight
      shape="square"
      size="md"
      aria-current={isSelected || undefined}
      aria-expanded={hasSubmenu ? submenuOpen : undefined}
      className={cx(
        'w-full justify-between rounded-md text-md whitespace-normal',
        isChild ? 'min-h-8 pl-10' : 'min-h-9',
        isSelected || submenuOpen ? 'font-semibold' : 'text-fore-200',
        (submenuOpen || (isSelected && !isChild)) && 'bg-back-next',
        className,
      )}
      {...rest}
    >
      {trigger}
      {hasSubmenu && (
        <QlIcon
          icon={ICON_DEFINITIONS.sortBy}
          width={8}
          className={cx('transition-transform', submenuOpen && 'rotate-180')}
        />
      )}
    </Button>
  )
}

interface SideMenuItemProps {
  trigger: ReactNode
  itemKey: string
  activeKey: MenuKey
  submenuKey?: string
  openSubmenu?: MenuKey
  isChild?: boolean
  onClick?: ButtonProps['onClick']
  children?: ReactNode
}

export function SideMenuItem({
  trigger,
  itemKey,
  activeKey,
  submenuKey,
  openSubmenu,
  isChild,
  onClick,
  children,
}: SideMenuItemProps) {
  return (
    <li>
      <MenuButton
        trigger={trigger}
        isSelected={Boolean(activeKey) && activeKey === itemKey}
        hasSubmenu={submenuKey !== undefined}
        submenuOpen={submenuKey !== undefined && submenuKey === openSubmenu}
        isChild={isChild}
        {...(onClick && { onClick })}
      />
      {children}
    </li>
  )
}

interface ExpandableSubmenuProps extends ComponentProps<'ul'> {
  submenuKey: string
  openSubmenu: MenuKey
}

export function ExpandableSubmenu({ submenuKey, openSubmenu, className, ...rest }: ExpandableSubmenuProps) {
  const isOpen = submenuKey === openSubmenu
  return <ul hidden={!isOpen} className={cx(isOpen && 'rounded-md bg-back-next py-1', className)} {...rest} />
}

/** A click on a top entry selects it and opens its submenu; on the head of the open submenu, it closes that. */
export function sideMenuClickHandler(
  clickedKey: string,
  clickedSubmenu: string | undefined,
  openSubmenu: MenuKey,
  goToTab: (key: string) => void,
  setOpenSubmenu: (key: string | undefined) => void,
): () => void {
  return () => {
    if (openSubmenu && openSubmenu === clickedSubmenu) return setOpenSubmenu(undefined)
    goToTab(clickedKey)
    setOpenSubmenu(clickedSubmenu)
  }
}
