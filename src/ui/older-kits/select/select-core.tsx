/*
 * Joins a button, a dialog with a list of options and an optional search field into one select. A
 * press on the button toggles the dialog; an option reports through the channel, which closes the
 * dialog and then tells the host if the value is new. The host owns the value, while the search
 * text and the open state live here. The focus goes into the list or the search field on opening
 * and back to the control on closing, except after a click outside or a scroll.
 */
import {
  createElement,
  type ElementType,
  Fragment,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useContext,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import type { BusEvent } from '../../kit/event-bus'
import type { StyleValue } from '../../style/style-values'
import { ClassicButtonBase } from '../button/classic-button-base'
import { ClassicDialog, type ClassicDialogProps } from '../dialog/classic-dialog'
import { type CloseOptions, type DialogState, useDialogState } from '../dialog/dialog-state'
import { firstFocusable, getFocusables, nextOf, previousOf } from '../dialog/focusables'
import { ClassicPlainInput, FieldDescriptionContext } from '../input/classic-input'
import { LongList } from './long-list'
import { SelectProvider, useSelectChannel } from './select-options'

export interface SuperSelectProps {
  value?: unknown
  onValueChange?: ((value: never) => void) | undefined
  /** Options, and whatever else belongs into the list */
  children?: ReactNode
  /** A field to search in takes the button's place while the list is open; a text is what it starts with. */
  withSearch?: boolean | string | undefined
  /** The host lists the options that match. */
  onSearchValueChange?: ((text: string) => void) | undefined
  mapSearch?: ((text: string) => string) | undefined
  placeholder?: ReactNode
  placeholderComponent?: ElementType | undefined
  noValueComponent?: ElementType | undefined
  valueComponent?: ElementType | undefined
  getValueLabel?: ((value: never) => ReactNode) | undefined
  /** Values that count although they are false */
  allowedFalsyValues?: readonly unknown[] | undefined
  buttonComponent?: ElementType | undefined
  renderButtonComponent?: ((props: Record<string, unknown>) => ReactNode) | undefined
  searchInputComponent?: ElementType | undefined
  searchPlaceholder?: string | undefined
  searchProps?: Record<string, unknown> | undefined
  dialogComponent?: ElementType | undefined
  optionsProps?: Partial<ClassicDialogProps> | undefined
  optionsStyle?: StyleValue
  /** Shown before the options; hosts give it when there are none. */
  noOptions?: ReactNode
  disabled?: boolean | undefined
  /** Everything else goes to the button. */
  [prop: string]: unknown
}

interface ValueProps {
  value?: unknown
  getValueLabel?: ((value: never) => ReactNode) | undefined
}

const ValueAsLabel = ({ value, getValueLabel }: ValueProps) => (
  <span>{getValueLabel ? getValueLabel(value as never) : (value as ReactNode)}</span>
)

/**
 * By default 0 counts as a value, while '', false, null and undefined lead to the placeholder. A
 * list given by the host replaces the default, so one that allows '' must name 0 too if that is to
 * count.
 */
function labelOf(props: SuperSelectProps): ReactNode {
  const { value, allowedFalsyValues = [0], getValueLabel, noValueComponent, placeholder } = props
  if (value || allowedFalsyValues.includes(value)) {
    return createElement(props.valueComponent ?? ValueAsLabel, { value, getValueLabel })
  }
  if (noValueComponent) return createElement(noValueComponent, { value })
  // The no-break space leaves a character in the button even without a placeholder.
  return createElement(props.placeholderComponent ?? Fragment, null, placeholder, '\u00a0')
}

const STEPS: Readonly<Record<string, typeof nextOf>> = { ArrowDown: nextOf, ArrowUp: previousOf }

/** Arrow keys go through the options. */
function moveFocus(event: KeyboardEvent<HTMLElement>) {
  // Keys other than the two arrows keep their usual effect.
  const step = STEPS[event.key]
  if (!step) return
  // The browser would scroll the list as well.
  event.preventDefault()
  const next = step(getFocusables(event.currentTarget), document.activeElement as HTMLElement)
  next?.focus()
  next?.scrollIntoView({ block: 'nearest' })
}

interface ListProps {
  id: string
  component: ElementType
  /** The search field has the focus, and keeps it. */
  isSearching: boolean
  value: unknown
  children?: ReactNode
}

function OptionList({ id, component, isSearching, value, children }: ListProps) {
  const list = useRef<HTMLElement>(null)
  // Depends on the search mode alone, so a new value does not move the focus while the list is
  // open.
  useEffect(() => {
    const element = list.current
    if (isSearching || !element) return
    // Until the list begins to slide in, it is hidden and takes no focus.
    let tries = 30
    // Tries once a frame, at most 30 times, which is half a second at 60 frames a second, and
    // stops when the target has the focus. The target is looked up anew each time, as the rows may
    // have changed since the last frame.
    let frame = requestAnimationFrame(function take() {
      const target = element.querySelector<HTMLElement>('[aria-selected=true]') ?? firstFocusable(element)
      target?.scrollIntoView({ block: 'nearest' })
      target?.focus({ preventScroll: true })
      if (--tries > 0 && document.activeElement !== target) frame = requestAnimationFrame(take)
    })
    // The variable holds the latest request, so this also stops a series that is under way.
    return () => cancelAnimationFrame(frame)
  }, [isSearching])
  const props = {
    id,
    ref: list,
    role: 'listbox',
    'aria-label': 'Options',
    // A press must not take the focus from the search field.
    onMouseDown: (event: MouseEvent) => event.preventDefault(),
    onKeyDown: moveFocus,
  }
  // The value lets a long list find the chosen row and keep it drawn, which the search for
  // aria-selected above relies on.
  return createElement(component, props, <LongList value={value}>{children}</LongList>)
}

interface SearchOptions {
  props: SuperSelectProps
  dialog: DialogState
  list: string
}

/** The field that stands in the button's place while the list is open */
function SearchField({ props, dialog, list, search, setSearch }: SearchOptions & SearchState) {
  const { searchInputComponent = ClassicPlainInput, searchPlaceholder = 'Search', searchProps, mapSearch } = props
  // The host's own key handler runs first, as this one takes its place in the props. Shift+Tab
  // closes the list and leaves the step back to the browser; Tab and the down arrow go to the
  // first option, found through the id that aria-controls names.
  function leave(event: KeyboardEvent) {
    const { onKeyDown } = searchProps ?? {}
    if (typeof onKeyDown === 'function') onKeyDown(event)
    if (event.key === 'Tab' && event.shiftKey) dialog.close()
    else if (event.key === 'Tab' || event.key === 'ArrowDown') {
      // Without this the browser would add its own Tab step to the move made here.
      event.preventDefault()
      const options = document.getElementById(list)
      if (options) firstFocusable(options)?.focus()
    }
  }
  return createElement(searchInputComponent, {
    autoFocus: 'force',
    autoSelect: true,
    placeholder: searchPlaceholder,
    ...searchProps,
    inputProps: {
      role: 'combobox',
      'aria-label': searchPlaceholder,
      'aria-expanded': true,
      'aria-controls': list,
      'aria-autocomplete': 'list',
    },
    value: search,
    onKeyDown: leave,
    // Field and host get the same mapped text: if mapSearch trims, typing 'ab ' shows and reports
    // 'ab'.
    onValueChange(text: string) {
      const next = mapSearch ? mapSearch(text) : text
      setSearch(next)
      props.onSearchValueChange?.(next)
    },
  })
}

interface SearchState {
  search: string
  setSearch: (text: string) => void
}

/**
 * Names kept from the button. The props type accepts any name, so the compiler does not notice
 * when a new prop of the select is left out here and reaches the button. disabled is absent on
 * purpose of that rule: the button needs it.
 */
const OWN_PROPS = new Set([
  ...['value', 'onValueChange', 'children', 'withSearch', 'onSearchValueChange', 'mapSearch', 'placeholder'],
  ...['placeholderComponent', 'noValueComponent', 'valueComponent', 'getValueLabel', 'allowedFalsyValues'],
  ...['buttonComponent', 'renderButtonComponent', 'searchInputComponent', 'searchPlaceholder', 'searchProps'],
  ...['dialogComponent', 'optionsProps', 'optionsStyle', 'noOptions', 'listComponent'],
])

/**
 * Takes isActive out, so that it does not reach the base button, and turns text into its content.
 */
const PlainButton = ({ text, isActive: _active, ...rest }: Record<string, unknown>) => (
  <ClassicButtonBase {...rest}>{text as ReactNode}</ClassicButtonBase>
)

/**
 * Waits for a later task, when React can have put the button back in place of the search field.
 * The wrapper is read only then, so a select that is gone by that time is left alone.
 */
function focusControl(wrapper: RefObject<HTMLElement | null>) {
  setTimeout(() => {
    if (wrapper.current) firstFocusable(wrapper.current)?.focus()
  })
}

/** A button that shows what was chosen, and a list to choose from, without a look of their own. */
export function SelectCore(props: SuperSelectProps & { listComponent?: ElementType }) {
  const { value, withSearch = false, buttonComponent = PlainButton, renderButtonComponent } = props
  const { dialogComponent = ClassicDialog, listComponent = 'div', optionsProps, getValueLabel } = props
  const dialog = useDialogState('optionsDialog')
  // Only the first withSearch sets the text. It is kept here and not in the field, so it outlasts
  // closing and is there at the next opening.
  const [search, setSearch] = useState(typeof withSearch === 'string' ? withSearch : '')
  const list = useId()
  const wrapper = useRef<HTMLDivElement>(null)
  const { attachAnchor, detachAnchor } = dialog
  // The wrapper serves as anchor because it stays while button and search field take turns inside
  // it.
  useLayoutEffect(() => {
    if (wrapper.current) attachAnchor(wrapper.current)
    return detachAnchor
  }, [attachAnchor, detachAnchor])
  const field = useContext(FieldDescriptionContext)
  // An empty string as withSearch means no search field.
  const isSearching = Boolean(withSearch) && dialog.isOpen

  const label = (option: unknown) => (getValueLabel ? getValueLabel(option as never) : (option as ReactNode))
  // Picking the current value again only closes the list. Values are compared by identity, so an
  // equal but new object is reported as a change.
  const channel = useSelectChannel(value, label, (picked) => {
    dialog.close()
    if (picked !== value) props.onValueChange?.(picked as never)
  })
  const toggle = (event: BusEvent) => dialog.toggle(event)
  // The ids and states below come after the host's props and win over them. With a field label 'a'
  // and a list id 'b', aria-labelledby becomes 'a bbutton', so the name is made of the label and
  // the button's own text.
  const buttonProps = {
    ...Object.fromEntries(Object.entries(props).filter(([name]) => !OWN_PROPS.has(name))),
    id: `${list}button`,
    'aria-labelledby': field?.['aria-labelledby'] && `${field['aria-labelledby']} ${list}button`,
    'aria-describedby': field?.['aria-describedby'],
    'aria-haspopup': 'listbox',
    'aria-expanded': dialog.isOpen,
    isActive: dialog.isOpen,
    text: labelOf(props),
  }
  // Called as a function and not used as a component: a component defined in here would be a new
  // type at each drawing, and React would mount the button afresh.
  const button = () =>
    renderButtonComponent
      ? renderButtonComponent({ ...buttonProps, openSelect: toggle })
      : createElement(buttonComponent, { ...buttonProps, onPress: toggle })
  return (
    <div ref={wrapper} style={{ width: '100%' }}>
      {isSearching ? <SearchField {...{ props, dialog, list, search, setSearch }} /> : button()}
      {createElement(
        dialogComponent,
        {
          noAutoFocus: true,
          ...optionsProps,
          dialog,
          style: [optionsProps?.style, props.optionsStyle],
          // False for a press on the control itself, which the button's toggle or the search field
          // deals with.
          onClickOut: ({ target }: BusEvent) => !wrapper.current?.contains(target as Node),
          // Pulling the focus back after a click outside or a scroll would take it from where the
          // user went. As this follows optionsProps, an onClose given there is replaced.
          onClose(_owner: unknown, options?: CloseOptions) {
            if (!options?.isClickOut && !options?.isScrollOut) focusControl(wrapper)
          },
        },
        <SelectProvider value={channel}>
          <OptionList id={list} component={listComponent} isSearching={isSearching} value={value}>
            {props.noOptions}
            {props.children}
          </OptionList>
        </SelectProvider>,
      )}
    </div>
  )
}
