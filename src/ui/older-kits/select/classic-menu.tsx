/*
 * Draws a scrolling column of rows and the rows in it, without any state: whether a row is active,
 * disabled or inert comes in through props. A row turns its size into padding and text classes,
 * puts the caller's style last, and is a ClassicButton unless another component is given. Both
 * parts leave as one export, with the row as its Item.
 */
import type { ElementType, ReactNode, Ref } from 'react'
import { View } from '../../kit/view'
import type { StyleValue } from '../../style/style-values'
import { ROOT_CLASSES } from '../../style/themes'
import { defineVariants, type VariantProps } from '../../style/variants'
import { ClassicButton } from '../button/classic-button'
import { ClassicIcon } from '../classic-icon'
import { readableText } from '../readable-colors'

interface ClassicMenuProps {
  component?: ElementType | undefined
  style?: StyleValue
  ref?: Ref<HTMLElement> | undefined
  children?: ReactNode
  [prop: string]: unknown
}

const MAX_HEIGHT = 320

/** A column of rows to press */
function Menu({ component = 'div', style, ...rest }: ClassicMenuProps) {
  const look: StyleValue = ['flex flex-col bg-drop-1 text-shade-7', { overflowY: 'auto', maxHeight: MAX_HEIGHT }]
  // A className from the caller replaces the scrollbar class instead of joining it.
  return <View component={component} className={ROOT_CLASSES.lightScrollbar} {...rest} style={[look, style]} />
}

/**
 * The literal types kept by "as const" are what the size prop of a row is derived from.
 */
const configuration = { config: { size: ['sm', 'md', 'lg'] }, defaults: { size: 'md' } } as const
const parseVariants = defineVariants(configuration)

/**
 * Needs an entry for each size of the configuration, as rows look up their classes by it.
 */
const PADDING = { sm: 'px-4 py-3 text-sm', md: 'px-5 py-4 text-md', lg: 'px-6 py-5 text-md' }

export interface ClassicMenuItemProps extends VariantProps<typeof configuration> {
  isActive?: boolean | undefined
  /** Marks the active row with a check. */
  activeCheck?: boolean | undefined
  activeStyle?: StyleValue
  component?: ElementType | undefined
  disabled?: boolean | undefined
  inert?: boolean | undefined
  style?: StyleValue
  children?: ReactNode
  [prop: string]: unknown
}

function Item(props: ClassicMenuItemProps) {
  const [given, { size }] = parseVariants(props)
  const {
    isActive,
    activeCheck = true,
    activeStyle,
    component,
    style,
    children,
    ...rest
  } = given as ClassicMenuItemProps
  const Row = component ?? ClassicButton
  // Both flags stay in rest and so reach the row as well; here they only take away the hover
  // style, which the caller cannot set because it follows the spread.
  const isStill = rest.disabled || rest.inert
  return (
    <Row
      noHoverStyle
      {...rest}
      style={[
        'w-full flex items-center justify-between rounded-none flex-shrink-none box text-shade-7',
        size && PADDING[size],
        rest.disabled && readableText('shade-3'),
        isActive && activeStyle,
        style,
      ]}
      hoverStyle={!isStill && 'bg-shade-0 dark:bg-shade-1'}
      focusTextStyle={null}
    >
      {children}
      {isActive && activeCheck && <ClassicIcon icon="check" size={12} style="text-success ml-4 flex-shrink-none" />}
    </Row>
  )
}

export const ClassicMenu = Object.assign(Menu, { displayName: 'ClassicMenu', Item })
