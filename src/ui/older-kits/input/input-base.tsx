/*
 * Lays hover and focus styles over a ClassicInput. The hook gets the caller's own mouse and focus
 * listeners and returns the handlers that are attached in their place, so its state and the
 * caller's callbacks hear of the same events.
 */
import type { StyleValue } from '../../style/style-values'
import { useHoverAndFocus } from '../hover-and-focus'
import { ClassicInput, type ClassicInputProps } from './classic-input'

export interface InputBaseProps extends ClassicInputProps {
  hoverStyle?: StyleValue
  focusStyle?: StyleValue
  /** While the keyboard brought the focus */
  keyFocusStyle?: StyleValue
}

/** An input whose box looks different under the pointer and with the focus. */
export function InputBase({
  style,
  inputStyle,
  hoverStyle,
  focusStyle,
  keyFocusStyle,
  onMouseEnter,
  onMouseLeave,
  onFocus,
  onBlur,
  ...rest
}: InputBaseProps) {
  const { isHover, isFocus, handlers } = useHoverAndFocus({
    onMouseEnter,
    onMouseLeave,
    onBlur,
    // The caller's listener takes the input element as a second argument, so it is wrapped before
    // the hook gets it.
    onFocus: (event) => onFocus?.(event, event.target as HTMLInputElement),
  })
  // Stands last in both lists, so no hover or focus style can change the cursor of a disabled
  // input.
  const notAllowed = rest.disabled && { cursor: 'not-allowed' }
  return (
    <ClassicInput
      {...rest}
      {...handlers}
      style={[
        style,
        !rest.inert && [isHover && hoverStyle, isFocus && focusStyle, isFocus === 'key' && keyFocusStyle],
        notAllowed,
      ]}
      inputStyle={[inputStyle, notAllowed]}
    />
  )
}
InputBase.displayName = 'InputBase'
