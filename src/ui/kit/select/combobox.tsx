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
  type KeyboardEvent,
  type ReactElement,
  type ReactNode,
  type SyntheticEvent,
  use,
  useState,
} from 'react'
import { Hooks } from '../../composer/hooks'
import { ICON_DEFINITIONS } from '../../icons/icon-definitions'
import { QlIcon } from '../../icons/ql-icon'
import { cx } from '../../style/class-names'
import type { ThemeName } from '../../style/style-values'
import { Button, type ButtonProps } from '../button/button'
import { ClassicLoading } from '../classic-loading'
import { type ComboboxOption, filterComboboxOptions } from './combobox-options'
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
      <Primitive.Root open={isOpen} onOpenChange={changeOpen} onValueChange={onValueChange} {...rest}>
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
      </Primitive.Root>
    </ComboboxContext>
  )
}

interface TriggerProps extends Omit<ButtonProps, 'value'> {
  placeholder?: ReactNode
  /** Shown in place of the chosen option's text. */
  value?: ReactNode
  append?: ReactNode
}

function Trigger({ placeholder = 'Select an option', value, append, className, children, ...rest }: TriggerProps) {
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
}

function Search({ placeholder = 'Search options', padded = true, className, ...rest }: SearchProps) {
  return (
    <div
      className={cx('border-fore-500 flex shrink-0 items-center gap-2 border-b', padded && 'min-h-10 p-2', className)}
      {...rest}
    >
      <QlIcon icon={ICON_DEFINITIONS.search} className="text-fore-300 shrink-0" />
      <SearchField
        autoSelect="always"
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

interface DumbProps extends Omit<TriggerProps, 'value'> {
  value?: string
  setValue?: (value: string) => void
  onValueChange?: (value: string) => void
  searchValue?: string
  setSearchValue?: (text: string) => void
  /** The options to list. */
  matches: readonly ComboboxOption[]
  externalClearButton?: boolean
  loading?: boolean
  mode?: ThemeName
}

export function SimpleComboboxDumb({
  value = '',
  setValue,
  onValueChange,
  searchValue,
  setSearchValue,
  matches,
  externalClearButton = false,
  loading,
  mode,
  ...trigger
}: DumbProps) {
  const choose = (next: string) => {
    setValue?.(next)
    onValueChange?.(next)
  }
  // The clear mark stands inside the trigger, where no key reaches it.
  const clearByKey = ({ key }: KeyboardEvent) => {
    if (!value || (key !== 'Delete' && key !== 'Backspace')) return
    choose('')
    setSearchValue?.('')
  }
  return (
    <Combobox.Root value={value} onValueChange={choose} search={searchValue} setSearchValue={setSearchValue}>
      <div className="flex max-w-full items-center gap-1">
        <Combobox.Trigger
          onKeyDown={clearByKey}
          {...trigger}
          append={value && !externalClearButton && <Combobox.ClearButton />}
        />
        {value && externalClearButton && <Combobox.ClearButton isExternal />}
      </div>
      <Select.Content mode={mode} withPadding={false}>
        <Combobox.Search />
        <Combobox.List>
          {loading && <ClassicLoading style={{ margin: '30px auto' }} />}
          <div className={loading ? 'hidden' : 'contents'}>
            {matches.map((option) => (
              <Combobox.Item key={option.id} value={option.value} label={option.label} />
            ))}
          </div>
        </Combobox.List>
        {!loading && matches.length === 0 && (
          <p role="status" className="text-fore-200 px-3 pb-2 text-sm">
            Nothing found
          </p>
        )}
      </Select.Content>
    </Combobox.Root>
  )
}
SimpleComboboxDumb.displayName = 'SimpleComboboxDumb'

interface SimpleComboboxProps
  extends Omit<DumbProps, 'value' | 'setValue' | 'searchValue' | 'setSearchValue' | 'matches'> {
  initialValue?: string
  options: readonly ComboboxOption[]
  filterFn?: (options: readonly ComboboxOption[], searchValue: string) => ComboboxOption[]
}

/** Keeps its value and search text itself. */
export const SimpleCombobox = Hooks(
  Hooks.props<SimpleComboboxProps>(),
  Hooks.state('value', 'setValue', ({ initialValue = '' }) => initialValue),
  Hooks.state('searchValue', 'setSearchValue', ''),
  Hooks.memo('matches', (props) => filterComboboxOptions(props), ['filterFn', 'searchValue', 'options', 'value']),
)(
  ({ initialValue: _initial, options: _options, filterFn: _filter, ...rest }) => <SimpleComboboxDumb {...rest} />,
  'SimpleCombobox',
)
