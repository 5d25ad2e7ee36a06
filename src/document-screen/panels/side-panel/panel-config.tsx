/*
 * Gives a panel a round filter button whose popover holds its settings, and a row with a switch to
 * fill that popover. The popover's open state lives in `PanelConfig`, while the value of each row
 * belongs to the caller and comes back through `onValueChange`.
 */
import { type ComponentProps, type ReactNode, useState } from 'react'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { Popover } from '@/ui/kit/popover'

/**
 * `rest` is spread last on the button, so an `icon` or `className` from the caller replaces the
 * default and isn't merged with it.
 */
interface PanelConfigProps extends Omit<Partial<ComponentProps<typeof IconButton>>, 'children'> {
  /**
   * The function form gets a callback that closes the popover, for contents that are done after
   * one choice.
   */
  readonly children: ReactNode | ((onClose: () => void) => ReactNode)
}

/** The choices of a panel: how it searches, sorts or shows. */
export function PanelConfig({ children, label = 'Options', whyNot, ...rest }: PanelConfigProps) {
  // With a `whyNot`, a request to open ends as false, while a request to close goes through either
  // way.
  const [isOpen, setIsOpen] = useState(false)
  return (
    <Popover.Root open={isOpen} onOpenChange={(next) => setIsOpen(next && !whyNot)}>
      <Popover.Trigger asChild>
        <IconButton
          label={label}
          whyNot={whyNot}
          icon={ICON_DEFINITIONS.filter}
          className="size-7 shrink-0 rounded-full pointer-coarse:size-control"
          {...rest}
        />
      </Popover.Trigger>
      <Popover.Content side="bottom" align="end" className="min-w-48 p-2">
        {typeof children === 'function' ? children(() => setIsOpen(false)) : children}
      </Popover.Content>
    </Popover.Root>
  )
}

interface PanelOptionProps {
  readonly icon?: IconDefinition
  readonly label: ReactNode
  /**
   * The row keeps no state: the switch shows this value until the caller passes another.
   */
  readonly value: boolean
  readonly onValueChange: (value: boolean) => void
}

/** One choice that is on or off; a click anywhere in the row switches it. */
export const PanelOption = ({ icon, label, value, onValueChange }: PanelOptionProps) => (
  <label className="flex min-h-control cursor-pointer items-center gap-6 px-1.5 text-xs">
    <span className="flex flex-1 items-center gap-2.5">
      {icon && <QlIcon icon={icon} width={14} className="text-fore-200" />}
      {label}
    </span>
    <Switch size="sm" checked={value} onValueChange={onValueChange} />
  </label>
)
