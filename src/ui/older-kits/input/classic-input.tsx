import {
  type ChangeEvent,
  type ComponentProps,
  createContext,
  createElement,
  type ElementType,
  type FocusEvent,
  type HTMLAttributes,
  type MouseEvent,
  type ReactNode,
  type Ref,
  type RefObject,
  useContext,
  useEffect,
  useRef,
} from 'react'
import { useMergedRefs } from '@/core/hooks/refs'
import { cx } from '../../style/class-names'
import { useStyleProps } from '../../style/engine'
import type { StyleValue } from '../../style/style-values'
import './classic-input.css'

/** What a labelled field says about its control. */
export const FieldDescriptionContext = createContext<ComponentProps<'input'> | null>(null)

interface InputLabelProps {
  component?: ElementType | undefined
  onPress?: ((event: MouseEvent) => void) | undefined
  onClick?: ((event: MouseEvent) => void) | undefined
  [prop: string]: unknown
}

export function InputLabel({ component = 'label', onPress, onClick, ...rest }: InputLabelProps) {
  return createElement(component, {
    ...rest,
    onClick(event: MouseEvent) {
      onPress?.(event)
      onClick?.(event)
    },
  })
}
InputLabel.displayName = 'InputLabel'

/** The browser clicks the input too when its label is clicked, and that click comes by here again. */
function comesAgain({ target }: MouseEvent, input: HTMLInputElement | null): boolean {
  if (!input || input.disabled || !(target instanceof Element)) return false
  return !target.closest('a, button, input, select, textarea') && target.closest('label')?.control === input
}

type InputHandler<Event> = ((event: Event, input: HTMLInputElement | null) => void) | undefined

type ElementProps = Omit<
  HTMLAttributes<Element>,
  'style' | 'onFocus' | 'onChange' | 'autoFocus' | 'defaultValue' | 'color' | 'inert'
>

export interface ClassicInputProps extends ElementProps {
  /** Drawn in place of the native input */
  inputComponent?: ElementType | undefined
  name?: string | undefined
  type?: string | undefined
  value?: string | number | undefined
  defaultValue?: string | undefined
  placeholder?: string | undefined
  disabled?: boolean | undefined
  /** Can be read and selected, not changed. */
  inert?: boolean | undefined
  style?: StyleValue
  inputStyle?: StyleValue
  inputClassName?: string | undefined
  inputProps?: ComponentProps<'input'> | undefined
  afterChildren?: ReactNode
  onChange?: ((event: ChangeEvent<HTMLInputElement>) => void) | undefined
  /** Gets the text after `onChange` got the event. */
  onValueChange?: ((value: never) => void) | undefined
  onPress?: InputHandler<MouseEvent>
  onFocus?: InputHandler<FocusEvent>
  preventAutoFocus?: boolean | undefined
  /** Selects the whole text whenever the input takes the focus. */
  autoSelect?: boolean | undefined
  /** Anything but `true` takes the focus; callers that want it say "force". */
  autoFocus?: unknown
  autoFocusDelay?: number | undefined
  component?: ElementType | undefined
  ref?: Ref<HTMLInputElement> | undefined
}

function useForcedFocus(input: RefObject<HTMLInputElement | null>, autoFocus: unknown, delay: number) {
  useEffect(() => {
    if (!autoFocus || autoFocus === true) return
    const timer = setTimeout(() => input.current?.focus(), delay)
    return () => clearTimeout(timer)
  }, [input, autoFocus, delay])
}

/** A native input inside the label that it belongs to, without a look of its own. */
export function ClassicInput({
  inputComponent = 'input',
  name,
  type,
  value,
  defaultValue,
  placeholder,
  disabled,
  inert = false,
  tabIndex,
  style,
  inputStyle,
  inputClassName,
  inputProps,
  children,
  afterChildren,
  onChange,
  onValueChange,
  onPress,
  onFocus,
  preventAutoFocus = false,
  autoSelect = false,
  autoFocus,
  autoFocusDelay = 0,
  component,
  ref,
  ...rest
}: ClassicInputProps) {
  const input = useRef<HTMLInputElement>(null)
  useForcedFocus(input, autoFocus, autoFocusDelay)
  const description = useContext(FieldDescriptionContext)
  const { styles } = useStyleProps({ style: null, inputStyle: null }, { style, inputStyle })

  function press(event: MouseEvent) {
    if (preventAutoFocus && event.target !== input.current) event.preventDefault()
    else if (comesAgain(event, input.current)) return
    onPress?.(event, input.current)
    if (!preventAutoFocus) input.current?.focus()
  }
  const nativeProps = {
    ...description,
    ...inputProps,
    ...{ name, type, value, defaultValue, placeholder, disabled, tabIndex },
    readOnly: inert || undefined,
    // The box decides the width, not the number of letters.
    size: 1,
    style: styles.inputStyle,
    className: cx('classic-input', inputClassName),
    ref: useMergedRefs(input, ref),
    onChange(event: ChangeEvent<HTMLInputElement>) {
      onChange?.(event)
      onValueChange?.(event.target.value as never)
    },
    onFocus(event: FocusEvent) {
      if (autoSelect) input.current?.select()
      onFocus?.(event, input.current)
    },
  }
  return (
    // A field around it is its label already.
    <InputLabel component={component ?? (description ? 'div' : 'label')} {...rest} style={styles.style} onPress={press}>
      {children}
      {createElement(inputComponent, nativeProps)}
      {afterChildren}
    </InputLabel>
  )
}
ClassicInput.Label = InputLabel

/** An input without a box around it */
export const ClassicPlainInput = ClassicInput
