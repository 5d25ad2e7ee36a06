/*
 * Draws a choice of options on Radix's radio group, which holds the value and handles the keys.
 * `Root` hands its size to the options by context and lays them out in a `SharedActive`. An option
 * learns from the `aria-checked` that Radix merges into `ItemInner` whether it is chosen, and
 * tells its own plate; `SharedActive` then shows that plate and slides it in from the last chosen
 * one. Plates have a negative z-index, and the root's `isolate` keeps them above the group's
 * background.
 */
import { RadioGroup as Primitive } from 'radix-ui'
import { type ComponentProps, createContext, use } from 'react'
import { cx } from '../../style/class-names'
import { defineVariants, type VariantProps } from '../../style/variants'
import { Button, type ButtonProps } from '../button/button'
import type { ButtonColor, ButtonVariants } from '../button/looks'
import { SharedActive } from './shared-active'

/**
 * `as const` keeps the names as literal types; as plain strings they could not index `FILLS`.
 */
const configuration = {
  config: {
    size: ['2xs', 'xs', 'sm', 'md', 'lg'],
    color: ['primary', 'secondary', 'primaryProjectsLegacy', 'brand'],
    variant: ['plain', 'outline'],
  },
  defaults: { size: 'md' },
} as const
const parse = defineVariants(configuration)
type GroupVariants = VariantProps<typeof configuration>

/** Whether the items' gaps belong to them too, and the size that they have unless they say another. */
const GroupContext = createContext<{ buttonGroup: boolean; size?: GroupVariants['size'] }>({ buttonGroup: false })

interface RootProps extends Omit<ComponentProps<typeof Primitive.Root>, 'color'>, GroupVariants {
  pill?: boolean
  buttonGroup?: boolean
}

function Root({ pill, buttonGroup = false, className, children, ...props }: RootProps) {
  const [rest, { size, variant }] = parse(props)
  const spacing = size === 'xs' ? 'gap-[calc(.25rem+2px)] p-[.125rem]' : 'gap-[calc(.5rem+2px)] p-[.25rem]'
  return (
    <GroupContext value={{ buttonGroup, size }}>
      <Primitive.Root asChild {...rest}>
        <SharedActive
          className={cx(
            'isolate flex w-fit max-w-full items-stretch gap-0.5 p-0.5',
            pill ? 'rounded-full' : 'rounded-xl',
            variant === 'outline' ? 'border-fore-400 border' : 'bg-back-next',
            buttonGroup && spacing,
            className,
          )}
        >
          {children}
        </SharedActive>
      </Primitive.Root>
    </GroupContext>
  )
}

interface ItemInnerProps extends Omit<ButtonProps, keyof GroupVariants>, GroupVariants {
  /** Classes of the plate behind the checked option. */
  activeClassName?: string
  checkedClassName?: string
  checkedColor?: ButtonColor
  uncheckedColor?: ButtonColor
  shape?: ButtonVariants['shape']
}

const PLATE = 'bg-back-100 dark:bg-back-400 border-fore-500 shadow-xs dark:border-transparent dark:shadow-none'

function ItemInner({
  shape,
  children,
  activeClassName,
  className,
  checkedClassName,
  checkedColor = 'secondary',
  uncheckedColor = 'muted',
  disabled,
  ...props
}: ItemInnerProps) {
  const group = use(GroupContext)
  // The group's size comes first, so that an option's own size wins over it. `color` has no
  // default: without one the plate takes the neutral `PLATE`, and the text isn't turned white.
  const [rest, { size, color }] = parse({ size: group.size, ...props })
  // A tooltip around the option writes its own state into `data-state`.
  const isChecked = rest['aria-checked'] === true
  // How far an option's invisible span reaches past it in a `buttonGroup`. At a root font of 16px,
  // sizes other than xs have a gap of 8 + 2 = 10px, and two neighbours reach out 4 + 2 = 6px each,
  // so a click in the gap still lands on an option. It has to change together with `spacing` in
  // `Root`.
  const reach = size === 'xs' ? '-inset-[calc(0.125rem+2px)]' : '-inset-[calc(0.25rem+2px)]'
  return (
    <Button
      shape={shape}
      size={size}
      color={isChecked ? checkedColor : uncheckedColor}
      disabled={disabled}
      className={cx(
        'button-transition-no-bg relative flex flex-auto justify-center text-center text-nowrap',
        size === 'md' && 'min-h-7 px-3 text-sm max-sm:px-2',
        // The plate lies below all options, so that it slides under their texts.
        isChecked && 'hover:bg-transparent',
        isChecked && color && 'text-white',
        className,
        isChecked && checkedClassName,
      )}
      {...rest}
    >
      {group.buttonGroup && <span className={cx('absolute', reach)} />}
      <SharedActive.Item
        isActive={isChecked}
        aria-hidden
        className={cx(
          'pointer-events-none absolute -inset-px -z-1 border forced-colors:bg-[Highlight]',
          shape === 'pill' ? 'rounded-full' : 'rounded-sm',
          color ? FILLS[color] : PLATE,
          activeClassName,
        )}
      />
      {children}
    </Button>
  )
}

/**
 * Read only while rendering, so it can stand below its use. Each colour of `configuration` needs
 * an entry.
 */
const FILLS = {
  primary: 'bg-ink-400 border-ink-400',
  primaryProjectsLegacy: 'bg-ink-500 border-ink-500',
  brand: 'bg-ink-500 border-ink-500',
  secondary: 'bg-shade-500 border-shade-500',
} as const

interface ItemProps extends Omit<ItemInnerProps, 'value'> {
  value: string
  required?: boolean
}

/**
 * With `asChild`, Radix draws no button of its own but merges role, state and handlers into
 * `ItemInner`, which therefore has to pass the props it doesn't use on to `Button`.
 */
function Item({ value, required, disabled, ...rest }: ItemProps) {
  return (
    <Primitive.Item asChild value={value} required={required} disabled={disabled}>
      <ItemInner disabled={disabled} {...rest} />
    </Primitive.Item>
  )
}

/** A choice of a few. The chosen one is a raised plate, which slides to the next choice. */
export const RadioGroup = {
  Root: Object.assign(Root, { displayName: 'Root' }),
  Item: Object.assign(Item, { displayName: 'RadioGroup.Item' }),
  ItemInner: Object.assign(ItemInner, { displayName: 'RadioGroup.ItemInner' }),
}
