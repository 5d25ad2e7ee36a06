import type { ReactNode } from 'react'
import {
  selectShowFavoriteToolbar,
  selectShowStandardToolbar,
  setFavoriteToolbarVisible,
  setShowStandardToolbar,
} from '@/canvas/toolbox/toolbar-visibility'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Switch } from '@/ui/kit/checkbox-switch'
import { DropdownMenu, keepMenuOpenOnSelect } from '@/ui/kit/menu'

interface OptionProps {
  readonly icon: IconDefinition
  readonly title: string
  readonly description: string
  readonly checked: boolean
  readonly onCheckedChange: (checked: boolean) => void
}

/** Anywhere on the row switches, and the menu stays for the other one. */
const Option = ({ icon, title, description, checked, onCheckedChange }: OptionProps) => (
  <DropdownMenu.CheckboxItem
    checked={checked}
    onCheckedChange={onCheckedChange}
    onSelect={keepMenuOpenOnSelect}
    textValue={title}
    className="flex cursor-pointer items-center gap-3 rounded-sm px-2 py-2 outline-none select-none data-highlighted:bg-back-next"
  >
    <QlIcon icon={icon} width={18} className="shrink-0" />
    <span className="mr-4 flex-1">
      <span className="block text-sm">{title}</span>
      <span className="block text-2xs text-fore-200">{description}</span>
    </span>
    <span inert className="flex">
      <Switch size="sm" checked={checked} />
    </span>
  </DropdownMenu.CheckboxItem>
)

interface ToolbarSwitchesProps {
  readonly isOpen: boolean
  readonly onOpenChange: (isOpen: boolean) => void
  /** The button that opens the menu */
  readonly children: ReactNode
}

/** Shows and hides the toolbars. */
export function ToolbarSwitches({ isOpen, onOpenChange, children }: ToolbarSwitchesProps) {
  const hasMarkupToolbar = useStoreSelector(selectShowStandardToolbar)
  const hasFavorites = useStoreSelector(selectShowFavoriteToolbar)
  return (
    <DropdownMenu.Root open={isOpen} onOpenChange={onOpenChange}>
      <DropdownMenu.Trigger asChild>{children}</DropdownMenu.Trigger>
      <DropdownMenu.Content side="right" align="end" sideOffset={8}>
        <Option
          icon={ICON_DEFINITIONS.tools}
          title="Markup Toolbar"
          description="Access all canvas tools"
          checked={hasMarkupToolbar}
          onCheckedChange={(isVisible) => dispatch(setShowStandardToolbar(isVisible))}
        />
        <DropdownMenu.Separator />
        <Option
          icon={ICON_DEFINITIONS.favorite}
          title="Favorites"
          description="Save your most used tools"
          checked={hasFavorites}
          onCheckedChange={(isVisible) => dispatch(setFavoriteToolbarVisible(isVisible))}
        />
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
