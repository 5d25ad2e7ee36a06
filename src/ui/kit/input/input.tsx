import { type FocusEvent, useEffect, useRef } from 'react'
import { useMergedRefs } from '@/core/hooks/refs'
import { cx } from '../../style/class-names'
import { InteractiveInput, type InteractiveProps, InteractiveTextarea } from '../button/interactive'
import { type ButtonColor, fieldClasses } from '../button/looks'
import { type AutoFocus, useAutoFocus } from './auto-focus'
import { type ChangeHandlers, changeHandler } from './change'
import { leaveToScroll, typeNumber } from './typed-number'

export interface InputProps
  extends Omit<InteractiveProps<'input'>, 'autoFocus' | 'onChange' | 'color'>,
    ChangeHandlers<HTMLInputElement> {
  error?: unknown
  color?: ButtonColor | null
  autoFocus?: AutoFocus
  /** Visible width in characters; `size` is the variant. */
  inputSize?: number
}

export function Input({
  ref,
  onValueChange,
  onChange,
  error,
  color,
  autoFocus,
  inputSize,
  className,
  ...rest
}: InputProps) {
  const own = useRef<HTMLInputElement>(null)
  useAutoFocus(own, autoFocus)
  return (
    <InteractiveInput
      aria-invalid={error ? true : undefined}
      {...(rest.type === 'number' && { onBeforeInput: typeNumber, onWheel: leaveToScroll })}
      dir="auto"
      {...rest}
      ref={useMergedRefs(own, ref)}
      tight
      color={error ? 'danger' : color}
      elementSize={inputSize}
      onChange={changeHandler({ onValueChange, onChange })}
      cx={fieldClasses}
      className={cx(!rest.disabled && 'cursor-auto', className)}
    />
  )
}
Input.displayName = 'Input'

export interface TextAreaProps
  extends Omit<InteractiveProps<'textarea'>, 'autoFocus' | 'onChange'>,
    ChangeHandlers<HTMLTextAreaElement> {
  error?: unknown
  autoFocus?: AutoFocus
}

export function TextArea({
  ref,
  onValueChange,
  onChange,
  error: _error,
  autoFocus,
  className,
  ...rest
}: TextAreaProps) {
  const own = useRef<HTMLTextAreaElement>(null)
  useAutoFocus(own, autoFocus)
  return (
    <InteractiveTextarea
      dir="auto"
      {...rest}
      ref={useMergedRefs(own, ref)}
      onChange={changeHandler({ onValueChange, onChange })}
      cx={fieldClasses}
      className={cx('py-1.5 whitespace-pre-wrap', !rest.disabled && 'cursor-auto', className)}
    />
  )
}
TextArea.displayName = 'TextArea'

/** Leaves the user's typing alone: a new `value` shows only while the field doesn't have the focus. */
export function UncontrolledWhenFocusedInput({ ref, value, onFocus, onBlur, ...rest }: InputProps) {
  const own = useRef<HTMLInputElement>(null)
  const isFocused = useRef(false)
  const text = String(value ?? '')
  const show = () => {
    if (own.current) own.current.value = text
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new text is shown.
  useEffect(() => {
    if (!isFocused.current) show()
  }, [text])
  return (
    <Input
      {...rest}
      ref={useMergedRefs(own, ref)}
      defaultValue={text}
      onFocus={(event: FocusEvent<HTMLInputElement>) => {
        onFocus?.(event)
        isFocused.current = true
      }}
      onBlur={(event: FocusEvent<HTMLInputElement>) => {
        onBlur?.(event)
        isFocused.current = false
        show()
      }}
    />
  )
}
UncontrolledWhenFocusedInput.displayName = 'UncontrolledWhenFocusedInput'
