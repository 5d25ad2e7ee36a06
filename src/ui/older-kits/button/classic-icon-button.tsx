/*
 * Places icons before and after the content of a classic button. The left one goes in front of the
 * caller's `beforeChildren`, the right one in front of the children. Each is an element of its own
 * inside `ClassicButtonCore`, because it reads the text style from a context, which a hook in the
 * outer component would look up from above the core.
 */
import { createElement, type ElementType, useContext } from 'react'
import type { StyleValue } from '../../style/style-values'
import { ClassicIcon } from '../classic-icon'
import { ButtonTextStyleContext, ClassicButtonCore, type ClassicButtonProps } from './classic-button-core'

export interface ClassicIconButtonProps extends ClassicButtonProps {
  /** After the text */
  icon?: string | undefined
  /** Before the text */
  iconLeft?: string | undefined
  iconSize?: number | undefined
  iconStyle?: StyleValue
  iconComponent?: ElementType | undefined
}

interface ButtonIconProps extends Pick<ClassicIconButtonProps, 'iconSize' | 'iconStyle' | 'iconComponent'> {
  icon: string
  /**
   * Gap to the text; null if the button has no `text`, even when it has children.
   */
  spacing: StyleValue
}

function ButtonIcon({ icon, spacing, iconSize, iconStyle, iconComponent = ClassicIcon }: ButtonIconProps) {
  const textStyle = useContext(ButtonTextStyleContext)
  return createElement(iconComponent, { icon, size: iconSize, style: [textStyle, spacing], styleRight: iconStyle })
}

/** A button with icons that take the text's colours. */
export function ClassicIconButton({
  icon,
  iconLeft,
  iconSize,
  iconStyle,
  iconComponent,
  beforeChildren,
  children,
  ...rest
}: ClassicIconButtonProps) {
  // An undefined `iconComponent` may be passed on as it is, since the default in `ButtonIcon` then
  // applies.
  const look = { iconSize, iconStyle, iconComponent }
  return (
    <ClassicButtonCore
      {...rest}
      beforeChildren={
        <>
          {iconLeft && <ButtonIcon icon={iconLeft} spacing={rest.text ? 'mr-4' : null} {...look} />}
          {beforeChildren}
        </>
      }
    >
      {icon && <ButtonIcon icon={icon} spacing={rest.text ? 'ml-4' : null} {...look} />}
      {children}
    </ClassicButtonCore>
  )
}
ClassicIconButton.displayName = 'Button.Icon'
