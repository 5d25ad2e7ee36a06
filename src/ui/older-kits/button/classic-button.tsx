/*
 * Assembles the classic button family as one component with its variants as properties. Apart from
 * `Confirm`, they all end in `ClassicButtonCore`, some by way of `ClassicIconButton`, and differ
 * in what they set as text or as the rendered component.
 */
import type { ElementType } from 'react'
import { RouterLink } from '../../kit/link'
import { View } from '../../kit/view'
import { type MessageSource, T } from '../../messages/lookup'
import { ConfirmButton } from '../dialog/classic-confirm'
import { ClassicButtonCore, type ClassicButtonProps } from './classic-button-core'
import { ClassicIconButton, type ClassicIconButtonProps } from './classic-icon-button'

/**
 * `component` comes after the spread, so a link stays a `RouterLink` even if the caller passes a
 * component of its own.
 */
const asLink = <Props extends object>(Button: (props: Props) => React.ReactNode) =>
  function LinkButton(props: Props & { to?: string; replace?: boolean; back?: number | boolean }) {
    return <Button {...props} component={RouterLink} />
  }

const IconLink = asLink<ClassicIconButtonProps>(ClassicIconButton)

/** The button of the older screens, with its relatives. */
export const ClassicButton = Object.assign((props: ClassicButtonProps) => <ClassicButtonCore {...props} />, {
  displayName: 'Button',
  Text: ({ children, ...rest }: ClassicButtonProps) => <ClassicButtonCore {...rest} text={children} />,
  Confirm: ConfirmButton,
  T: ({ t, ...rest }: ClassicButtonProps & { t: MessageSource }) => <ClassicButtonCore {...rest} text={<T t={t} />} />,
  Icon: Object.assign((props: ClassicIconButtonProps) => <ClassicIconButton {...props} />, { Icon: IconLink }),
  Link: Object.assign(asLink<ClassicButtonProps>(ClassicButtonCore), { Icon: IconLink }),
  // Here `View` is just the default, and a component given by the caller replaces it.
  View: ({ component = View as ElementType, ...rest }: ClassicButtonProps) => (
    <ClassicButtonCore {...rest} component={component} />
  ),
})
