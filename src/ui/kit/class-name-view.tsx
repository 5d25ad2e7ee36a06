import { Slot } from 'radix-ui'
import { type ComponentProps, createElement, type ElementType } from 'react'
import { Hooks } from '../composer/hooks'
import { T, type TProps } from '../messages/lookup'
import type { ClassList } from '../style/class-names'

interface ClassNameViewProps extends ComponentProps<'div'> {
  as?: ElementType
  /** The only child gets the props and no element is added. */
  asChild?: boolean
  /** Further classes, and classes to take away. */
  cx?: ClassList
  cr?: ClassList
}

/** An element without a look of its own, whose classes a caller can add to and take from. */
const View = Hooks(Hooks.props<ClassNameViewProps>(), Hooks.cx())(
  ({ as = 'div', asChild, cx: _added, cr: _removed, ...rest }) => createElement(asChild ? Slot.Root : as, rest),
  'View',
)

function Message({ viewProps, style, className, ...rest }: TProps & { viewProps?: ComponentProps<'span'> }) {
  const own = { style, className } as ComponentProps<'span'>
  return (
    <span {...viewProps} {...own}>
      <T {...(rest as TProps)} />
    </span>
  )
}

export const ClassNameView = Object.assign(View, { T: Object.assign(Message, { displayName: 'V.T' }) })
