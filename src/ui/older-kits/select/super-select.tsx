import { createElement, type ElementType, Fragment, type ReactNode } from 'react'
import { ClassicButton } from '../button/classic-button'
import type { ClassicIconButtonProps } from '../button/classic-icon-button'
import { parseClassicVariants } from '../button/classic-looks'
import { ClassicIcon } from '../classic-icon'
import { ClassicDialog, type ClassicDialogProps } from '../dialog/classic-dialog'
import type { InputTypeProps } from '../input/input-box'
import { InputType } from '../input/input-type'
import { ClassicMenu } from './classic-menu'
import { SelectCore, type SuperSelectProps } from './select-core'
import { SelectOption, type SelectOptionProps } from './select-options'

interface SelectButtonProps extends ClassicIconButtonProps {
  isActive?: boolean | undefined
  showIcon?: boolean | undefined
}

function SuperSelectButton({
  isActive = false,
  icon,
  iconSize = 10,
  showIcon = true,
  style,
  ...rest
}: SelectButtonProps) {
  const turn = !icon && isActive && 'rotate-1/2'
  const [, { size }] = parseClassicVariants(rest)
  return (
    <ClassicButton.Icon
      {...rest}
      size={size ?? 'md'}
      {...(showIcon && { icon: icon ?? 'chevronDown', iconSize })}
      iconStyle={['flex-shrink-none transition', turn]}
      style={['border rounded-md w-full box flex items-center justify-between', style]}
      textStyle={['font-regular text-md text-ellipsis text-wrap-none', rest.textStyle]}
    />
  )
}

const SuperSelectSearchInput = (props: InputTypeProps) => (
  <InputType {...props} afterChildren={<ClassicIcon icon="search" size={14} style="text-shade-4 mr-5" />} />
)

const PLACE = {
  screenMargin: 16,
  marginLeft: 0,
  marginTop: 4,
  placement: 'bottomLeftTopLeft',
  transition: 'slideFadeTopSmall',
} as const

const SelectDialog = (props: ClassicDialogProps) => <ClassicDialog {...PLACE} {...props} />

/** At least as wide as its button */
function MenuDialog({ style, containerStyle, ...rest }: ClassicDialogProps) {
  const minWidth = rest.dialog?.anchor?.getBoundingClientRect().width
  return (
    <SelectDialog
      {...rest}
      containerStyle={[{ minWidth }, containerStyle]}
      style={['border border-shade-1 shadow-sm', style]}
    />
  )
}

const LOOK = { buttonComponent: SuperSelectButton, searchInputComponent: SuperSelectSearchInput }

const MenuOption = (props: SelectOptionProps) => <SelectOption component={ClassicMenu.Item} {...props} />
const MenuSelect = (props: SuperSelectProps) => (
  <SelectCore {...LOOK} dialogComponent={MenuDialog} listComponent={ClassicMenu} {...props} />
)

interface AsyncSuperSelectProps<Option> extends SuperSelectProps {
  options?: readonly Option[] | undefined
  loading?: boolean | undefined
  /** What the options are given under `prop` */
  optionProp?: unknown
  optionClassName?: string | undefined
  afterOptionsChildren?: ReactNode
  mapOptions?:
    | ((options: readonly Option[], draw: (option: Option, index: number) => ReactNode) => ReactNode)
    | undefined
  getOptionKey?: ((option: Option, index: number) => string | number) | undefined
  optionComponent?: ElementType | undefined
  /** Stands in the list until the options are there */
  loadingOptionsComponent?: ElementType | undefined
  optionsComponent?: ElementType | undefined
}

/** A select whose options come as a list, perhaps later. */
function AsyncSuperSelect<Option>({
  options,
  loading = false,
  children,
  optionProp,
  optionClassName,
  afterOptionsChildren,
  mapOptions = (all, draw) => all.map(draw),
  getOptionKey = (option) => String(option),
  optionComponent = SelectOption,
  loadingOptionsComponent,
  optionsComponent,
  ...rest
}: AsyncSuperSelectProps<Option>) {
  const draw = (option: Option, index: number) =>
    createElement(optionComponent, {
      key: getOptionKey(option, index),
      ...{ value: option, option, prop: optionProp, className: optionClassName },
    })
  const drawOptions = (all: readonly Option[]) => {
    const drawn = mapOptions(all, draw)
    return optionsComponent ? createElement(optionsComponent, null, drawn) : drawn
  }
  return (
    <SelectCore {...rest}>
      {children}
      {!loading && options ? drawOptions(options) : createElement(loadingOptionsComponent ?? Fragment)}
      {afterOptionsChildren}
    </SelectCore>
  )
}

/** The select of the older screens. */
export const SuperSelect = Object.assign(
  (props: SuperSelectProps) => <SelectCore {...LOOK} dialogComponent={SelectDialog} {...props} />,
  {
    displayName: 'SuperSelect',
    Option: SelectOption,
    Async: AsyncSuperSelect,
    Menu: Object.assign(MenuSelect, { displayName: 'SuperSelect.Menu', Option: MenuOption }),
  },
)
