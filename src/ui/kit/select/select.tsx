import { Select as Primitive } from 'radix-ui'
import { type ComponentProps, createContext, type KeyboardEvent, type ReactNode, type SyntheticEvent, use } from 'react'
import { ICON_DEFINITIONS } from '../../icons/icon-definitions'
import { QlIcon, type QlIconProps } from '../../icons/ql-icon'
import { type ClassList, cx } from '../../style/class-names'
import type { ThemeName } from '../../style/style-values'
import { useClosingPress } from '../annotation-blocks'
import { useAppRoot } from '../app-root'
import { Button, type ButtonProps } from '../button/button'
import {
  BUTTON_VARIANTS,
  type ButtonVariantProps,
  type ButtonVariants,
  buttonSizeClasses,
  fieldClasses,
} from '../button/looks'
import { ClassNameView } from '../class-name-view'
import { KEY_FOCUS } from '../key-focus'
import { useThemeClass } from '../theme-class'

function Root(props: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root {...props} onOpenChange={useClosingPress(props)} />
}

function Icon({ className, ...rest }: Partial<QlIconProps>) {
  return (
    <QlIcon
      icon={ICON_DEFINITIONS.sortBy}
      className={cx('text-fore-300 shrink-0 grow-0 text-[0.5em]', className)}
      {...rest}
    />
  )
}

/** With an edge, it is a field like any other, and pale until something is chosen. */
const faceClasses = (variants: ButtonVariants) => [
  // Its own height would beat that of its size.
  !variants.md && 'min-h-7',
  variants.outline && [fieldClasses(variants), 'data-placeholder:text-fore-300'],
]

function ButtonBase({ className, ...rest }: ButtonProps) {
  return (
    <Button
      cx={faceClasses}
      className={cx(
        'flex max-w-full items-center justify-between gap-2 overflow-hidden text-left font-normal whitespace-nowrap',
        className,
      )}
      {...rest}
    />
  )
}

interface SelectButtonProps extends ButtonProps {
  prepend?: ReactNode
  append?: ReactNode
  iconProps?: Partial<QlIconProps>
}

function SelectButton({ prepend, append, iconProps, children, ...rest }: SelectButtonProps) {
  const [, { outline }] = BUTTON_VARIANTS(rest)
  const width = `var(--select-trigger-icon-w, ${outline ? '1.25rem' : '0.875rem'})`
  return (
    <ButtonBase {...rest}>
      <span className="flex min-w-0 grow items-center gap-2" style={{ paddingInlineEnd: width }}>
        {prepend}
        <span className="min-h-[1lh] min-w-0 truncate [&>span]:block [&>span]:truncate">{children}</span>
        {append}
      </span>
      <span
        className={cx('absolute inset-y-0 flex items-center justify-center', outline ? 'end-1' : 'end-0')}
        style={{ width }}
      >
        <Icon {...iconProps} />
      </span>
    </ButtonBase>
  )
}
SelectButton.displayName = 'Select.Button'

interface TriggerButtonProps extends SelectButtonProps {
  placeholder?: ReactNode
  /** Shows its value like any other, but never opens. */
  readOnly?: boolean
}

const stayClosed = (event: SyntheticEvent) => event.preventDefault()
const OPENING_KEYS = ['Enter', 'ArrowUp', 'ArrowDown']
const CLOSED = {
  'aria-readonly': true,
  onPointerDown: stayClosed,
  // Letters choose an option without opening; all other keys are the page's, Tab above all.
  onKeyDown(event: KeyboardEvent) {
    const isTyped = event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey
    if (isTyped || OPENING_KEYS.includes(event.key)) event.preventDefault()
  },
}

function TriggerButton({ placeholder, readOnly, children, ...rest }: TriggerButtonProps) {
  return (
    <Primitive.Trigger asChild {...(readOnly && CLOSED)}>
      <SelectButton {...rest}>{children ?? <Primitive.Value placeholder={placeholder} />}</SelectButton>
    </Primitive.Trigger>
  )
}

/** Tells the list that a search field stands in it: then it is no list of options, but a window with both. */
export const SearchableContext = createContext(false)

interface ContentProps extends ComponentProps<typeof Primitive.Content> {
  /** At least as wide as the trigger. */
  popper?: boolean
  withPadding?: boolean
  mode?: ThemeName
  cr?: ClassList
}

function Content({ popper = true, withPadding = true, mode, className, style, cr, children, ...rest }: ContentProps) {
  const theme = useThemeClass(mode)
  const container = useAppRoot()
  const isSearchable = use(SearchableContext)
  return (
    <Primitive.Portal container={container}>
      <Primitive.Content
        {...(isSearchable && { role: 'dialog', 'aria-label': 'Options' })}
        position="popper"
        {...KEY_FOCUS}
        sideOffset={4}
        className={cx(
          'z-[1000] max-h-popper max-w-popper duration-100 ease-linear',
          'data-[state=open]:animate-in data-[state=open]:fade-in-0',
          'data-[side=bottom]:slide-in-from-bottom-2 data-[side=left]:slide-in-from-left-2',
          'data-[side=right]:slide-in-from-right-2 data-[side=top]:slide-in-from-top-2',
        )}
        {...rest}
      >
        <Primitive.Viewport asChild className="rounded-md">
          <ClassNameView
            cr={cr}
            style={style}
            className={cx(
              theme,
              'text-fore-100 bg-back-100 border-fore-400 rounded-md border shadow-md',
              'flex min-w-32 flex-col gap-1 overflow-x-hidden',
              popper && 'min-w-(--radix-select-trigger-width)',
              withPadding && 'p-1',
              className,
            )}
          >
            {children}
          </ClassNameView>
        </Primitive.Viewport>
      </Primitive.Content>
    </Primitive.Portal>
  )
}
Content.displayName = 'Select.Content'

function Label({ className, ...props }: ComponentProps<typeof Primitive.Label> & ButtonVariantProps) {
  const [rest, variants] = BUTTON_VARIANTS({ size: 'sm' as const, ...props })
  return <Primitive.Label className={cx(buttonSizeClasses(variants), 'font-semibold', className)} {...rest} />
}

interface ItemButtonProps extends ButtonProps {
  /** The chosen option has a tinted background; otherwise a tick marks it. */
  withSelectedBg?: boolean
}

export function ItemButton({ size = 'sm', withSelectedBg = true, className, ...rest }: ItemButtonProps) {
  return (
    <Button
      tight
      size={size}
      className={cx(
        'flex w-full items-center text-left font-normal data-highlighted:bg-back-next [&>span]:truncate',
        withSelectedBg &&
          'data-[state=checked]:bg-back-next-next data-[state=checked]:hover:bg-back-next-next data-[state=checked]:font-medium',
        className,
      )}
      {...rest}
    />
  )
}

interface ItemProps extends Omit<ComponentProps<typeof Primitive.Item>, 'prefix'> {
  withSelectedBg?: boolean
  buttonClassName?: string
  prefix?: ReactNode
  size?: ButtonProps['size']
}

function Item({ children, withSelectedBg = true, buttonClassName, prefix, size, ...rest }: ItemProps) {
  return (
    <Primitive.Item asChild {...rest}>
      <ItemButton withSelectedBg={withSelectedBg} size={size} className={buttonClassName} disabled={rest.disabled}>
        {prefix}
        <Primitive.ItemText>{children}</Primitive.ItemText>
        {!withSelectedBg && (
          <span className="ml-auto flex w-6 shrink-0 justify-end">
            <Primitive.ItemIndicator>
              <QlIcon icon={ICON_DEFINITIONS.check} />
            </Primitive.ItemIndicator>
          </span>
        )}
      </ItemButton>
    </Primitive.Item>
  )
}
Item.displayName = 'Select.Item'

function Separator({ className, ...rest }: ComponentProps<typeof Primitive.Separator>) {
  return <Primitive.Separator className={cx('bg-back-400 -mx-1 my-1 h-px shrink-0', className)} {...rest} />
}

export const Select = {
  Root,
  Trigger: Primitive.Trigger,
  Value: Primitive.Value,
  Viewport: Primitive.Viewport,
  Group: Primitive.Group,
  ItemText: Primitive.ItemText,
  ItemIndicator: Primitive.ItemIndicator,
  /** For options whose whole face the caller draws. */
  PlainItem: Primitive.Item,
  Icon,
  ButtonBase,
  Button: SelectButton,
  TriggerButton,
  Content,
  Label,
  ItemButton,
  Item,
  Separator,
}
