import type { ReactNode } from 'react'
import type { IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { Tooltip } from '@/ui/kit/tooltip'
import { type MessageKey, translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'

export const DiffersFromDefaultDot = () => (
  <Tooltip content="Differs from your default" size="xs">
    <span role="img" aria-label="Differs from your default" className="size-1.5 shrink-0 rounded-full bg-primary-500" />
  </Tooltip>
)

export const ButtonGroup = ({ children }: { readonly children: ReactNode }) => (
  <div className="flex gap-2">{children}</div>
)

interface ButtonGroupItemProps {
  readonly t: MessageKey
  readonly icon: ReactNode
  readonly isActive: boolean
  /** It is what the user's documents open with. */
  readonly isDefault: boolean
  readonly disabled?: boolean
  readonly onClick: () => void
}

/** One of several ways, as a picture with its name */
export const ButtonGroupItem = ({ t, icon, isActive, isDefault, disabled, onClick }: ButtonGroupItemProps) => (
  <Button
    size={null}
    disabled={disabled}
    aria-pressed={isActive}
    className={cx(
      'relative h-14 min-w-0 flex-1 flex-col items-center justify-center gap-1 rounded-md border text-2xs',
      isActive ? 'border-primary-500 font-medium text-fore-100' : 'border-fore-500 text-fore-200 hover:border-fore-400',
    )}
    onClick={onClick}
  >
    {icon}
    {translate(t)}
    {isActive && !isDefault && (
      <span className="absolute top-1 right-1">
        <DiffersFromDefaultDot />
      </span>
    )}
  </Button>
)

interface OptionRowProps {
  readonly icon?: IconDefinition
  readonly title: ReactNode
  readonly isModified: boolean
  readonly disabled?: boolean
  readonly children: ReactNode
}

export const OptionRow = ({ icon, title, isModified, disabled, children }: OptionRowProps) => (
  <div className={cx('flex min-h-control items-center gap-2.5', disabled && 'opacity-50')}>
    {icon && <QlIcon icon={icon} width={16} className="shrink-0 text-fore-200" />}
    <span className="flex flex-1 items-center gap-2">
      {title}
      {isModified && <DiffersFromDefaultDot />}
    </span>
    {children}
  </div>
)

interface CheckboxItemProps extends Omit<OptionRowProps, 'children'> {
  readonly label: string
  readonly value: boolean
  readonly onValueChange: (value: boolean) => void
}

/** A click anywhere in the row switches it. */
export const CheckboxItem = ({ label, value, onValueChange, ...row }: CheckboxItemProps) => (
  <label className={row.disabled ? 'cursor-default' : 'cursor-pointer'}>
    <OptionRow {...row}>
      <Switch size="sm" aria-label={label} checked={value} disabled={row.disabled} onValueChange={onValueChange} />
    </OptionRow>
  </label>
)
