import { Switch as Primitive } from 'radix-ui'
import type { ComponentProps, CSSProperties, ReactNode } from 'react'
import { ICON_DEFINITIONS } from '../icons/icon-definitions'
import { QlIcon } from '../icons/ql-icon'
import { cx } from '../style/class-names'
import { Button } from './button/button'
import type { ButtonColor, ButtonVariants } from './button/looks'

/** Unset stays unset, so that a control without a value keeps its own state. */
function optionalBoolean(value: unknown): boolean | undefined {
  return value === undefined ? undefined : Boolean(value)
}

interface ToggleProps extends Omit<ComponentProps<typeof Primitive.Root>, 'value' | 'checked' | 'color'> {
  value?: unknown
  onValueChange?: (value: boolean) => void
}

const SWITCH_SIZES = {
  md: {
    track: 'h-[1.2rem] w-[1.9rem]',
    thumb: 'size-[0.95rem] data-[state=checked]:translate-x-[0.8rem] data-[state=unchecked]:translate-x-[0.125rem]',
  },
  sm: {
    track: 'h-[1.1rem] w-[1.8rem]',
    thumb: 'size-[0.9rem] data-[state=checked]:translate-x-[0.8rem] data-[state=unchecked]:translate-x-[0.1rem]',
  },
} as const

interface SwitchProps extends ToggleProps {
  checked?: boolean
  size?: keyof typeof SWITCH_SIZES
  /** customColor: the track takes the CSS variable --thumb-color. */
  color?: 'primary' | 'customColor'
  thumbStyle?: CSSProperties
  thumbClassName?: string
}

export function Switch({
  value,
  checked = optionalBoolean(value),
  disabled,
  onValueChange,
  onCheckedChange = onValueChange,
  size = 'md',
  color = 'primary',
  thumbStyle,
  className,
  thumbClassName,
  ...rest
}: SwitchProps) {
  const { track, thumb } = SWITCH_SIZES[size]
  return (
    <Primitive.Root
      asChild
      value={value ? 'on' : 'off'}
      checked={checked}
      disabled={disabled}
      onCheckedChange={onCheckedChange}
      {...rest}
    >
      <Button
        shape="pill"
        variant="plain"
        size={null}
        disabled={disabled}
        className={cx(
          'relative forced-color-adjust-none [direction:ltr] data-[state=unchecked]:bg-shade-200 dark:data-[state=unchecked]:bg-shade-50',
          'data-[state=unchecked]:inset-ring data-[state=unchecked]:inset-ring-fore-400',
          'peer box-border inline-flex shrink-0 cursor-pointer items-center rounded-full border-0 border-transparent',
          'shadow-sm transition-colors focus-visible:outline-none disabled:cursor-not-allowed disabled:opacity-50',
          className,
          track,
          color === 'primary' ? 'data-[state=checked]:bg-ink-400' : 'bg-(--thumb-color)',
        )}
      >
        <Primitive.Thumb
          style={thumbStyle}
          className={cx(
            'pointer-events-none block rounded-full bg-white shadow-lg ring-0 transition-all',
            thumbClassName,
            color === 'primary' && 'data-[state=unchecked]:bg-shade-50 dark:data-[state=unchecked]:bg-shade-300',
            thumb,
          )}
        />
      </Button>
    </Primitive.Root>
  )
}
Switch.displayName = 'Switch'

const BOX_SIZES = {
  xs: 'h-3.5 w-3.5 text-[0.4rem]',
  sm: 'h-[1rem] w-[1rem] text-[0.5rem]',
  md: 'h-[1.25rem] w-[1.25rem] text-xs',
  lg: 'h-6 w-6 text-sm',
} as const

interface CheckboxProps extends ToggleProps {
  checked?: boolean
  indeterminate?: boolean
  isChecked?: boolean | 'indeterminate'
  variant?: ButtonVariants['variant']
  color?: ButtonColor
  size?: keyof typeof BOX_SIZES
  checkedClassName?: string
  children?: ReactNode
}

function CheckboxRoot({
  value,
  checked,
  indeterminate,
  isChecked = indeterminate ? 'indeterminate' : (checked ?? optionalBoolean(value)),
  onValueChange,
  onCheckedChange = onValueChange,
  disabled,
  variant = 'outline',
  color = 'muted',
  size = 'md',
  checkedClassName,
  className,
  children,
  ...rest
}: CheckboxProps) {
  // The primitive knows on and off alone; what is told here of "partly" goes over its own marks.
  const partly = isChecked === 'indeterminate' && { 'data-state': 'indeterminate', 'aria-checked': 'mixed' as const }
  return (
    <Primitive.Root
      asChild
      checked={optionalBoolean(isChecked)}
      disabled={disabled}
      onCheckedChange={onCheckedChange}
      {...rest}
    >
      <Button
        role="checkbox"
        shape="square"
        variant={variant}
        color={color}
        size={null}
        disabled={disabled}
        {...partly}
        className={cx(
          'group rounded-xs focus-visible:rounded-xs flex-shrink-0 cursor-pointer flex items-center justify-center',
          // A mark that goes with the press is no part of the box any more for Firefox and Safari: the label would press again.
          '*:pointer-events-none',
          // A filled box has a colour of its own for its mark.
          variant !== 'plain' && 'text-fore-100',
          className,
          BOX_SIZES[size],
          isChecked && checkedClassName,
        )}
      >
        {children ?? (
          <>
            <QlIcon
              icon={ICON_DEFINITIONS.minus}
              width="75%"
              className="hidden group-data-[state=indeterminate]:block"
            />
            <QlIcon icon={ICON_DEFINITIONS.check} width="75%" className="hidden group-data-[state=checked]:block" />
          </>
        )}
      </Button>
    </Primitive.Root>
  )
}

interface CheckboxButtonProps extends ToggleProps {
  checked?: boolean
  color?: ButtonColor
}

function CheckboxButton({
  value,
  checked = optionalBoolean(value),
  onValueChange,
  onCheckedChange = onValueChange,
  disabled,
  color,
  className,
  children,
  ...rest
}: CheckboxButtonProps) {
  return (
    <Primitive.Root asChild checked={checked} disabled={disabled} onCheckedChange={onCheckedChange} {...rest}>
      <Button
        role="checkbox"
        disabled={disabled}
        className={cx('flex items-center gap-3 group', className)}
        color={color ?? (checked ? 'muted' : undefined)}
      >
        <QlIcon icon={ICON_DEFINITIONS.check} className="opacity-30 group-data-[state=checked]:opacity-100" />
        {children}
      </Button>
    </Primitive.Root>
  )
}

export const Checkbox = { Root: CheckboxRoot, Button: CheckboxButton }
