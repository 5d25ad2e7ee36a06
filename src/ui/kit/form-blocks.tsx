import { Select as SelectPrimitive } from 'radix-ui'
import { type ComponentProps, type ReactNode, useId } from 'react'
import { cx } from '../style/class-names'
import { Switch } from './checkbox-switch'
import { Dialog } from './dialog/dialog'
import { Select } from './select/select'

export function SectionHeader({ title, subtitle }: { title: ReactNode; subtitle: ReactNode }) {
  return (
    <div className="mb-4">
      <h3 className="text-lg font-semibold">{title}</h3>
      <p className="text-fore-200 text-sm">{subtitle}</p>
    </div>
  )
}

interface CheckboxItemProps extends ComponentProps<'label'> {
  label: ReactNode
  value: boolean
  onValueChange: (value: boolean) => void
}

/** One setting that is on or off; a click anywhere in the row switches it. */
export function CheckboxItem({ label, value, onValueChange, className, ...rest }: CheckboxItemProps) {
  return (
    <label className={cx('flex min-h-9 w-full cursor-pointer items-center gap-3', className)} {...rest}>
      <span className="flex-1 text-sm font-semibold">{label}</span>
      <Switch checked={value} onValueChange={onValueChange} />
    </label>
  )
}

interface AppSettingsLabelProps extends ComponentProps<'div'> {
  label: ReactNode
  labelId?: string
  description?: ReactNode
}

export function AppSettingsLabel({ label, labelId, description, className, children, ...rest }: AppSettingsLabelProps) {
  return (
    <div className={cx('flex flex-col gap-1', className)} {...rest}>
      <span id={labelId} className="text-sm font-semibold">
        {label}
      </span>
      {description && <span className="text-fore-200 text-xs">{description}</span>}
      {children}
    </div>
  )
}

/** Makes a whole settings block open the select that it stands in. */
export function SelectTrigger(props: Pick<AppSettingsLabelProps, 'label' | 'description'>) {
  const labelId = useId()
  return (
    // What stands in a combobox is its value, not its name.
    <SelectPrimitive.Trigger aria-labelledby={labelId} className="w-full cursor-pointer text-left">
      <AppSettingsLabel labelId={labelId} {...props}>
        <Select.Button as="span" size="sm" variant="outline" ghost>
          <SelectPrimitive.Value placeholder="Select an option" />
        </Select.Button>
      </AppSettingsLabel>
    </SelectPrimitive.Trigger>
  )
}

export function ModalHeader({ title, className }: { title: ReactNode; className?: string }) {
  return (
    <div className={cx('flex items-center justify-between gap-4', className)}>
      <h3 className="text-xl font-semibold">{title}</h3>
      <Dialog.Close />
    </div>
  )
}

export function SubTitle({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={cx('text-fore-200 text-sm', className)} {...rest} />
}

export function Divider() {
  return <hr className="h-px w-full border-0 bg-shade-100" />
}
