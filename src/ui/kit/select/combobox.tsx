import {
  ComboboxProvider,
  ComboboxItem as HeadlessItem,
  ComboboxList as HeadlessList,
  Combobox as SearchField,
} from '@ariakit/react'
import { Select as Primitive } from 'radix-ui'
import {
  type ComponentProps,
  createContext,
  type ReactElement,
  type ReactNode,
  type SyntheticEvent,
  use,
  useState,
} from 'react'
import { ICON_DEFINITIONS } from '../../icons/icon-definitions'
import { QlIcon } from '../../icons/ql-icon'
import { cx } from '../../style/class-names'
import { Button, type ButtonProps } from '../button/button'
import { ItemButton, SearchableContext, Select } from './select'

interface ComboboxState {
  setValue?: (value: string) => void
  setSearchValue?: (text: string) => void
}
const ComboboxContext = createContext<ComboboxState>({})

interface RootProps extends Omit<ComponentProps<typeof Primitive.Root>, 'open'> {
  search?: string
  setSearchValue?: (text: string) => void
  resetValueOnHide?: boolean
}

function Root({
  search,
  setSearchValue,
  resetValueOnHide = true,
  onOpenChange,
  onValueChange,
  children,
  ...rest
}: RootProps) {
  const [isOpen, setOpen] = useState(false)
  const changeOpen = (open: boolean) => {
    setOpen(open)
    onOpenChange?.(open)
  }
  return (
    <ComboboxContext value={{ setValue: onValueChange, setSearchValue }}>
      <Select.Root open={isOpen} onOpenChange={changeOpen} onValueChange={onValueChange} {...rest}>
        <ComboboxProvider
          open={isOpen}
          setOpen={setOpen}
          resetValueOnHide={resetValueOnHide}
          includesBaseElement={false}
          inputValue={search}
          setInputValue={setSearchValue}
        >
          <SearchableContext value={true}>{children}</SearchableContext>
        </ComboboxProvider>
      </Select.Root>
    </ComboboxContext>
  )
}

export interface ComboboxTriggerProps extends Omit<ButtonProps, 'value'> {
  placeholder?: ReactNode
  /** Shown in place of the chosen option's text. */
  value?: ReactNode
  append?: ReactNode
}

function Trigger({
  placeholder = 'Select an option',
  value,
  append,
  className,
  children,
  ...rest
}: ComboboxTriggerProps) {
  return (
    <Primitive.Trigger asChild>
      <Select.ButtonBase className={cx('[&>span]:min-w-0 [&>span]:truncate', className)} {...rest}>
        {children ?? <Primitive.Value placeholder={placeholder}>{value}</Primitive.Value>}
        {append}
        <Select.Icon />
      </Select.ButtonBase>
    </Primitive.Trigger>
  )
}

// The search field moves the active option by synthetic blurs; the list would take them for a press outside and close.
function swallow(event: SyntheticEvent): void {
  event.preventDefault()
  event.stopPropagation()
}

interface SearchProps extends ComponentProps<'div'> {
  placeholder?: string
  padded?: boolean
  /** Nothing was found: Enter doesn't take what the list still shows. */
  isInVain?: boolean
}

function Search({ placeholder = 'Search options', padded = true, isInVain, className, ...rest }: SearchProps) {
  return (
    <div
      className={cx('border-fore-500 flex shrink-0 items-center gap-2 border-b', padded && 'min-h-10 p-2', className)}
      {...rest}
    >
      <QlIcon icon={ICON_DEFINITIONS.search} className="text-fore-300 shrink-0" />
      <SearchField
        autoSelect="always"
        getAutoSelectId={() => (isInVain ? null : undefined)}
        aria-label={placeholder}
        placeholder={placeholder}
        className="w-0 grow bg-transparent text-sm outline-none"
        onBlurCapture={swallow}
      />
    </div>
  )
}

const List = ({ className, ...rest }: ComponentProps<typeof HeadlessList>) => (
  <HeadlessList className={cx('flex flex-col gap-0.5 overflow-y-auto p-1', className)} {...rest} />
)

interface ItemProps extends Omit<ComponentProps<typeof Primitive.Item>, 'onClick'> {
  label?: ReactNode
  withSelectedBg?: boolean
  onClick?: ButtonProps['onClick']
  size?: ButtonProps['size']
  innerProps?: ButtonProps
  /** Draws the option's element from the props that the search field needs on it. */
  render?: (props: Record<string, unknown> & { value: string; children: ReactNode }) => ReactElement
}

function Item({
  value,
  label,
  children,
  withSelectedBg = true,
  onClick,
  size,
  innerProps,
  render,
  className,
  ...rest
}: ItemProps) {
  const content = (
    <>
      {children}
      {label !== undefined && <Primitive.ItemText>{label}</Primitive.ItemText>}
      {!withSelectedBg && (
        <Primitive.ItemIndicator className="item-indicator ml-auto">
          <QlIcon icon={ICON_DEFINITIONS.check} />
        </Primitive.ItemIndicator>
      )}
    </>
  )
  return (
    <Primitive.Item asChild value={value} {...rest}>
      <HeadlessItem
        className={cx('item data-[active-item=true]:bg-back-200', className)}
        render={(props) =>
          render ? (
            render({ ...props, value, children: content })
          ) : (
            <ItemButton
              {...(props as ButtonProps)}
              as="div"
              withSelectedBg={withSelectedBg}
              onClick={(event) => {
                props.onClick?.(event as never)
                return onClick?.(event)
              }}
              size={size}
              {...innerProps}
            >
              {content}
            </ItemButton>
          )
        }
      />
    </Primitive.Item>
  )
}

function ClearButton({ isExternal, className, ...rest }: ButtonProps & { isExternal?: boolean }) {
  const { setValue, setSearchValue } = use(ComboboxContext)
  return (
    <Button
      // A button can't stand in the trigger's button.
      as={isExternal ? 'button' : 'span'}
      role="button"
      aria-label="Clear"
      className={cx('min-h-0 p-1', !isExternal && '-mr-2 ml-auto', className)}
      // The trigger opens on the press already.
      onPointerDown={(event) => event.stopPropagation()}
      onClick={(event) => {
        event.stopPropagation()
        setValue?.('')
        setSearchValue?.('')
      }}
      {...rest}
    >
      <QlIcon icon={ICON_DEFINITIONS.close} width="0.6em" className="text-fore-200" />
    </Button>
  )
}

export const Combobox = { Root, Trigger, Search, List, Item, ClearButton }
