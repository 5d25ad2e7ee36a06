import { ContextMenu as ContextMenuPrimitive, DropdownMenu as DropdownPrimitive } from 'radix-ui'
import type {
  ComponentProps,
  ComponentType,
  FunctionComponent,
  ReactNode,
  PointerEvent as ReactPointerEvent,
} from 'react'
import { ICON_DEFINITIONS, type IconDefinition } from '../icons/icon-definitions'
import { QlIcon, type QlIconProps } from '../icons/ql-icon'
import { cx } from '../style/class-names'
import type { ThemeName } from '../style/style-values'
import { useClosingPress } from './annotation-blocks'
import { useAppRoot } from './app-root'
import { Button, type ButtonProps } from './button/button'
import { isDialogFocused } from './dialog/dialog-focus'
import { KEY_FOCUS } from './key-focus'
import { useThemeClass } from './theme-class'

/** What dropdown and context menus have in common. */
interface MenuPrimitives {
  Trigger: typeof DropdownPrimitive.Trigger | typeof ContextMenuPrimitive.Trigger
  Item: typeof DropdownPrimitive.Item
  CheckboxItem: typeof DropdownPrimitive.CheckboxItem
  RadioItem: typeof DropdownPrimitive.RadioItem
  ItemIndicator: typeof DropdownPrimitive.ItemIndicator
  Separator: typeof DropdownPrimitive.Separator
}

/** For choices after which the menu stays open: the chosen item takes the focus. */
export function keepMenuOpenOnSelect(event: Event): void {
  event.preventDefault()
  if (event.currentTarget instanceof HTMLElement) event.currentTarget.focus()
}

const ITEM =
  'flex w-full items-center rounded-sm text-xs font-normal whitespace-normal wrap-anywhere gap-2.5 min-h-7 px-2 py-0.5 pointer-coarse:min-h-control data-highlighted:bg-back-next'

type SelectHandler = (event: Event) => void

/** What the caller does on a choice is done in either case. */
const selectHandler =
  (staysOpen: boolean | undefined, onSelect: SelectHandler | undefined): SelectHandler =>
  (event) => {
    if (staysOpen) keepMenuOpenOnSelect(event)
    onSelect?.(event)
  }

interface ItemProps extends Omit<ButtonProps, 'onSelect'> {
  /** The menu stays open after the choice. */
  select?: boolean
  onSelect?: SelectHandler
}

interface MenuItemProps extends Omit<ItemProps, 'type' | 'value'> {
  type?: 'checkbox' | 'radio'
  component?: ComponentType<never>
  checked?: boolean | 'indeterminate'
  onCheckedChange?: (checked: boolean) => void
  value?: string
  textValue?: string
  icon?: IconDefinition
  /** Marks the chosen item with the icon. */
  showIndicator?: boolean
  isActive?: boolean
  contentClassName?: string
}

type AnyPart = ComponentType<Record<string, unknown> & { children?: ReactNode }>

/** A component that is made by a function still has a name in the developer tools. */
function named<P>(displayName: string, component: (props: P) => ReactNode): FunctionComponent<P> {
  return Object.assign(component, { displayName })
}

function createMenuParts(primitives: MenuPrimitives) {
  const Separator = named(
    'ContextMenu.Separator',
    ({ className, ...rest }: ComponentProps<typeof DropdownPrimitive.Separator>) => (
      <primitives.Separator className={cx('-mx-1 my-1 h-px shrink-0 bg-shade-200', className)} {...rest} />
    ),
  )

  const TriggerButton = named('DropdownMenu.Button', (props: ButtonProps) => (
    <primitives.Trigger asChild>
      <Button {...props} />
    </primitives.Trigger>
  ))

  const Item = named('ContextMenu.Item', ({ select, onSelect, disabled, className, ...rest }: ItemProps) => (
    <primitives.Item asChild disabled={disabled} onSelect={selectHandler(select, onSelect)}>
      <Button tight shape="square" size="sm" disabled={disabled} className={cx(ITEM, className)} {...rest} />
    </primitives.Item>
  ))

  const IconItem = named(
    'DropdownMenu.IconItem',
    ({ icon, children, ...rest }: ItemProps & { icon: IconDefinition }) => (
      <Item {...rest}>
        <QlIcon
          icon={icon}
          className={cx('shrink-0 text-[0.9375rem]', !rest.color && !rest.danger && 'text-fore-200')}
        />
        {children}
      </Item>
    ),
  )

  const Icon = named('DropdownMenu.Icon', ({ className, ...rest }: Partial<QlIconProps>) => (
    <QlIcon
      icon={ICON_DEFINITIONS.chevronDown}
      className={cx('flex-shrink-0 flex-grow-0 text-[0.5rem]', className)}
      {...rest}
    />
  ))

  const MenuItem = named(
    'MenuItemForwardRef',
    ({
      type,
      select,
      onSelect,
      asChild,
      disabled,
      children,
      contentClassName,
      className,
      icon = ICON_DEFINITIONS.check,
      showIndicator,
      isActive,
      component,
      ...rest
    }: MenuItemProps) => {
      const byType = { checkbox: primitives.CheckboxItem, radio: primitives.RadioItem }
      const Part = (component ?? (type ? byType[type] : primitives.Item)) as unknown as AnyPart
      return (
        <Part asChild disabled={disabled} onSelect={selectHandler(select, onSelect)} {...rest}>
          <Button
            tight
            shape="square"
            size="sm"
            disabled={disabled}
            asChild={asChild}
            className={cx(
              ITEM,
              'text-left',
              isActive && 'bg-back-300 hover:!bg-back-300 data-highlighted:bg-back-300',
              className,
            )}
          >
            {asChild ? (
              children
            ) : (
              <>
                <div className={cx('flex h-full w-full flex-1 items-center gap-2.5', contentClassName)}>{children}</div>
                {showIndicator && !disabled && (
                  <primitives.ItemIndicator className="flex items-center">
                    <QlIcon icon={icon} className="text-lime-600 dark:text-lime-500" />
                  </primitives.ItemIndicator>
                )}
              </>
            )}
          </Button>
        </Part>
      )
    },
  )

  return { Separator, Button: TriggerButton, Item, IconItem, Icon, MenuItem }
}

interface OwnContentProps {
  /** As wide as the element that it belongs to. */
  popper?: boolean
  /** More air, for menus that are lists of things rather than commands. */
  list?: boolean
  mode?: ThemeName
  container?: HTMLElement | null
  portal?: boolean
  align?: 'start' | 'center' | 'end'
}

/** Where a menu opens beside what opened it. The first entry of a submenu stands level with the entry it belongs to. */
const PLACES = new Map<unknown, object>([
  [DropdownPrimitive.Content, { align: 'end', sideOffset: 4 }],
  [DropdownPrimitive.SubContent, { sideOffset: 4, alignOffset: -5 }],
  [ContextMenuPrimitive.SubContent, { alignOffset: -5 }],
])

const OPENING = [
  '!duration-100 ease-linear data-[state=open]:animate-in data-[state=closed]:animate-out',
  'data-[state=open]:fade-in-0 data-[state=closed]:fade-out-0',
  'data-[side=bottom]:slide-in-from-bottom-2 data-[side=left]:slide-in-from-left-2',
  'data-[side=right]:slide-in-from-right-2 data-[side=top]:slide-in-from-top-2',
]

/** What was chosen may have opened a dialog. Whoever already types there would press the menu's button instead. */
function leaveFocusToDialog(event: Event): void {
  if (isDialogFocused()) event.preventDefault()
}

/** Pixels that a hand may move during a click */
const CLICK_RADIUS = 12

let press: Pick<PointerEvent, 'clientX' | 'clientY'> = { clientX: 0, clientY: 0 }
globalThis.document?.addEventListener(
  'pointerdown',
  (event) => {
    press = event
  },
  { capture: true },
)

/** Who opens a menu can go on to an entry and let go there. Near the edge of the window, one lies under the pointer at once. */
export function chooseNothingByClick(release: ReactPointerEvent): void {
  const distance = Math.hypot(release.clientX - press.clientX, release.clientY - press.clientY)
  if (distance < CLICK_RADIUS) release.preventDefault()
}

function createMenuContent<P extends { className?: string; children?: ReactNode }>(
  content: ComponentType<P>,
  portalPrimitive: ComponentType<{ container?: HTMLElement | null; children?: ReactNode }>,
): ComponentType<P & OwnContentProps> {
  const Content = content as unknown as AnyPart
  const Portal = portalPrimitive
  const draw = ({
    popper,
    list,
    mode,
    container,
    portal = true,
    className,
    children,
    ...rest
  }: P & OwnContentProps): ReactNode => {
    const theme = useThemeClass(mode)
    const appRoot = useAppRoot()
    const popup = (
      <Content
        collisionPadding={8}
        {...PLACES.get(content)}
        {...KEY_FOCUS}
        onCloseAutoFocus={leaveFocusToDialog}
        onPointerUpCapture={chooseNothingByClick}
        {...rest}
        className={cx(
          theme,
          'z-[1000]',
          OPENING,
          'border-fore-400 bg-back-100 border relative max-h-popper max-w-popper p-1',
          'text-fore-100 flex flex-col overflow-x-hidden rounded-md shadow-md focus:outline-none',
          popper ? 'w-(--radix-popper-anchor-width)' : 'min-w-[8rem]',
          list && 'bg-back-200 min-w-[10rem] rounded-xl p-2',
          className,
        )}
      >
        {children}
      </Content>
    )
    return portal ? <Portal container={container ?? appRoot}>{popup}</Portal> : popup
  }
  return Object.assign(draw, { displayName: content.displayName })
}

function DropdownRoot(props: ComponentProps<typeof DropdownPrimitive.Root>) {
  return <DropdownPrimitive.Root {...props} onOpenChange={useClosingPress(props)} />
}

function ContextRoot(props: ComponentProps<typeof ContextMenuPrimitive.Root>) {
  return <ContextMenuPrimitive.Root {...props} onOpenChange={useClosingPress(props)} />
}

export const DropdownMenu = {
  ...DropdownPrimitive,
  Root: DropdownRoot,
  /** Without any look of its own */
  PlainItem: DropdownPrimitive.Item,
  Content: createMenuContent(DropdownPrimitive.Content, DropdownPrimitive.Portal),
  SubContent: createMenuContent(DropdownPrimitive.SubContent, DropdownPrimitive.Portal),
  ...createMenuParts(DropdownPrimitive),
}

export const ContextMenu = {
  ...ContextMenuPrimitive,
  Root: ContextRoot,
  Content: createMenuContent(ContextMenuPrimitive.Content, ContextMenuPrimitive.Portal),
  SubContent: createMenuContent(ContextMenuPrimitive.SubContent, ContextMenuPrimitive.Portal),
  ...createMenuParts(ContextMenuPrimitive),
}
