/*
 * Turns variant props into the looks of a bordered input. InputBox splits its props with
 * parseBoxVariants, lets boxLook work out a style for each state, and puts the caller's style of
 * the same kind after it, so that the caller's is laid on top.
 */
import type { ElementType } from 'react'
import type { StyleValue } from '../../style/style-values'
import { type ButtonText, renderText } from '../button/classic-button-core'
import { InputBase, type InputBaseProps } from './input-base'
import { type BoxVariantProps, boxLook, parseBoxVariants } from './input-looks'

export interface InputTypeProps extends InputBaseProps, BoxVariantProps {
  /** Before and after the input */
  text?: ButtonText
  afterText?: ButtonText
  textStyle?: StyleValue
  textComponent?: ElementType | undefined
}

/** An input in a bordered box */
export function InputBox(props: InputTypeProps) {
  const [given, variants] = parseBoxVariants(props)
  const { text, afterText, textStyle, textComponent, children, afterChildren, ...rest } = given as InputTypeProps
  const look = boxLook(variants, Boolean(rest.disabled))
  // The textComponent key is left out when none is given, rather than passed as undefined.
  const write = (content: ButtonText) =>
    renderText(content, { style: textStyle, ...(textComponent && { textComponent }) })
  return (
    <InputBase
      {...rest}
      style={[look.style, rest.style]}
      inputStyle={[look.inputStyle, rest.inputStyle]}
      hoverStyle={[look.hoverStyle, rest.hoverStyle]}
      focusStyle={[look.focusStyle, rest.focusStyle]}
      keyFocusStyle={[look.keyFocusStyle, rest.keyFocusStyle]}
      afterChildren={
        <>
          {afterChildren}
          {write(afterText)}
        </>
      }
    >
      {write(text)}
      {children}
    </InputBase>
  )
}

/**
 * The caller's style follows the text cursor and may replace it. A disabled input gets its cursor
 * from InputBase.
 */
export function TextInput({ style, ...rest }: InputTypeProps) {
  return <InputBox {...rest} style={[!rest.disabled && { cursor: 'text' }, style]} />
}
